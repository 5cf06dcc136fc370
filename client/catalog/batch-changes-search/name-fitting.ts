import { hasPhoneShell } from '../../core/host/mode';

/** On the phone's cards a long name is written smaller, so that all of it stands in its two lines. */

const cards = '(max-width: 760px)';
const sizes = [14, 13, 12];
const twoLines = 38;
const specificationSize = 13;

let frame = 0;
let resized: ResizeObserver | null = null;

const setSize = (element: HTMLElement, size: number): void =>
  element.style.setProperty('font-size', `${size}px`, 'important');

function fit(name: HTMLElement): void {
  // Its cut lines would hide how long it is.
  name.style.setProperty('display', 'block');
  for (const size of sizes) {
    setSize(name, size);
    if (name.scrollHeight <= twoLines) break;
  }
  name.style.removeProperty('display');
}

function fitAll(): void {
  resized?.disconnect();
  const rows = document.querySelector('#marketSearchBody');
  if (!rows || !hasPhoneShell() || !matchMedia(cards).matches) return;
  for (const cell of rows.querySelectorAll<HTMLElement>('td[data-column-key="specification"]')) {
    setSize(cell, specificationSize);
  }
  const names = [...rows.querySelectorAll<HTMLElement>('.market-product-name')].filter((name) => name.clientWidth > 0);
  for (const name of names) fit(name);
  const widths = new Map(names.map((name) => [name, name.clientWidth]));
  resized = new ResizeObserver(() => {
    if (names.some((name) => name.clientWidth !== widths.get(name))) scheduleNameFitting();
  });
  for (const name of names) resized.observe(name);
}

export function scheduleNameFitting(): void {
  cancelAnimationFrame(frame);
  frame = requestAnimationFrame(fitAll);
}

export function stopNameFitting(): void {
  cancelAnimationFrame(frame);
  resized?.disconnect();
  resized = null;
}

/** Another font has other widths. */
export function fitNamesOnceFontsAreReady(): void {
  void document.fonts.ready.then(scheduleNameFitting);
}
