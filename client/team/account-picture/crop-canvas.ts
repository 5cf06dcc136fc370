/*
 * Keeps the picture's place on the crop canvas in one shared object, avatarCropState, and paints
 * from it. Pointer, wheel, key and slider handlers change the zoom or the offsets there and then
 * call drawAvatarCrop, which first pulls the offsets back into their limits. Nothing is painted
 * while the state has no image. The geometry comes from crop-rules; the handlers turn window
 * coordinates into canvas pixels before using it.
 */
import { $ } from '../../core/dom';
import { showRangeProgress } from '../../ui/settings/range-progress';
import { type CropPlace, keepCovered, limitZoom, type Point, pinch } from './crop-rules';

export type OpenPicture = HTMLImageElement | ImageBitmap;

interface AvatarCropState extends CropPlace {
  image: OpenPicture | null;
  /** Where each finger was last seen in the window. */
  readonly pointers: Map<number, Point>;
}

export const avatarCropState: AvatarCropState = {
  image: null,
  baseScale: 1,
  zoom: 1,
  offsetX: 0,
  offsetY: 0,
  pointers: new Map(),
};

const wheelStep = 0.08;
/** In pixels of the canvas. */
const keyStep = 16;

export const cropCanvas = (): HTMLCanvasElement | null => $<HTMLCanvasElement>('#avatarCropCanvas');
export const zoomSlider = (): HTMLInputElement | null => $<HTMLInputElement>('#avatarCropZoom');

/**
 * Writes the limited offsets back into the shared object, not just into the drawing. Otherwise a
 * drag past the edge would pile up, and the picture would stay still until the finger had come all
 * the way back.
 */
function clampAvatarCrop(): void {
  const { image } = avatarCropState;
  const canvas = cropCanvas();
  if (!image || !canvas) return;
  const { zoom, offsetX, offsetY } = keepCovered(avatarCropState, image, canvas);
  Object.assign(avatarCropState, { zoom, offsetX, offsetY });
}

export function drawAvatarCrop(): void {
  const { image } = avatarCropState;
  const canvas = cropCanvas();
  const pen = canvas?.getContext('2d');
  if (!image || !canvas || !pen) return;
  // Must come before the state is read below: the destructured numbers are copies and would still
  // hold the offsets from before the limits.
  clampAvatarCrop();
  const { baseScale, zoom, offsetX, offsetY } = avatarCropState;
  const width = image.width * baseScale * zoom;
  const height = image.height * baseScale * zoom;
  pen.clearRect(0, 0, canvas.width, canvas.height);
  pen.imageSmoothingEnabled = true;
  pen.imageSmoothingQuality = 'high';
  // Offsets run from middle to middle. On a 512 by 512 canvas, a 1000 by 2000 picture has
  // baseScale 0.512 and is drawn 512 by 1024, so with no offset it starts at 0, -256.
  pen.drawImage(image, (canvas.width - width) / 2 + offsetX, (canvas.height - height) / 2 + offsetY, width, height);
  showZoom();
}

function showZoom(): void {
  const slider = zoomSlider();
  if (!slider) return;
  // Setting the value from a script fires no input event, so this doesn't call slideZoom again.
  slider.value = String(avatarCropState.zoom);
  showRangeProgress(slider);
}

function zoomBy(step: number): void {
  avatarCropState.zoom = limitZoom(avatarCropState.zoom + step);
  drawAvatarCrop();
}

function holdPointer(event: PointerEvent): void {
  const { image, pointers } = avatarCropState;
  const canvas = cropCanvas();
  // pinch works with two fingers, so a third is not recorded, and its moves are ignored for want
  // of an earlier point.
  if (!image || !canvas || pointers.size >= 2) return;
  event.preventDefault();
  pointers.set(event.pointerId, { x: event.clientX, y: event.clientY });
  // With the capture, moves still arrive once the finger has left the canvas.
  canvas.setPointerCapture(event.pointerId);
  canvas.classList.add('dragging');
}

