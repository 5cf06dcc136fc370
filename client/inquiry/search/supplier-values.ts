/*
 * Turns a supplier row into the texts of its worked-out cells. Drawing and sorting share these
 * functions, so a column is ordered by what it shows.
 */
import type { PurchaseResultRow } from '../../../contract/purchase';
import { ownField, type RowReader } from '../../ui/columns/row-order';

/** What the cells of the developers' table of supplier prices say. */

export const supplierRowCodes = (row: PurchaseResultRow): string =>
  [row.display_code, row.ean].filter(Boolean).join(' · ') || row.match_barcode || row.database_barcode || '';

/**
 * A row in stock says so even if stock_unknown is set too.
 */
export function supplierStockLabel(row: PurchaseResultRow): string {
  if (row.in_stock) return '有货';
  return row.stock_unknown ? '库存未知' : '缺货';
}

export const supplierBranches = (row: PurchaseResultRow): string =>
  (row.branches ?? []).map(({ name, account }) => `${name} ${account}`.trim()).join(' ');

/**
 * Keys missing here are read from the row itself; an empty text counts as a value.
 */
const worked: Readonly<Record<string, (row: PurchaseResultRow) => string>> = {
  identifier: supplierRowCodes,
  stock_label: supplierStockLabel,
  branch: supplierBranches,
};

/** Some columns aren't fields of the row. */
export const supplierField: RowReader<PurchaseResultRow> = (row, key) => worked[key]?.(row) ?? ownField(row, key);
