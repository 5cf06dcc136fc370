const marks = ['id', 'data-mp-detail', 'data-mp-replay', 'data-mp-merchant', 'data-mp-currency'];

/** By which an element is found again after it was drawn anew; empty where it has no marks. */
const selectorOf = (element: Element): string =>
  marks
    .filter((mark) => element.hasAttribute(mark))
    .map((mark) => `[${mark}="${CSS.escape(element.getAttribute(mark) ?? '')}"]`)
    .join('');

function focusAgain(content: ParentNode, selector: string): void {
  if (selector) content.querySelector<HTMLElement>(selector)?.focus({ preventScroll: true });
}

/** What is drawn anew every time somebody pays must not take the keyboard from whoever is on it. */
export function keepFocus(content: HTMLElement, draw: () => void): void {
  const focused = document.activeElement;
  const selector = focused && focused !== content && content.contains(focused) ? selectorOf(focused) : '';
  draw();
  focusAgain(content, selector);
}

/** The same for the key that has opened a dialog: answers what leads back to it once that is closed. */
export function holdOpener(): () => void {
  const selector = document.activeElement ? selectorOf(document.activeElement) : '';
  return () => {
    const focused = document.activeElement;
    // The browser has led back already, unless the key was drawn anew.
    if (focused === document.body || !focused?.checkVisibility()) focusAgain(document, selector);
  };
}
