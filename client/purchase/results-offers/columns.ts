/*
 * Tells for the purchase table which keys are columns, which of them hold text, and what value a
 * row has in one.
 */
import { type PurchaseColumnKey, purchaseColumns } from '../../../contract/purchase';
import { ownField } from '../../ui/columns/row-order';
import type { PurchaseTableRow } from '../services';

const texts: ReadonlySet<string> = new Set<PurchaseColumnKey>([
  'ean',
  'database_name',
  'specification',
  'unit',
  'supplier_name',
  'source',
]);

/**
 * Narrows a plain string to a column key for the type checker.
 */
export const isColumn = (key: string): key is PurchaseColumnKey => purchaseColumns.some((known) => known === key);
export const isText = (key: PurchaseColumnKey): boolean => texts.has(key);

/**
 * Empty strings are passed over too, so a blank display code gives way to the EAN.
 */
export const shownCode = ({ display_code, ean, supplier_key }: PurchaseTableRow): string | null =>
  display_code || ean || supplier_key || null;

/** What a row is worth in a column; null for nothing. */
export function value(row: PurchaseTableRow, key: string): unknown {
  if (key === 'ean') return shownCode(row);
  // Unknown stock is null and so differs from a stock of 0.
  if (key === 'stock') return row.stock_unknown ? null : Number(row.in_stock);
  if (key === 'source') return row.product_url || null;
  return ownField(row, key) ?? null;
}
