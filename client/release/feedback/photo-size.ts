interface Size {
  width: number;
  height: number;
}

const mostOpenPixels = 40_000_000;
const mostSentPixels = 4_000_000;
const longestSide = 3200;
/** A side of 3199.9999999999995 is one of 3200. */
const roundingError = 1e-6;

/** What is left of a photo on its way: an ordinary line carries five of them. */
export function sentSize({ width, height }: Size): Size {
  const pixels = width * height;
  if (pixels === 0 || pixels > mostOpenPixels) throw new Error('图片尺寸过大，请先裁剪或截图，再选择。');
  const scale = Math.min(1, longestSide / Math.max(width, height), Math.sqrt(mostSentPixels / pixels));
  const side = (length: number): number => Math.max(1, Math.floor(length * scale + roundingError));
  return { width: side(width), height: side(height) };
}
