/*
 * Puts the heads, columns and cells of the product table in the order, visibility and style that
 * the current preferences ask for. `applyInquiryTablePreferences` is the way in after a redraw: it
 * compares a signature of the preferences with the one remembered for the table and for each row,
 * and touches only what differs. The heads come first, then the desktop widths, then the rows, and
 * last the sort marks, which the refilled heads have lost. Changes are made in place on existing
 * elements.
 */
import { $, html, setHtml } from '../../core/dom';
import { isAndroidInquiryClient } from '../../core/host/mode';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { putLast } from '../../ui/reorder/lists';
import { defaultInquirySort } from '../search-box/box';
import type { InquiryColumn, InquiryColumnKey, InquirySort, InquiryTablePreferences } from '../services';
import { commonBodyFontSize } from './columns';
import { currentTablePreferences, defaultInquiryTablePreferences, visibleColumnCount } from './preferences-store';
import { type CellStyle, cardPositions, customMarks, inquiryCellStyle } from './style';
import { shortenedNames } from './widths';
import { applyWindowsProductColumns } from './widths-drag';

/** Brings the product table into line with what the user wants to see. */

const narrowestTable = 520;

/** The table lists what was sold: the column of the last change tells how much. */
export const showsSales = (): boolean => state.marketSearchMode === 'sales';
const salesLabels = { wide: '近30天销量', narrow: '销量' } as const;

export const columnLabelOf = ({ key, label }: InquiryColumn): string =>
  key === 'source_updated_at' && showsSales() ? salesLabels.wide : label;

/**
 * A label that the user has changed is also shown on narrow screens; only an untouched one gives
 * way to the short form.
 */
function narrowLabelOf({ key, label, original, mobile }: InquiryColumn): string {
  if (key === 'source_updated_at' && showsSales()) return salesLabels.narrow;
  return label === original ? mobile : label;
}

/** What rows and heads were last brought into line with: most redraws find nothing to do. */
const inLineWith = new WeakMap<Element, string>();
/** New settings are a new record; only the widths change in it, while the user drags them. */
let headPreferences: InquiryTablePreferences | null = null;

/**
 * Widths are left out, as no cell depends on them; otherwise each step of a drag would make all
 * rows look outdated. The sales mode is in because it changes a label.
 */
export const columnsSignature = ({ columns }: InquiryTablePreferences): string =>
  JSON.stringify([showsSales(), columns.map(({ width: _, ...shown }) => shown)]);

/** For rows whose markup was made from these preferences. */
export function rememberInLine(rows: Iterable<Element>, signature: string): void {
  // The signature must come from `columnsSignature` for the same preferences that the markup was
  // made from, since these rows are then skipped until it changes.
  for (const row of rows) inLineWith.set(row, signature);
}

// --- Heads and columns

const headClasses: Partial<Record<InquiryColumnKey, string>> = {
  specification: 'market-spec-column',
  unit: 'market-unit-column',
  source_updated_at: 'market-updated-column',
};

/**
 * Children without a key are left out, and of several with the same key the first one counts.
 */
function keyedChildren(parent: Element): Map<string, HTMLElement> {
  const children = new Map<string, HTMLElement>();
  for (const child of parent.children) {
    const key = child.getAttribute('data-column-key');
    if (key && child instanceof HTMLElement && !children.has(key)) children.set(key, child);
  }
  return children;
}

function inPreferredOrder(parent: Element, columns: readonly InquiryColumn[], tag: 'col' | 'th'): HTMLElement[] {
  const children = keyedChildren(parent);
  const ordered = columns.map(({ key }) => {
    // An existing element is used again, so whatever is attached to it survives a change of order.
    const child = children.get(key) ?? document.createElement(tag);
    child.dataset.columnKey = key;
    return child;
  });
  putLast(parent, ordered);
  return ordered;
}

