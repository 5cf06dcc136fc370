/*
 * Dresses the body rows by the current settings: which cells show, in what order, and with what
 * font, title and decimals. dressRows works out the styles once per call and then handles each row
 * that hasn't been dressed for this settings object. Cells are matched to columns by their key,
 * not their place, so a row that was reordered before can be dressed again.
 */
import { type PurchaseColumnKey, purchaseColumns } from '../../../contract/purchase';
import { cellsOf, putInOrder } from './cell-order';
import { isSalesColumn, type PurchaseTableColumn, usualColor } from './columns';
import { current, resultsTable } from './current';
import type { PurchaseTableSettings } from './settings';

/** Gives the rows that are in the page the order and the look of the columns. */

const withDecimals: ReadonlySet<PurchaseColumnKey> = new Set([
  'retail_price',
  'reference_cost',
  'unit_price',
  'cost_change_percent',
  'profit',
  'markup',
  'cost_price',
  'after_tax_price',
]);

/** Cut, not rounded: "$ 1.234,56" is "$ 1.234", "12,50%" is "12%". */
const withoutDecimals = (text: string): string => text.replace(/[.,]\d{2}(%?)\s*$/, '$1');

function titleOf(cell: HTMLElement, key: PurchaseColumnKey, text: string): string {
  // An empty cell in such a row gets no hint, not even the one about a missing profit.
  if (!text && cell.closest('.pa-price-child')) return '';
  if (key === 'reference_cost') {
    // The stored profit has a decimal point, shown here as a comma: 12.5 becomes 12,5.
    const { referenceProfit } = cell.dataset;
    return referenceProfit
      ? `本店售价除去商品利润后的进价（商品利润 ${referenceProfit.replace('.', ',')}%）`
      : '商品没有填写利润，不计算参考进价';
  }
  const isOwnFigure = key === 'store_stock' || isSalesColumn(key);
  return isOwnFigure && text === '—' ? '本店资料暂不可用，不代表0' : text;
}

/**
 * For unit as it comes this gives "--pa-font-size:18px;--pa-font-weight:400". The usual colour is
 * left out, so the table's own applies.
 */
const styleOf = ({ fontSize, color, bold }: PurchaseTableColumn): string =>
  [
    `--pa-font-size:${fontSize}px`,
    `--pa-font-weight:${bold ? 700 : 400}`,
    color !== usualColor && `--pa-color:${color}`,
  ]
    .filter(Boolean)
    .join(';');

function dressCell(cell: HTMLElement, { key, label }: PurchaseTableColumn, style: string, showDecimals: boolean): void {
  // This replaces the cell's whole inline style, so anything else set there is lost.
  cell.style.cssText = style;
  cell.dataset.paColumnLabel = label;
  // The full text is kept at the first dressing. Read from the cell later, it might already lack
  // its decimals, which then couldn't be shown again.
  const text = cell.dataset.paFullText ?? cell.textContent;
  // Its own title says how to open the product.
  if (key !== 'database_name') cell.title = titleOf(cell, key, text.trim());
  if (!withDecimals.has(key)) return;
  cell.dataset.paFullText = text;
  const shown = showDecimals ? text : withoutDecimals(text);
  if (shown !== cell.textContent) cell.textContent = shown;
}

/** For which settings a row was dressed. While the user scrolls only the new ones are. */
const dressedFor = new WeakMap<Element, PurchaseTableSettings>();

export function dressRows(rows: Iterable<HTMLElement> = resultsTable()?.tBodies[0]?.rows ?? []): void {
  const { settings } = current;
  const { columns, showDecimals } = settings;
  const styles = columns.map(styleOf);
  const shownCount = columns.filter(({ visible }) => visible).length;
  for (const row of rows) {
    if (!(row instanceof HTMLTableRowElement) || dressedFor.get(row) === settings) continue;
    // Marked before its shape is looked at, so a row that is passed over below isn't tried again
    // until the settings change.
    dressedFor.set(row, settings);
    const [first] = row.cells;
    // A row with a single cell stretches across the columns on show.
    if (first && row.cells.length === 1) first.colSpan = shownCount;
    if (row.cells.length !== purchaseColumns.length) continue;
    const cells = cellsOf(row);
    const ordered = columns.flatMap((column, index) => {
      const cell = cells.get(column.key);
      if (!cell) return [];
      // A hidden cell isn't dressed, but it still takes its place in the order. Showing its column
      // makes new settings, and the cell is dressed then.
      cell.hidden = !column.visible;
      if (column.visible) dressCell(cell, column, styles[index] ?? '', showDecimals);
      return cell;
    });
    putInOrder(row, ordered);
  }
}
