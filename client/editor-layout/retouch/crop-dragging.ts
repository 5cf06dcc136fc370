/*
 * Turns pointer and key events on the crop canvas into new boxes. A press stores its point, box
 * and mode in `drag`, moves are worked out from that record, and letting go clears it. Arrow keys
 * need no record and shift the caller's present box. The caller owns the box and can refuse
 * changes through `mayChange`.
 */
import { type CropBox, type CropDrag, dragBox, modeAt, moveBox, type Point, type Size } from './crop-box';

const reachOnScreen = 22;
const coarseStep = 10;

const arrows: Record<string, Point> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
};

interface CropChanges {
  box(): CropBox;
  mayChange(): boolean;
  show(box: CropBox): void;
}

const within = (value: number, most: number): number => Math.min(Math.max(value, 0), most);

/** A finger, the mouse or the arrow keys change what the crop keeps. */
export function bindDragging(canvas: HTMLCanvasElement, photo: Size, { box, mayChange, show }: CropChanges): void {
  let drag: CropDrag | null = null;
  const pointOf = ({ clientX, clientY }: PointerEvent): Point => {
    const { left, top, width, height } = canvas.getBoundingClientRect();
    // Held to the photo, so a finger beyond the canvas counts as being on its edge.
    return {
      x: within(((clientX - left) / width) * photo.width, photo.width),
      y: within(((clientY - top) / height) * photo.height, photo.height),
    };
  };
  canvas.addEventListener('pointerdown', (event) => {
    if (!mayChange()) return;
    event.preventDefault();
    const { width, height } = canvas.getBoundingClientRect();
    // Converts the reach from screen to photo pixels: a photo 2000 wide shown at 400 gives 22 *
    // 2000 / 400 = 110.
    const reach = { x: (reachOnScreen * photo.width) / width, y: (reachOnScreen * photo.height) / height };
    const p = pointOf(event);
    drag = { p, box: box(), mode: modeAt(p, box(), reach) };
    // Moves keep arriving here when the finger leaves the canvas.
    canvas.setPointerCapture(event.pointerId);
  });
  canvas.addEventListener('pointermove', (event) => {
    if (drag && mayChange()) show(dragBox(drag, pointOf(event), photo));
  });
  for (const type of ['pointerup', 'pointercancel', 'lostpointercapture']) {
    canvas.addEventListener(type, () => {
      drag = null;
    });
  }
  canvas.addEventListener('keydown', (event) => {
    const step = arrows[event.key];
    if (!step || !mayChange()) return;
    event.preventDefault();
    const pixels = event.shiftKey ? coarseStep : 1;
    show(moveBox(box(), { x: step.x * pixels, y: step.y * pixels }, photo));
  });
}
