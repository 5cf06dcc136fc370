/*
 * Builds the HTML of table rows as one string, which window.ts puts into the page in slices. Each
 * row gets one cell per entry of `purchaseColumns`, with the content from cells.ts and data
 * attributes that carry the row id, barcode and column key to the event handlers.
 */
import { type PurchaseColumnKey, purchaseColumns } from '../../../contract/purchase';
import { html, type Markup } from '../../core/dom';
import { money } from '../../ui/numbers/amounts';
import { usableNumber } from '../results-offers/usable-number';
import type { PurchaseRowOptions, PurchaseTableRow } from '../services';
import { type CellOptions, conditionText, contents } from './cells';
import { deviceVisits } from './visits';

/** What belongs to an offer; all else stands in the row of its product. */
const ownOfOffer: ReadonlySet<PurchaseColumnKey> = new Set([
  'database_name',
  'unit_price',
  'cost_change_percent',
  'profit',
  'markup',
  'min_quantity',
]);
/**
 * Columns missing here get `number-cell`, so a new text column has to be added.
 */
const notNumbers: ReadonlySet<PurchaseColumnKey> = new Set([
  'ean',
  'database_name',
  'specification',
  'unit',
  'supplier_name',
  'stock',
  'source',
]);
const priceClasses: Partial<Record<PurchaseColumnKey, string>> = {
  retail_price: ' price-cell-store',
  unit_price: ' price-cell-supplier',
};
const classOf = (key: PurchaseColumnKey): string =>
  `${notNumbers.has(key) ? '' : 'number-cell'}${priceClasses[key] ?? ''}`;
/**
 * Classes depend on the column alone, so they are worked out once, not for each cell.
 */
const classes = new Map(purchaseColumns.map((key) => [key, classOf(key)]));

function cell(row: PurchaseTableRow, key: PurchaseColumnKey, options: CellOptions): Markup {
  // A tier child leaves blank what the row of its product already says.
  const content = row._tierChild && !ownOfOffer.has(key) ? '' : contents[key](row, options);
  const condition = key === 'database_name' && conditionText(row);
  const title = condition && html` title="${row.database_name || row.supplier_name} · ${condition}"`;
  const profit = key === 'reference_cost' && !row._tierChild ? usableNumber(row.product_profit_percent) : null;
  const basis = profit !== null && html` data-reference-profit="${profit}"`;
  return html`<td class="${classes.get(key)}" data-purchase-column="${key}"${title}${basis}>${content}</td>`;
}

function tableRow(row: PurchaseTableRow, options: CellOptions): Markup {
  // With `editableBarcode`, rows that lead to no product carry an empty barcode, which bars them
  // from opening.
  const barcode = options.editableBarcode ? options.editableBarcode(row) : row.match_barcode;
  const group = row._groupEven === undefined ? '' : row._groupEven ? 'pa-group-even' : 'pa-group-odd';
  return html`<tr class="${group}${row._tierChild && ' pa-price-child'}" data-purchase-row-id="${row.id}" data-purchase-product-barcode="${barcode}">${purchaseColumns.map((key) => cell(row, key, options))}</tr>`;
}

export function rowsHtml(rows: readonly PurchaseTableRow[], options: PurchaseRowOptions = {}): string {
  // Given options win over the defaults; a key passed as undefined would also replace its default.
  const complete = { money, visitedLinks: deviceVisits, ...options };
  return rows.map((row) => tableRow(row, complete).text).join('');
}