function moveAvatarCropPointer(event: PointerEvent): void {
  const { image, pointers } = avatarCropState;
  const canvas = cropCanvas();
  // A mouse that passes over without being pressed has no entry here and moves nothing.
  const before = pointers.get(event.pointerId);
  if (!image || !canvas || !before) return;
  event.preventDefault();
  const now = { x: event.clientX, y: event.clientY };
  const [other] = [...pointers].flatMap(([id, point]) => (id === event.pointerId ? [] : [point]));
  pointers.set(event.pointerId, now);
  const place = canvas.getBoundingClientRect();
  // From window pixels to canvas pixels: a canvas 512 wide but shown 256 wide doubles each
  // movement. The 1 avoids a division by zero when the canvas has no size on the page.
  const scaleX = canvas.width / Math.max(1, place.width);
  const scaleY = canvas.height / Math.max(1, place.height);
  if (other) {
    // pinch counts from the middle of the square, whereas pointer events count from the window's
    // corner.
    const fromMiddle = ({ x, y }: Point): Point => ({
      x: (x - place.left - place.width / 2) * scaleX,
      y: (y - place.top - place.height / 2) * scaleY,
    });
    const fingers = { before: fromMiddle(before), now: fromMiddle(now), other: fromMiddle(other) };
    Object.assign(avatarCropState, pinch(avatarCropState, fingers));
  } else {
    avatarCropState.offsetX += (now.x - before.x) * scaleX;
    avatarCropState.offsetY += (now.y - before.y) * scaleY;
  }
  drawAvatarCrop();
}

/**
 * May run twice for one finger, as pointerup is followed by lostpointercapture; the second delete
 * finds nothing. When one of two fingers lifts, the other goes on as a plain drag.
 */
function finishAvatarCropDrag({ pointerId }: PointerEvent): void {
  avatarCropState.pointers.delete(pointerId);
  if (avatarCropState.pointers.size === 0) cropCanvas()?.classList.remove('dragging');
}

function turnWheel(event: WheelEvent): void {
  if (!avatarCropState.image) return;
  event.preventDefault();
  zoomBy(event.deltaY < 0 ? wheelStep : -wheelStep);
}

function slideZoom(): void {
  avatarCropState.zoom = Number(zoomSlider()?.value) || 1;
  drawAvatarCrop();
}

const moves: Readonly<Partial<Record<string, readonly [x: number, y: number]>>> = {
  ArrowLeft: [-keyStep, 0],
  ArrowRight: [keyStep, 0],
  ArrowUp: [0, -keyStep],
  ArrowDown: [0, keyStep],
};
const zooms: Readonly<Partial<Record<string, number>>> = {
  '+': wheelStep,
  '=': wheelStep,
  '-': -wheelStep,
};

function pressKey(event: KeyboardEvent): void {
  // Other keys give only zeros and return below, before preventDefault, so that Tab and the like
  // keep their usual effect.
  const [x, y] = moves[event.key] ?? [0, 0];
  const zoom = zooms[event.key] ?? 0;
  // With Ctrl they enlarge the whole page.
  if ((!x && !y && !zoom) || event.ctrlKey || event.metaKey || event.altKey) return;
  event.preventDefault();
  avatarCropState.offsetX += x;
  avatarCropState.offsetY += y;
  // Arrow keys pass 0 here: the zoom stays, but the moved offsets are limited and drawn.
  zoomBy(zoom);
}

export function bindCropCanvas(): void {
  const canvas = cropCanvas();
  canvas?.addEventListener('pointerdown', holdPointer);
  canvas?.addEventListener('pointermove', moveAvatarCropPointer);
  for (const end of ['pointerup', 'pointercancel', 'lostpointercapture'] as const)
    canvas?.addEventListener(end, finishAvatarCropDrag);
  // Otherwise the page would scroll.
  canvas?.addEventListener('wheel', turnWheel, { passive: false });
  canvas?.addEventListener('keydown', pressKey);
  zoomSlider()?.addEventListener('input', slideZoom);
}
