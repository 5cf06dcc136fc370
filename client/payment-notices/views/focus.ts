const marks = ['id', 'data-mp-detail', 'data-mp-replay', 'data-mp-merchant', 'data-mp-currency'];

/** What is drawn anew every time somebody pays must not take the keyboard from whoever is on it. */
export function keepFocus(content: HTMLElement, draw: () => void): void {
  const focused = document.activeElement;
  const selector =
    focused && focused !== content && content.contains(focused)
      ? marks
          .filter((mark) => focused.hasAttribute(mark))
          .map((mark) => `[${mark}="${CSS.escape(focused.getAttribute(mark) ?? '')}"]`)
          .join('')
      : '';
  draw();
  if (selector) content.querySelector<HTMLElement>(selector)?.focus({ preventScroll: true });
}
