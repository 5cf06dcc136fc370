/*
 * Follows one finger over each outage dialog and turns a quick, level swipe into the dialog's
 * cancel event and its closing. A touch is accepted or refused when it starts, judged again with
 * every move, and measured as a whole when the finger lifts. The swipe under way belongs to one
 * dialog, while the short guard against the click that follows is shared by the whole page.
 */
import { $ } from '../../core/dom';
import { openDialogs } from '../../ui/dialogs/open-dialogs';
import { type Course, courseOf, isSwipeBack, type Point } from './swipe-rules';

/** A quick swipe to either side leads one step back, also on phones without a back key. */

interface Swipe {
  readonly finger: number;
  readonly from: Point;
  readonly startedAt: number;
  /**
   * What was open at the start is compared with what is open at the end, so a dialog that came or
   * went meanwhile voids the swipe.
   */
  readonly dialogs: readonly HTMLDialogElement[];
  course: Course;
}

/** What is pressed, typed into or slid has its own use for a finger; products and empty room have none. */
const ownMovement = '.key, input, textarea, select, [contenteditable], [role="slider"], #outageProductSearchRail';
const guardMs = 400;
let guardedUntil = 0;

const pointOf = ({ clientX: x, clientY: y }: Touch): Point => ({ x, y });
const touchOf = (touches: TouchList, finger: number): Touch | undefined =>
  [...touches].find(({ identifier }) => identifier === finger);
const isSame = (one: readonly unknown[], other: readonly unknown[]): boolean =>
  one.length === other.length && one.every((dialog, index) => dialog === other[index]);

export function bindSwipeBack(): void {
  const till = $<HTMLDialogElement>('#outageCheckoutDialog');
  if (!till) return;
  for (const dialog of document.querySelectorAll<HTMLDialogElement>('dialog[id^="outage"]')) bind(dialog, till);
  // Listening in the capture phase stops the click before the handlers of the key beneath see it.
  document.addEventListener('click', swallowRelease, true);
}

/** The finger that swiped still lifts over some key. Keys pressed on a keyboard count no clicks. */
function swallowRelease(event: MouseEvent): void {
  if (event.detail === 0 || performance.now() >= guardedUntil) return;
  event.preventDefault();
  event.stopPropagation();
}

function bind(dialog: HTMLDialogElement, till: HTMLDialogElement): void {
  let swipe: Swipe | null = null;
  const drop = (): void => {
    swipe = null;
  };
  dialog.classList.add('outage-swipe-return');
  dialog.addEventListener(
    'touchstart',
    (event) => {
      // A second finger starts this anew with two touches, which yields null and so ends the
      // swipe.
      swipe = till.open && dialog.open ? begin(event, dialog, till) : null;
    },
    { passive: true },
  );
  dialog.addEventListener(
    'touchmove',
    (event) => {
      const touch = swipe && touchOf(event.touches, swipe.finger);
      if (!swipe || !touch || event.touches.length > 1) return drop();
      swipe.course = courseOf(swipe.course, swipe.from, pointOf(touch));
      if (swipe.course === 'dropped') return drop();
      // Keeps the browser from scrolling with a level swipe, which is why this listener can't be
      // passive. Once scrolling has begun, the event is no longer cancelable.
      if (swipe.course === 'level' && event.cancelable) event.preventDefault();
    },
    { passive: false },
  );
  dialog.addEventListener('touchend', (event) => {
    // Taken out first, so that no early return below leaves a finished swipe behind.
    const ended = swipe;
    drop();
    // A lifted finger is missing from the current touches and is found only among the changed
    // ones.
    const touch = ended && touchOf(event.changedTouches, ended.finger);
    if (!ended || !touch || event.touches.length > 0 || !till.open || !dialog.open) return;
    const tookMs = event.timeStamp - ended.startedAt;
    if (!isSwipeBack(ended.from, pointOf(touch), tookMs) || !isSame(ended.dialogs, openDialogs())) return;
    if (event.cancelable) event.preventDefault();
    guardedUntil = performance.now() + guardMs;
    // A cancel event made by script closes nothing by itself. A listener that prevents it keeps
    // the dialog open, as it could with the Escape key.
    if (dialog.dispatchEvent(new Event('cancel', { cancelable: true }))) dialog.close();
  });
  dialog.addEventListener('touchcancel', drop);
  dialog.addEventListener('close', drop);
}

function begin(event: TouchEvent, dialog: HTMLDialogElement, till: HTMLDialogElement): Swipe | null {
  const [touch, another] = event.touches;
  const target = event.target instanceof Element ? event.target : null;
  const dialogs = openDialogs();
  const isCovered = dialog === till && dialogs.length > 1;
  // A touch inside a nested dialog bubbles to the outer one too; only the innermost dialog around
  // the target takes it.
  if (!touch || another || target?.closest('dialog') !== dialog || target.closest(ownMovement) || isCovered)
    return null;
  return { finger: touch.identifier, from: pointOf(touch), startedAt: event.timeStamp, dialogs, course: 'undecided' };
}
