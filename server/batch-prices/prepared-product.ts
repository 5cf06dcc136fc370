import type { Database } from 'better-sqlite3';
import { exactly, over, plus, rounded, times } from '../../client/core/prices/decimals';
import type { BatchPreviewItem } from '../../contract/catalog';
import type { PosProduct } from '../../contract/editor';
import type { Purchase } from '../../contract/purchase';
import { purchaseOf } from '../store/purchase';

/** Members of a product and their new values, as a save names them. */
export type Changes = Readonly<Record<string, unknown>>;

/** What a batch will save of one product. */
export interface ProductSave {
  barcode: string;
  name: string;
  /** The version that was shown; null for a product to be added. */
  seen: string | null;
  values: Changes;
  /** What the stock shall be, whatever is sold until then. */
  stock?: number;
}

/** One product of a batch: what is shown of it, and what is saved when that differs from what there is. */
export interface PreparedProduct {
  item: BatchPreviewItem;
  save?: ProductSave;
}

/** What people see of a product beside its barcode, before anything is known to change. */
export const emptyItem = (barcode: string, product: PosProduct | null): BatchPreviewItem => ({
  barcode,
  name: product?.name ?? '',
  ...(product ? { updated_at: product.updated_at } : {}),
  is_new: false,
  original: product,
  changes: {},
  errors: [],
  warnings: [],
  blocking_errors: [],
  rounded_retail: product?.retail_price ?? 0,
  retail_below_cost: false,
});

export const refusedItem = (item: BatchPreviewItem, errors: string[]): PreparedProduct => ({
  item: { ...item, errors, blocking_errors: errors },
});

/** Codes are compared without case, and a missing text or number is an empty one. */
const comparable = (name: string, value: unknown): unknown =>
  name === 'similar_code' && typeof value === 'string' ? value.toUpperCase() : (value ?? '');

export function realChanges(product: PosProduct, wanted: Changes): Changes {
  const present: Changes = { ...product };
  const differs = ([name, value]: [string, unknown]): boolean =>
    comparable(name, value) !== comparable(name, present[name]);
  return Object.fromEntries(Object.entries(wanted).filter(differs));
}

const codes = ['category_code', 'subcategory_code'] as const;

/** A subcategory's code says nothing without that of its category, also when only one of them changes. */
export function withBothCategories(changes: Changes, wanted: Changes): Changes {
  if (!codes.some((name) => name in changes)) return changes;
  const named = codes.filter((name) => name in wanted);
  return { ...changes, ...Object.fromEntries(named.map((name) => [name, wanted[name]])) };
}

/** A new price, or a new cost below an old price: what the product brings in against its cost with taxes and charges. */
export function fallsBelowCost(product: PosProduct | null, changes: Changes): boolean {
  if (!['retail_price', 'cost_price', 'total_fee_percent'].some((name) => name in changes)) return false;
  const after: Changes = { ...product, ...changes };
  const numberOf = (name: string): number => Number(after[name] ?? 0);
  const fees = over(plus(exactly(100), exactly(numberOf('total_fee_percent'))), exactly(100));
  const cost = rounded(times(exactly(numberOf('cost_price')), fees), 2);
  return cost > 0 && numberOf('retail_price') < cost;
}

/** A cost in pesos ends the purchase in dollars, from which it would be reckoned anew. */
export function purchaseInPesos(db: Database, product: PosProduct, changes: Changes): Purchase | undefined {
  const isPriced = 'cost_price' in changes || 'carton_price' in changes;
  return isPriced && purchaseOf(db, product.gid)?.currency === 'USD' ? { currency: 'ARS' } : undefined;
}
