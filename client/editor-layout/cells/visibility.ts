/*
 * Hides the listed cells of the product editor and publishes the functions for it on window. In
 * apply, a stored list is first cleaned against the cell table, then the elements of the table's
 * cells are hidden or shown, and last the rows and stock panels are marked by what is left in
 * them. That order matters, because the marks are counted from the hidden attributes just set. The
 * only state is in the page itself: an attribute on an element records that it was hidden here.
 */
import { cellDefinitions } from './table';

/** Takes cells off the product editor and closes the gaps. What they hold stays in the form. */

const hiddenHere = 'data-pos-cell-hidden';

/** Rows of several cells, and how many columns they have when all are shown. */
const rows: readonly (readonly [selector: string, columns: number])[] = [
  ['.pos-editor-spec-unit', 2],
  ['#posEditorTaxRow', 3],
  ['#posEditorSaleRow', 3],
  ['.pos-sales-summary', 3],
  ['#posEditorCartonRow', 2],
  ['#posEditorCategoryRow', 2],
];
/** Stands beside the cells of its row whatever is hidden there. */
const uncounted = '.pos-sales-chosen';

const stockParts = ['[data-pos-field="safe_stock"]', '[data-pos-cell-part="inventory_delta"]'];

/**
 * Keeps the order of first appearance and drops duplicates, unknown keys and values that aren't
 * strings: ['name', 'nothing', 'cost_price', 'name', 7] becomes ['name', 'cost_price'].
 */
function normalizeHiddenCells(list: unknown): string[] {
  if (!Array.isArray(list)) return [];
  const keys = new Set(cellDefinitions.map(({ key }) => key));
  return [...new Set(list.filter((key) => keys.has(key)))];
}

function isShortcutHidden(shortcutKey: string, hidden: unknown): boolean {
  const cells = normalizeHiddenCells(hidden);
  return cellDefinitions.some(({ key, shortcutKeys }) => cells.includes(key) && shortcutKeys?.includes(shortcutKey));
}

/** What the editor itself hides, such as fields of existing products, stays as it is. */
function setHidden(element: HTMLElement, isHidden: boolean): void {
  // Hidden but without the mark means that something else hid it. Going on would mark it as ours,
  // and the next call that shows the cell would uncover it.
  if (element.hidden && !element.hasAttribute(hiddenHere)) return;
  element.hidden = isHidden;
  if (isHidden) {
    element.setAttribute(hiddenHere, 'true');
    element.ariaHidden = 'true';
  } else if (element.hasAttribute(hiddenHere)) {
    element.removeAttribute(hiddenHere);
    element.ariaHidden = null;
  }
}

function condenseRow(row: HTMLElement, columns: number): void {
  // Counts direct children only, including what the editor hid itself. In a row of 3, two left
  // give a condensed row with the property at 2; three left give neither class, and none left
  // gives the empty class.
  const cells = [...row.children].filter((child) => !child.matches(`[hidden], ${uncounted}`)).length;
  const isCondensed = cells > 0 && cells < columns;
  row.classList.toggle('pos-editor-grid-condensed', isCondensed);
  row.classList.toggle('pos-editor-grid-empty', cells === 0);
  if (isCondensed) row.style.setProperty('--pos-visible-columns', String(cells));
  else row.style.removeProperty('--pos-visible-columns');
}

function markStockPanel(panel: Element): void {
  // A part counts as shown when at least one match lacks the hidden attribute itself; a hidden
  // ancestor isn't noticed.
  const shown = stockParts.filter((selector) => panel.querySelector(`${selector}:not([hidden])`)).length;
  panel.classList.toggle('pos-editor-stock-single', shown === 1);
  panel.classList.toggle('pos-editor-stock-empty', shown === 0);
}

/**
 * The list is the full state: cells missing from it are shown again, so an empty list restores
 * what was hidden here. The editor and its cells are searched for below root, so root must contain
 * the dialog, not be it. Returns the cleaned list, or an empty one without a root.
 */
function apply(root: ParentNode | null | undefined, hidden: unknown): string[] {
  if (!root) return [];
  const cells = normalizeHiddenCells(hidden);
  const editor = root.querySelector('#posProductEditor');
  for (const { key, selectors } of cellDefinitions) {
    const isHidden = cells.includes(key);
    editor?.classList.toggle(`pos-cell-hidden-${key}`, isHidden);
    // join() without an argument puts commas between the selectors, which makes them one selector
    // list.
    for (const element of root.querySelectorAll<HTMLElement>(selectors.join())) setHidden(element, isHidden);
  }
  for (const [selector, columns] of rows) {
    for (const row of root.querySelectorAll<HTMLElement>(selector)) condenseRow(row, columns);
  }
  for (const panel of root.querySelectorAll('.pos-editor-stock-panel')) markStockPanel(panel);
  return cells;
}

export function publishCellVisibility(): void {
  window.LumatraProductEditorVisibility = { cellDefinitions, normalizeHiddenCells, isShortcutHidden, apply };
}
