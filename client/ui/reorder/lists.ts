import type { ReorderOptions } from '../services';

type ListOptions = Pick<ReorderOptions, 'row' | 'key' | 'cssOrder'>;

export const keyOf = (row: HTMLElement, { key }: ListOptions): string => (key ? key(row) : (row.dataset.key ?? ''));

/** The rows that can be seen, in the order in which they are seen. */
export function rowsOf(list: Element, { row, cssOrder }: ListOptions): HTMLElement[] {
  const rows = childrenOf(list).filter(
    (child) => child.matches(row) && !child.hidden && child.getClientRects().length > 0,
  );
  if (!cssOrder) return rows;
  const orders = new Map(rows.map((element) => [element, Number(getComputedStyle(element).order)]));
  return rows.sort((one, other) => (orders.get(one) ?? 0) - (orders.get(other) ?? 0));
}

export const childrenOf = (list: Element): HTMLElement[] =>
  [...list.children].filter((child): child is HTMLElement => child instanceof HTMLElement);

export function arrange(list: Element, rows: readonly HTMLElement[], { cssOrder }: ListOptions): void {
  if (cssOrder) for (const [index, row] of rows.entries()) row.style.order = String(index);
  else putLast(list, rows);
}

/** Brings the elements to the end of the list in this order and moves only those that aren't there already. */
export function putLast(list: Element, elements: readonly HTMLElement[]): void {
  let next: Element | null = null;
  for (const element of [...elements].reverse()) {
    if (element.parentElement !== list || element.nextElementSibling !== next) list.insertBefore(element, next);
    next = element;
  }
}

/** Grids, and flexible boxes that break into several lines. */
export function isTwoDimensional(list: Element): boolean {
  const { display, flexDirection, flexWrap } = getComputedStyle(list);
  if (display.endsWith('grid')) return true;
  return display.endsWith('flex') && flexDirection.startsWith('row') && flexWrap !== 'nowrap';
}
