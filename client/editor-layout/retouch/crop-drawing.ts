/*
 * Chooses the size of the crop preview and paints photo, shade, frame and corner handles onto it.
 * Boxes come in photo pixels and are scaled to the canvas here.
 */
import { type CropBox, cornersOf } from './crop-box';

const longestSide = 1000;
const outline = 3;
const handleOnScreen = 10;
const shade = 'rgb(43 32 24 / 0.55)';
const line = '#fff';

/** The photo is looked at in a smaller copy and cropped in full. */
export function previewSizeOf({ naturalWidth, naturalHeight }: HTMLImageElement): { width: number; height: number } {
  // 4000 × 3000 becomes 1000 × 750; a smaller photo isn't enlarged.
  const scale = Math.min(1, longestSide / Math.max(naturalWidth, naturalHeight));
  const side = (pixels: number): number => Math.max(1, Math.round(pixels * scale));
  return { width: side(naturalWidth), height: side(naturalHeight) };
}

export function drawCrop(canvas: HTMLCanvasElement, photo: HTMLImageElement, box: CropBox): void {
  const brush = canvas.getContext('2d');
  if (!brush) return;
  const { width, height } = canvas;
  const scale = { x: width / photo.naturalWidth, y: height / photo.naturalHeight };
  const shown = { x: box.x * scale.x, y: box.y * scale.y, w: box.w * scale.x, h: box.h * scale.y };
  brush.clearRect(0, 0, width, height);
  brush.drawImage(photo, 0, 0, width, height);
  brush.beginPath();
  brush.rect(0, 0, width, height);
  brush.rect(shown.x, shown.y, shown.w, shown.h);
  brush.fillStyle = shade;
  // With both rectangles in one path, even-odd fills only the area between them, leaving the kept
  // part clear.
  brush.fill('evenodd');
  brush.strokeStyle = line;
  brush.lineWidth = outline;
  brush.strokeRect(shown.x, shown.y, shown.w, shown.h);
  // Canvas pixels that look 10 wide on screen; a canvas not laid out yet counts as shown at its
  // own width.
  const handle = (handleOnScreen * width) / (canvas.getBoundingClientRect().width || width);
  brush.fillStyle = line;
  for (const { x, y } of cornersOf(shown)) brush.fillRect(x - handle / 2, y - handle / 2, handle, handle);
}
