/*
 * Prepares a batch in which the chosen products share one price rule and the same other changes.
 * The request is read and checked once, into a `SharedChanges`. Then each product found gets its
 * own prices from `applyPriceRule`, is compared with what it has now, and comes out as an item to
 * show and, if something changes, a save. A price error marks its own product and does not keep
 * the others from being prepared. `shownRule` also serves imports, whose mode `readRule` refuses.
 */
import type { Database } from 'better-sqlite3';
import { type BatchPriceRule, retailRoundings } from '../../contract/catalog';
import type { PosProduct } from '../../contract/editor';
import type { Id } from '../../contract/values';
import { Fields } from '../requests/input';
import { productValues } from '../store/product-input';
import { readProducts } from '../store/product-records';
import { requireSupplier } from '../store/suppliers/links';
import {
  type Changes,
  emptyItem,
  fallsBelowCost,
  type PreparedProduct,
  purchaseInPesos,
  realChanges,
  refusedItem,
  withBothCategories,
} from './prepared-product';
import { applyPriceRule, type PriceRule } from './price-rule';

interface ChosenSupplier {
  /** As a save names him. */
  selection: { resource: unknown; source: unknown; id: number; code: string };
  label: string;
}

/**
 * These two lists are what a rule batch may change besides prices and supplier; other names under
 * `changes` are not read.
 */
const texts = ['similar_code', 'unit_code', 'category_code', 'subcategory_code', 'product_form'] as const;
const numbers = [
  'specification',
  'carton_quantity',
  'total_fee_percent',
  'profit_percent',
  'pallet_carton_count',
  'package_weight_kg',
  'carton_length_cm',
  'carton_width_cm',
  'carton_height_cm',
] as const;

/** What all chosen products are to have in common. */
interface SharedChanges {
  rule: PriceRule;
  members: Changes;
  supplier?: ChosenSupplier;
}

/** One rule for the prices and the same other changes for all chosen products. */
export function prepareRuleChanges(db: Database, resourceId: Id, fields: Fields): PreparedProduct[] {
  const shared = readChanges(db, resourceId, fields);
  // A barcode that was sent twice is prepared once, at its first place.
  const barcodes = [...new Set(fields.texts('barcodes'))];
  const products = new Map(readProducts(db, barcodes).map((product) => [product.barcode, product]));
  const prepared = barcodes.map((barcode) => {
    const product = products.get(barcode);
    if (!product) return refusedItem(emptyItem(barcode, null), ['这件商品已经不在商品库里了，请取消选择。']);
    return prepareProduct(db, product, shared);
  });
  // What has to be put right is seen first, not looked for among fifty.
  const isRefused = ({ item }: PreparedProduct): boolean => item.errors.length > 0;
  return [...prepared.filter(isRefused), ...prepared.filter((product) => !isRefused(product))];
}

/** Refuses what no product may be given. */
function readChanges(db: Database, resourceId: Id, fields: Fields): SharedChanges {
  const given = fields.has('changes') ? fields.record('changes') : new Fields({});
  const members: Record<string, unknown> = {};
  // An empty text takes away what was there.
  for (const name of texts) if (given.has(name)) members[name] = given.text(name, { min: 0 });
  for (const name of numbers) if (given.has(name)) members[name] = given.number(name);
  const { expected_category_snapshot } = fields.values;
  // Called for its checks alone: the result is dropped, and a refused value stops the whole batch
  // before any product is prepared.
  productValues(db, new Fields({ ...members, expected_category_snapshot }));
  const rule = readRule(fields.record('rule'));
  if (!given.has('supplier_selection')) return { rule, members: withParentCategory(db, members) };
  const selection = given.record('supplier_selection');
  const { id, code, name } = requireSupplier(db, resourceId, selection);
  const { resource, source } = selection.values;
  // The id and the code come from the stored supplier, the resource and the source from the
  // request.
  const supplier = { selection: { resource, source, id, code }, label: name };
  return { rule, members: withParentCategory(db, members), supplier };
}

