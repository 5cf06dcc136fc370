import type { GuideSize as Size } from './services';

export interface Area extends Size {
  readonly left: number;
  readonly top: number;
}

/** A flat strip, so that one product of a full shelf fits and its neighbours don't. */
export function guideSize({ width, height }: Size): Size {
  return { width: width * 0.82, height: Math.min(height * 0.3, width * 0.24, 96) };
}

/** Beyond the preview's edges: the camera sees more than the preview shows. */
export function withMargin({ left, top, width, height }: Area): Area {
  return { left: left - width * 0.1, top: top - height * 0.1, width: width * 1.2, height: height * 1.2 };
}

/**
 * What the preview shows under an area of the page, in the frame's own pixels. The preview shows the middle of the frame,
 * as large as it must be to fill its box.
 */
export function frameAreaUnder(area: Area, preview: Area, frame: Size): Area {
  const scale = Math.max(preview.width / frame.width, preview.height / frame.height);
  const startX = preview.left + (preview.width - frame.width * scale) / 2;
  const startY = preview.top + (preview.height - frame.height * scale) / 2;
  const across = (x: number): number => Math.min(frame.width, Math.max(0, (x - startX) / scale));
  const down = (y: number): number => Math.min(frame.height, Math.max(0, (y - startY) / scale));
  const left = across(area.left);
  const top = down(area.top);
  return {
    left,
    top,
    width: Math.max(1, across(area.left + area.width) - left),
    height: Math.max(1, down(area.top + area.height) - top),
  };
}

/** More pixels would cost time and tell no more. */
export function pictureSize({ width, height }: Size, widest = 1280): Size {
  const shrinking = Math.min(1, widest / width);
  return { width: Math.max(1, Math.round(width * shrinking)), height: Math.max(1, Math.round(height * shrinking)) };
}
