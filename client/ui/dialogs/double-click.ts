import { lastOpenDialog } from './open-dialogs';

const doubleTapMs = 350;
const doubleTapPixels = 24;

interface Click {
  /** The dialog that the first of several quick clicks was made in; nothing once that has another question. */
  dialog: Element | null | undefined;
  at: number;
  x: number;
  y: number;
}

let last: Click = { dialog: undefined, at: Number.NEGATIVE_INFINITY, x: 0, y: 0 };

/** A phone calls every tap the first. */
function followsAtOnce(event: MouseEvent): boolean {
  if (event.detail > 1) return true;
  const isTap = event instanceof PointerEvent && event.pointerType === 'touch';
  const distance = Math.hypot(event.clientX - last.x, event.clientY - last.y);
  return isTap && event.timeStamp - last.at < doubleTapMs && distance < doubleTapPixels;
}

/**
 * Whether a click only follows a quick first one that has opened or closed a dialog. It was meant for what stood there
 * before, and would answer a question unread or open the product that lay behind. Ask once for each click.
 */
export function strikesAnotherDialog(event: MouseEvent): boolean {
  const present = lastOpenDialog();
  const dialog = followsAtOnce(event) ? last.dialog : present;
  last = { dialog, at: event.timeStamp, x: event.clientX, y: event.clientY };
  return dialog !== present;
}

/** For a dialog that asks one thing after another without closing in between. */
export function expectNewClick(): void {
  last.dialog = undefined;
}
