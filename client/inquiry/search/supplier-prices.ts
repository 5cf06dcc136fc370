/*
 * Draws the table of supplier prices from state.supplierSearchRows, sorted by state.supplierSort.
 * Rows and messages replace the same table body, so one always clears the other. Rows must be in
 * the state before renderSupplierSearchRows is called, as it reads nothing from the server.
 */
import type { PurchaseResultRow } from '../../../contract/purchase';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { isAndroidInquiryClient } from '../../core/host/mode';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { sortedInquiryRows } from '../../ui/columns/row-order';
import { displayInquiryUpdateDate } from '../../ui/dates/shown-date';
import { money, percent } from '../../ui/numbers/amounts';
import { updateInquirySortHeaders } from '../columns/table';
import { supplierBranches, supplierField, supplierRowCodes, supplierStockLabel } from './supplier-values';

/** What suppliers ask for the products that a developer has searched for; shown among the purchase analysis. */

const columns = 11;

function showBody(rows: Markup): void {
  setHtml($('#globalSearchBody'), rows);
}

/**
 * The single cell spans all eleven columns, so the number has to follow the cells in supplierRow.
 */
export function showSupplierMessage(message: string): void {
  showBody(html`<tr><td class="muted" colspan="${columns}">${message}</td></tr>`);
}

/**
 * Empties the rows as well as the table, or the next drawing would bring the old prices back.
 */
export function resetSupplierPrices(): void {
  state.supplierSearchRows = [];
  showSupplierMessage('用关键词查询商品后，这里显示供应商价格');
}

function supplierRow(row: PurchaseResultRow): Markup {
  // The order of the cells is the order of the columns on the page.
  const cells = [
    services.supplierLabel(row.supplier ?? row.supplier_key),
    supplierBranches(row),
    supplierRowCodes(row),
    row.supplier_name,
    row.database_name || '本店没有这件商品',
    money(row.retail_price),
    money(row.unit_price),
    supplierStockLabel(row),
    row.min_quantity || '—',
    percent(row.markup),
    displayInquiryUpdateDate(row.captured_at),
  ];
  return html`<tr>${cells.map((cell) => html`<td>${cell}</td>`)}</tr>`;
}

export function renderSupplierSearchRows(): void {
  const rows = sortedInquiryRows(state.supplierSearchRows ?? [], state.supplierSort, supplierField);
  if (rows.length > 0) showBody(html`${rows.map(supplierRow)}`);
  else showSupplierMessage('供应商没有这件商品');
  updateInquirySortHeaders('supplier');
  const section = $('[data-legacy-supplier-search]');
  // The whole section is hidden on Android and whenever there are no rows.
  section?.classList.toggle('hidden', isAndroidInquiryClient() || rows.length === 0);
}
