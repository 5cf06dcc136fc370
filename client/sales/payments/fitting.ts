/** Amounts of a receipt that are too long for their place get smaller letters. */

/** Less than that nobody reads. */
const smallest = 8;

function fittingSize(value: HTMLElement): number | null {
  const { paddingLeft, paddingRight, fontSize } = getComputedStyle(value);
  const room = value.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight);
  const contents = document.createRange();
  contents.selectNodeContents(value);
  const { width } = contents.getBoundingClientRect();
  if (room <= 0 || width <= room + 0.5) return null;
  const size = Math.floor(((Number.parseFloat(fontSize) * room) / width) * 10) / 10 - 0.2;
  return Math.max(smallest, size);
}

function fit(table: Element): void {
  const values = [...table.querySelectorAll<HTMLElement>('.sales-document-value')];
  for (const value of values) value.style.removeProperty('font-size');
  // All are measured before any changes: the page is laid out once.
  const sizes = values.map(fittingSize);
  for (const [index, size] of sizes.entries()) {
    if (size !== null) values[index]?.style.setProperty('font-size', `${size}px`, 'important');
  }
}

const observed = new WeakSet<Element>();

export function fitDocuments(table: Element | null): void {
  if (!table) return;
  fit(table);
  if (observed.has(table)) return;
  observed.add(table);
  let width = table.getBoundingClientRect().width;
  let frame = 0;
  new ResizeObserver(([entry]) => {
    const now = entry?.target.getBoundingClientRect().width ?? width;
    if (now === width) return;
    width = now;
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(() => fit(table));
  }).observe(table);
}
