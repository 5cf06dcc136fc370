/**
 * What the user has opened within a page: sections, forms and menus whose heading or key says so by `open` or
 * `aria-expanded`. What stands open by itself, or opens with its page, isn't his.
 */

type Control = HTMLElement;

const controls = 'details > summary, button[aria-expanded], [role="button"][aria-expanded]';

let unfolded: Control[] = [];
/** What could have been opened by the last press. */
let closedAtPress: Control[] = [];

function isOpen(control: Control): boolean {
  const { parentElement } = control;
  if (control.localName === 'summary' && parentElement instanceof HTMLDetailsElement) return parentElement.open;
  return control.ariaExpanded === 'true';
}

/** Some open only when an answer has come, so this looks again when it matters. */
function noteOpened(): void {
  const opened = closedAtPress.filter((control) => isOpen(control) && !unfolded.includes(control));
  unfolded = [...unfolded.filter((control) => control.isConnected && isOpen(control)), ...opened];
  closedAtPress = closedAtPress.filter((control) => !isOpen(control));
}

function beforePress(): void {
  noteOpened();
  const all = document.querySelectorAll<Control>(controls);
  closedAtPress = [...all].filter((control) => !isOpen(control) && control.checkVisibility());
}

/** By its own key, as the user would. False when nothing of his is open there. */
export function foldLastOpened(place: Element): boolean {
  noteOpened();
  const control = unfolded.findLast((one) => place.contains(one) && one.checkVisibility());
  control?.click();
  return control !== undefined;
}

export function followUnfolding(): void {
  document.addEventListener('click', beforePress, true);
}
