/** Amounts stay whole on one line: what is too wide for its column is written smaller. */

const fitted = '.outage-line-total, #outageTotalAmount';
const smallestPx = 6;

const watched = new WeakMap<Element, number>();

export function fitCartText(list: HTMLElement): void {
  const texts = [...document.querySelectorAll<HTMLElement>(fitted)];
  for (const text of texts) text.style.fontSize = '';
  // All digits are equally wide, so that one amount is measured for all of its length; and all are measured before any is
  // written, so that the page is laid out once.
  const sizes = new Map<string, number | null>();
  for (const text of texts) {
    const shape = shapeOf(text);
    if (!sizes.has(shape)) sizes.set(shape, fittingSize(text));
  }
  for (const text of texts) {
    const size = sizes.get(shapeOf(text));
    if (size) text.style.fontSize = `${size}px`;
  }
  if (!watched.has(list)) followWidth(list);
}

const shapeOf = ({ className, textContent }: HTMLElement): string => className + textContent?.replace(/\d/g, '0');

/** Null when it fits as it is. */
function fittingSize(text: HTMLElement): number | null {
  const contents = document.createRange();
  contents.selectNodeContents(text);
  const needed = contents.getBoundingClientRect().width;
  const available = text.getBoundingClientRect().width;
  if (needed <= available) return null;
  const size = Number.parseFloat(getComputedStyle(text).fontSize) * (available / needed);
  return Math.max(smallestPx, Math.floor(size * 10) / 10 - 0.2);
}

function followWidth(list: HTMLElement): void {
  watched.set(list, list.clientWidth);
  let frame = 0;
  new ResizeObserver(() => {
    if (watched.get(list) === list.clientWidth) return;
    watched.set(list, list.clientWidth);
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(() => fitCartText(list));
  }).observe(list);
}