function fillHead(head: HTMLElement, column: InquiryColumn): void {
  // This replaces all classes, also those for hidden and sorted columns. `applyToHead` and
  // `updateInquirySortHeaders` have to set them again afterwards.
  head.className = ['sortable-header', headClasses[column.key]].filter(Boolean).join(' ');
  head.tabIndex = 0;
  head.dataset.sortKey = column.key;
  head.dataset.sortType = column.type || 'text';
  setHtml(
    head,
    html`<span class="desktop-sort-label">${columnLabelOf(column)}</span
      ><span class="mobile-sort-label">${narrowLabelOf(column)}</span
      ><span class="sort-arrow" aria-hidden="true">↕</span>`,
  );
}

/** Cells that stand in the wanted order already aren't touched. */
function orderCells(row: Element, columns: readonly InquiryColumn[]): void {
  const cells = keyedChildren(row);
  // A row without keyed cells, such as a single message across the table, stays as it is.
  if (cells.size === 0) return;
  putLast(
    row,
    columns.flatMap(({ key }) => cells.get(key) ?? []),
  );
}

function ensureInquiryTableStructure(table: HTMLTableElement, { columns }: InquiryTablePreferences): void {
  const group = table.querySelector('colgroup');
  const heads = table.tHead?.rows[0];
  // A `col` belongs to a column by its position alone, so the group must follow the same order as
  // the heads.
  if (group) inPreferredOrder(group, columns, 'col');
  if (!heads) return;
  for (const [index, head] of inPreferredOrder(heads, columns, 'th').entries()) {
    const column = columns[index];
    if (column) fillHead(head, column);
  }
}

export function updateInquirySortHeaders(name: 'market' | 'supplier'): void {
  const sort = sortOf(name);
  for (const head of document.querySelectorAll(`[data-sort-table="${name}"] [data-sort-key]`)) {
    const isActive = sort !== undefined && head.getAttribute('data-sort-key') === sort.key;
    const isAscending = sort?.direction === 'asc';
    head.setAttribute('aria-sort', isActive ? (isAscending ? 'ascending' : 'descending') : 'none');
    head.classList.toggle('sort-active', isActive);
    const arrow = head.querySelector('.sort-arrow');
    const sign = isActive ? (isAscending ? '▲' : '▼') : '↕';
    if (arrow && arrow.textContent !== sign) arrow.textContent = sign;
  }
}

function sortOf(name: 'market' | 'supplier'): InquirySort | undefined {
  if (name === 'supplier') return state.supplierSort;
  // While sales are listed, the heads show the default sort, whatever the user chose for the
  // market list.
  return showsSales() ? defaultInquirySort : state.marketSort;
}

// --- Cells

/** Size, colour and weight of one cell, and of the product's name in it. */
function applyInquiryColumnTextStyle(cell: HTMLElement, style: CellStyle): void {
  const name = cell.querySelector<HTMLElement>('.market-product-name');
  for (const element of name ? [cell, name] : [cell]) {
    // A null value removes the property, so going back to the default also clears what was set
    // inline before.
    for (const [property, value] of Object.entries(style)) element.style.setProperty(property, value, 'important');
  }
  for (const [mark, isCustom] of Object.entries(customMarks(style))) cell.toggleAttribute(mark, isCustom);
}

function applyToRow(row: Element, columns: readonly InquiryColumn[], isPhone: boolean): void {
  orderCells(row, columns);
  const cells = keyedChildren(row);
  const positions = cardPositions(columns);
  for (const [index, column] of columns.entries()) {
    const cell = cells.get(column.key);
    if (!cell) continue;
    cell.toggleAttribute('data-inquiry-card-field', column.visible);
    // With four columns of which the second is hidden, the first gets "1 / 1 / auto / span 2" and
    // the last two "2 / 1" and "2 / 2". A hidden column loses its place.
    cell.style.setProperty('--inquiry-card-position', column.visible ? (positions[index] ?? null) : null);
    cell.classList.toggle('inquiry-column-hidden', !column.visible);
    cell.dataset.label = columnLabelOf(column);
    applyInquiryColumnTextStyle(cell, inquiryCellStyle(column, isPhone));
  }
}

