/*
 * Turns the members of a save request into new values for columns of a product, without writing
 * anything. A column missing from the result is to stay as it is, while null empties it. Texts and
 * numbers are checked against fixed limits, units and categories against the database. A category
 * list that has changed since the choice ends in a conflict, other wrong choices in an input error
 * for the member concerned.
 */
import type { Database } from 'better-sqlite3';
import { type PosProduct, productForms } from '../../contract/editor';
import { conflict, invalidInput } from '../requests/errors';
import type { Fields } from '../requests/input';
import { categorySnapshot } from './metadata';

/** Columns of `products` and their new values. */
export type ProductValues = Record<string, string | number | null>;

const largest = 999_999_999;

/**
 * The literal names also make up PresentTexts, so a column added here is asked for there too.
 */
const textLimits = [
  ['name', 128],
  ['short_name', 128],
  ['additional_info', 255],
  ['chinese_name', 2000],
  ['similar_code', 128],
] as const;

export type PresentTexts = Pick<PosProduct, (typeof textLimits)[number][0]>;

/**
 * An empty value for one of these is not turned into null, unlike those below.
 */
const required = {
  specification: { min: 0, max: largest },
  retail_price: { min: 0, max: largest },
};

/** What these were is taken away by an empty value. */
const optional = {
  cost_price: { min: 0, max: largest },
  carton_price: { min: 0, max: largest },
  promotion_price: { min: 0, max: largest },
  total_fee_percent: { min: -100, max: 1000 },
  profit_percent: { min: 0, max: 1000 },
  safe_stock: { min: 0, max: largest },
  carton_quantity: { min: 0, max: largest },
  promotion_start_quantity: { min: 0, max: largest },
  pallet_carton_count: { min: 0, max: largest },
  package_weight_kg: { min: 0, max: 999_999 },
  carton_length_cm: { min: 0, max: 999_999 },
  carton_width_cm: { min: 0, max: 999_999 },
  carton_height_cm: { min: 0, max: 999_999 },
};

const isEmptied = (value: unknown): boolean => value === null || value === '';

/**
 * What a save says of the product itself; members that it doesn't name stay as they are. A text of another program may
 * stay as long as it is, or the product's price could never be changed.
 */
export function productValues(db: Database, fields: Fields, present?: PresentTexts): ProductValues {
  const values: ProductValues = {};
  for (const [name, longest] of textLimits) {
    // A stored name of 150 characters may be saved with up to 150, a new one with 128 at most.
    const max = Math.max(longest, present?.[name]?.length ?? 0);
    if (fields.has(name)) values[name] = fields.text(name, { min: name === 'name' ? 1 : 0, max });
  }
  for (const [name, limits] of Object.entries({ ...required, ...optional })) {
    // No number can mean missing or emptied. Only an emptied optional member becomes null; a
    // missing one is undefined, which isEmptied doesn't count.
    const number = fields.optionalNumber(name, limits);
    if (number !== undefined) values[name] = number;
    else if (name in optional && isEmptied(fields.values[name])) values[name] = null;
  }
  if (fields.has('product_form')) values.product_form = fields.oneOf('product_form', productForms);
  // better-sqlite3 can't bind a boolean, so the flag is stored as 0 or 1.
  if (fields.has('is_disabled')) values.is_disabled = Number(fields.flag('is_disabled'));
  if (fields.has('purchase')) values.purchase = purchaseText(fields);
  if (fields.has('unit_code')) values.unit_code = knownUnit(db, fields.text('unit_code', { min: 0, max: 64 }));
  return { ...values, ...categoryValues(db, fields) };
}

function knownUnit(db: Database, code: string): string {
  if (!db.prepare('SELECT 1 FROM units WHERE code = ?').get(code))
    throw invalidInput('请选择商品数据库中已有的单位。', 'unit_code');
  return code;
}

/** The choice was made from a list that may have changed since. */
function categoryValues(db: Database, fields: Fields): ProductValues {
  const snapshot = fields.optionalText('expected_category_snapshot');
  if (snapshot !== undefined && snapshot !== categorySnapshot(db)) throw conflict('商品分类已变化，请重新选择分类。');
  // With neither level named, the product keeps both of its categories.
  if (!fields.has('category_code') && !fields.has('subcategory_code')) return {};
  const values: ProductValues = {};
  const code = fields.has('category_code') ? fields.text('category_code', { min: 0 }) : undefined;
  if (code !== undefined) {
    values.category_id = categoryId(db, null, code, fields.optionalWhole('expected_category_id'));
    // What was chosen below another category has no place here.
    values.subcategory_id = null;
  }
  // A missing subcategory counts as an empty one, so choosing just a category clears what was
  // below the old one.
  const subcode = fields.has('subcategory_code') ? fields.text('subcategory_code', { min: 0 }) : '';
  if (subcode === '') return { ...values, subcategory_id: null };
  // The subcategory's code has to find its parent when no category is sent or an empty one.
  const parent = values.category_id ?? parentOf(db, subcode);
  values.subcategory_id = categoryId(db, parent, subcode, fields.optionalWhole('expected_subcategory_id'));
  return { ...values, category_id: parent };
}

/**
 * An empty code gives null, which takes the category away. The expected id catches a code that now
 * belongs to another category.
 */
function categoryId(db: Database, parent: string | number | null, code: string, expected?: number): number | null {
  if (code === '') return null;
  // IS also matches null, which is the parent of first-level categories; with = they would never
  // be found.
  const id = db
    .prepare<unknown[], number>('SELECT id FROM categories WHERE parent_id IS ? AND code = ?')
    .pluck()
    .get(parent, code);
  if (id === undefined)
    throw invalidInput('所选分类不存在，请重新选择分类。', parent ? 'subcategory_code' : 'category_code');
  if (expected !== undefined && expected !== id) throw conflict('商品分类已变化，请重新选择分类。');
  return id;
}

function parentOf(db: Database, subcode: string): number | null {
  const parents = db
    .prepare<[string], number>('SELECT parent_id FROM categories WHERE parent_id IS NOT NULL AND code = ?')
    .pluck()
    .all(subcode);
  // The same code may stand below several categories, and then only the first level can tell which
  // is meant.
  if (parents.length > 1) throw invalidInput('请同时选择一级分类。', 'category_code');
  return parents[0] ?? null;
}

/**
 * 12 and 12.50 match; .5 and 1,5 don't. Amounts stay text, so nothing is rounded on the way.
 */
const decimal = /^\d{1,12}(\.\d{1,12})?$/;

/** In pesos, or in dollars with the rate of the day. */
function purchaseText(fields: Fields): string | null {
  const purchase = fields.record('purchase');
  // Pesos are stored as null, so the column holds a record only for purchases in dollars.
  if (purchase.oneOf('currency', ['USD', 'ARS']) === 'ARS') return null;
  return JSON.stringify({
    currency: 'USD',
    cost_usd: purchase.text('cost_usd', { pattern: decimal }),
    carton_usd: purchase.optionalText('carton_usd', { pattern: decimal }) ?? null,
    rate: purchase.text('rate', { pattern: decimal }),
    use_shared: false,
    rate_version: '',
    cost_source: purchase.oneOf('cost_source', ['unit', 'carton']),
  });
}
