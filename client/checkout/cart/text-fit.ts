import { $ } from '../../core/dom';

/** Amounts stay whole on one line: what is too wide for its column is written smaller. */

const smallestPx = 6;

/**
 * What has been measured for a shape, until the columns get another width; null for what fits as it is. All digits are
 * equally wide, so one amount is measured for all of its length, and a usual scan needs no layout before its frame.
 */
const sizes = new Map<string, number | null>();

const watched = new WeakMap<Element, number>();

/** `rows` are those that show something new; the sum of the order follows whenever one does. */
export function fitCartText(list: HTMLElement, rows: readonly HTMLElement[]): void {
  const totals = [...rows.map((row) => row.querySelector<HTMLElement>('.outage-line-total')), $('#outageTotalAmount')];
  // Of what isn't laid out nobody knows how wide it is.
  const texts = totals.filter((text) => text !== null).filter((text) => !text.closest('.unseen'));
  const shaped = texts.map((text) => ({ text, shape: shapeOf(text) }));
  const unknown = shaped.filter(({ shape }) => !sizes.has(shape));
  // All are measured before any is written, so that the page is laid out once.
  for (const { text } of unknown) text.style.fontSize = '';
  for (const { text, shape } of unknown) if (!sizes.has(shape)) sizes.set(shape, fittingSize(text));
  for (const { text, shape } of shaped) {
    const size = sizes.get(shape);
    const fontSize = size ? `${size}px` : '';
    if (text.style.fontSize !== fontSize) text.style.fontSize = fontSize;
  }
  if (!watched.has(list)) followWidth(list);
}

/** What stands beside the sum of the order takes its room. */
function shapeOf(text: HTMLElement): string {
  const column = text.closest('.outage-summary') ?? text;
  return text.className + column.textContent?.replace(/\d/g, '0');
}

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
    sizes.clear();
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(() =>
      fitCartText(list, [...list.querySelectorAll<HTMLElement>('[data-outage-item]')]),
    );
  }).observe(list);
}
