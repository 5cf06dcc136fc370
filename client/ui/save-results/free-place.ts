/** Where on the screen a toast covers nothing that the user needs. */

export type Box = Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom'>;

const gap = 8;

/** How far down the toast has to go until it lies over none of the boxes. */
export function freeTop(toast: Box, kept: readonly Box[]): number {
  const height = toast.bottom - toast.top;
  let { top } = toast;
  for (const box of [...kept].sort((one, other) => one.top - other.top)) {
    const isBeside = box.right <= toast.left || box.left >= toast.right;
    if (!isBeside && box.top < top + height && box.bottom > top) top = box.bottom + gap;
  }
  return top;
}

/** The search box, which product is open, whatever is being typed in, and the other toasts. */
const kept = '#posEditorName, [role="combobox"]:not(form *), input:focus, textarea:focus, .result-toast:not([hidden])';
/** The title of a dialog, and the keys that close it. */
const inHead = 'header > :not(.spring)';
const answers = 'footer button';

/** What lies in a head keeps all that is below it in the head too. */
function boxOf(element: Element): Box {
  const { left, top, right, bottom } = element.getBoundingClientRect();
  const head = element.matches(inHead) ? element.parentElement : null;
  return { left, top, right, bottom: head?.getBoundingClientRect().bottom ?? bottom };
}

/** Puts a toast that is on show to its place in the dialog or page that it stands in; `top` is where it would like to be. */
export function moveToFreePlace(toast: HTMLElement, top: string): void {
  toast.style.top = top;
  const host = toast.parentElement;
  const isDialog = host instanceof HTMLDialogElement;
  const elements = host?.querySelectorAll(isDialog ? `${kept}, ${inHead}, ${answers}` : kept) ?? [];
  const boxes = [...elements].filter((element) => element !== toast).map(boxOf);
  const own = toast.getBoundingClientRect();
  const free = freeTop(
    own,
    boxes.filter(({ left, right }) => right > left),
  );
  const isOnScreen = free + own.height <= innerHeight;
  if (free !== own.top && isOnScreen) toast.style.top = `${free}px`;
}