function applyToHead(table: HTMLTableElement, preferences: InquiryTablePreferences): void {
  const { columns, headerFontSize, bodyFontSize } = preferences;
  ensureInquiryTableStructure(table, preferences);
  const usual = defaultInquiryTablePreferences().columns;
  // Compared place by place: moving a column or changing its visibility counts, a new width, label
  // or colour doesn't.
  const isCustomised = columns.some(
    ({ key, visible }, index) => key !== usual[index]?.key || visible !== usual[index]?.visible,
  );
  table.classList.toggle('customized-columns', isCustomised);
  table.classList.toggle('custom-inquiry-header-font', headerFontSize !== commonBodyFontSize);
  table.classList.toggle('custom-inquiry-font', bodyFontSize !== commonBodyFontSize);
  table.style.setProperty('--inquiry-header-font-size', `${headerFontSize}px`);
  table.style.setProperty('--inquiry-body-font-size', `${bodyFontSize}px`);
  // The name column counts with `shortenedNames` at most, so a wide one doesn't force the whole
  // table to be wider.
  const leastWidth = ({ key, width }: InquiryColumn) => (key === 'name' ? Math.min(width, shortenedNames) : width);
  const width = columns.reduce((sum, column) => sum + (column.visible ? leastWidth(column) : 0), 0);
  // Visible columns that add up to 350 still give a table of 520 pixels.
  table.style.setProperty('--market-table-width', `${Math.max(narrowestTable, width)}px`);
  for (const { key, visible, width: own } of columns) {
    for (const element of table.querySelectorAll<HTMLElement>(`:is(col, th)[data-column-key="${key}"]`)) {
      element.classList.toggle('inquiry-column-hidden', !visible);
      if (element.matches('col')) element.style.width = `${own}px`;
    }
  }
}

export const marketTable = (): HTMLTableElement | null => $('[data-sort-table="market"]');

export const selectedRowId = 'marketSelectedRow';

/** The table keeps the focus while the arrow keys go through its rows; screen readers read the one that it names. */
export function nameSelectedRow(table = marketTable()): void {
  if (document.getElementById(selectedRowId)) table?.setAttribute('aria-activedescendant', selectedRowId);
  else table?.removeAttribute('aria-activedescendant');
}

/** Called after every redraw of the rows, whoever drew them. */
export function applyInquiryTablePreferences(): void {
  const preferences = currentTablePreferences();
  const table = marketTable();
  if (!table) return;
  const signature = columnsSignature(preferences);
  // The signature doesn't see widths, so a new record with other widths is noticed by its
  // identity. During a drag the record stays the same, and the heads with the handle being held
  // aren't rebuilt.
  if (inLineWith.get(table) !== signature || headPreferences !== preferences) {
    applyToHead(table, preferences);
    // Must follow `applyToHead`, which refills the heads and sets a table width that the desktop
    // shell then replaces.
    applyWindowsProductColumns(table, preferences);
    inLineWith.set(table, signature);
    headPreferences = preferences;
  }
  const span = visibleColumnCount(preferences);
  const isPhone = isAndroidInquiryClient();
  for (const body of table.tBodies) {
    for (const row of body.rows) {
      const [first] = row.cells;
      // A lone cell without a key spans the table. This stands before the check below, because the
      // number of visible columns has to be right even for rows that are skipped.
      if (first && row.cells.length === 1 && !first.dataset.columnKey) first.colSpan = span;
      if (inLineWith.get(row) === signature) continue;
      applyToRow(row, preferences.columns, isPhone);
      inLineWith.set(row, signature);
    }
  }
  updateInquirySortHeaders('market');
  nameSelectedRow(table);
  // Runs once the current synchronous redraw has ended, and nothing here waits for its result.
  queueMicrotask(() => void services.enrichAndroidInquiryFields());
}