function prepareProduct(
  db: Database,
  product: PosProduct,
  { rule, members, supplier }: SharedChanges,
): PreparedProduct {
  // A new carton quantity goes before the present one, so that prices converted by the carton fit
  // what the product will have after the save.
  const quantity = Number(members.carton_quantity ?? product.carton_quantity ?? 0);
  const { prices, errors, warnings } = applyPriceRule(rule, product, quantity);
  // `unrounded_retail` is there to be shown and must not end up among the values to save.
  const { unrounded_retail, ...newPrices } = prices;
  const rounded_retail = prices.retail_price ?? product.retail_price;
  const item = {
    ...emptyItem(product.barcode, product),
    ...(supplier ? { supplierLabel: supplier.label } : {}),
    rounded_retail,
    ...(unrounded_retail === rounded_retail ? {} : { unrounded_retail }),
    warnings,
  };
  if (errors.length > 0) return refusedItem(item, errors);

  const wanted = { ...members, ...newPrices };
  const isOther = supplier && !isSupplierOf(db, product, supplier);
  const changes = {
    ...realChanges(product, wanted),
    ...(isOther ? { supplier_selection: supplier.selection } : {}),
  };
  // A product that already has everything asked for is shown without a `save`, so it counts as
  // neither modified nor created.
  if (Object.keys(changes).length === 0) return { item };
  const { barcode, name, updated_at } = product;
  const purchase = purchaseInPesos(db, product, changes);
  const values = { ...withBothCategories(changes, wanted), ...(purchase ? { purchase } : {}) };
  // `seen` keeps the version that this preview was made from; the save refuses the batch if the
  // product has another one by then.
  return {
    item: { ...item, changes, retail_below_cost: fallsBelowCost(product, changes), has_note: purchase !== undefined },
    save: { barcode, name, seen: updated_at, values },
  };
}

/**
 * Decided by the linked supplier's id and not by the name shown, so two suppliers of the same name
 * stay distinct.
 */
const isSupplierOf = (db: Database, { gid }: PosProduct, { selection: { id } }: ChosenSupplier): boolean =>
  db.prepare('SELECT 1 FROM product_suppliers WHERE gid = ? AND supplier_id = ?').get(gid, id) !== undefined;

/** A subcategory alone brings its category with it. */
function withParentCategory(db: Database, changes: Changes): Changes {
  // An empty subcategory needs no parent, and a category that was given stands.
  if (!changes.subcategory_code || changes.category_code) return changes;
  const category_code = db
    .prepare<unknown[], string>(
      'SELECT c.code FROM categories s JOIN categories c ON c.id = s.parent_id WHERE s.code = ?',
    )
    .pluck()
    .get(changes.subcategory_code);
  return { ...changes, category_code };
}

function readRule(rule: Fields): PriceRule {
  // `shownRule` gives the values as text, to be shown; here they are read again as numbers, and a
  // null stays null so that the price is left alone. The mode `import` passes the first reading
  // and is refused by the second.
  const { basis, linked_value, retail_value, retail_rounding } = shownRule(rule);
  return {
    mode: rule.oneOf('mode', ['fixed', 'percent', 'amount']),
    basis,
    linked: linked_value === null ? null : rule.number('linked_value'),
    retail: retail_value === null ? null : rule.number('retail_value'),
    rounding: retail_rounding,
  };
}

/** The rule as it is applied. */
export function shownRule(rule: Fields): BatchPriceRule {
  return {
    mode: rule.oneOf('mode', ['fixed', 'percent', 'amount', 'import']),
    basis: rule.has('basis') ? rule.oneOf('basis', ['cost', 'carton']) : null,
    linked_value: rule.optionalText('linked_value') ?? null,
    retail_value: rule.optionalText('retail_value') ?? null,
    retail_rounding: rule.has('retail_rounding') ? rule.oneOf('retail_rounding', retailRoundings) : 'none',
  };
}
