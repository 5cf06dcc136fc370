/**
 * What the user has opened within a page: sections, forms and menus whose heading or key says so by `open` or
 * `aria-expanded`. What stands open by itself, or opens with its page, isn't his.
 */

const controls = 'details > summary, button[aria-expanded], [role="button"][aria-expanded]';

let unfolded: HTMLElement[] = [];
/** What could have been opened by the last press, and how far the page was scrolled then. */
let closedAtPress: HTMLElement[] = [];
let scrolledAtPress = 0;
/** Some keys open a form far below them. */
const scrolledBefore = new WeakMap<HTMLElement, number>();

function isOpen(control: HTMLElement): boolean {
  const { parentElement } = control;
  if (control.localName === 'summary' && parentElement instanceof HTMLDetailsElement) return parentElement.open;
  return control.ariaExpanded === 'true';
}

/** Some open only when an answer has come, so this looks again when it matters. */
function noteOpened(): void {
  const opened = closedAtPress.filter((control) => isOpen(control) && !unfolded.includes(control));
  for (const control of opened) scrolledBefore.set(control, scrolledAtPress);
  // What was left open on another page belongs to that page when the user comes back.
  unfolded = [...unfolded.filter((control) => isOpen(control) && control.checkVisibility()), ...opened];
  closedAtPress = closedAtPress.filter((control) => !isOpen(control));
}

function beforePress(): void {
  noteOpened();
  const all = document.querySelectorAll<HTMLElement>(controls);
  closedAtPress = [...all].filter((control) => !isOpen(control) && control.checkVisibility());
  scrolledAtPress = scrollY;
}

/** The key that closes it again. None when nothing of the user's is open there. */
export function keyOfLastOpened(place: Element): HTMLElement | undefined {
  noteOpened();
  return unfolded.findLast((control) => place.contains(control) && control.checkVisibility());
}

/** Presses the key, and shows again what the user saw when he opened it. */
export function pressWayBack(key: HTMLElement): void {
  const top = unfolded.includes(key) ? scrolledBefore.get(key) : undefined;
  key.click();
  if (top !== undefined) scrollTo({ top, behavior: 'instant' });
}

/** A `details` keeps what stands in it. */
export const openedBy = (control: Element): Element | null =>
  document.getElementById(control.getAttribute('aria-controls') ?? '');

export function followUnfolding(): void {
  document.addEventListener('click', beforePress, true);
}
