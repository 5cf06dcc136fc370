import { ownField } from '../../ui/columns/row-order';
import type { PurchaseColumnKey, PurchaseTableRow } from '../services';

/** The table's columns in the order of its markup. */
export const keys: readonly PurchaseColumnKey[] = [
  'ean',
  'database_name',
  'specification',
  'unit',
  'supplier_name',
  'retail_price',
  'reference_cost',
  'unit_price',
  'cost_change_percent',
  'profit',
  'markup',
  'stock',
  'min_quantity',
  'store_stock',
  'sales_30_days',
  'sales_60_days',
  'sales_180_days',
  'source',
  'cost_price',
  'total_fee_percent',
  'store_profit_percent',
  'after_tax_price',
];

const texts: ReadonlySet<string> = new Set<PurchaseColumnKey>([
  'ean',
  'database_name',
  'specification',
  'unit',
  'supplier_name',
  'source',
]);

export const isColumn = (key: string): key is PurchaseColumnKey => keys.some((known) => known === key);
export const isText = (key: PurchaseColumnKey): boolean => texts.has(key);

export const shownCode = ({ display_code, ean, supplier_key }: PurchaseTableRow): string | null =>
  display_code || ean || supplier_key || null;

/** What a row is worth in a column; null for nothing. */
export function value(row: PurchaseTableRow, key: string): unknown {
  if (key === 'ean') return shownCode(row);
  if (key === 'stock') return row.stock_unknown ? null : Number(row.in_stock);
  if (key === 'source') return row.product_url || null;
  return ownField(row, key) ?? null;
}
