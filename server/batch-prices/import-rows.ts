/*
 * Turns the rows of a supplier's price list into prepared products: what the preview shows and,
 * where something changes, what a save will write. The list is checked as a whole first, for its
 * categories, barcodes and doubled codes, and a refusal there ends it. Then the codes are resolved
 * to the shop's barcodes, the products are read in one go, and each row is prepared on its own,
 * with a refusal kept as that row's error. A row goes from its given cells through purchase prices
 * to real changes, and stock travels beside them because it is saved in another way.
 */
import { isDeepStrictEqual } from 'node:util';
import type { Database } from 'better-sqlite3';
import { barcodeForm } from '../../client/core/values/barcode';
import { productFieldNames } from '../../client/core/values/product-field-names';
import type { PosProduct } from '../../contract/editor';
import type { Purchase } from '../../contract/purchase';
import { spellingsOf, withoutLeadingZeros } from '../inquiry/barcode-resolution';
import { conflict, invalidInput, Refusal } from '../requests/errors';
import { Fields } from '../requests/input';
import { categorySnapshot } from '../store/metadata';
import { productValues } from '../store/product-input';
import { readProducts } from '../store/product-records';
import { purchaseOf } from '../store/purchase';
import {
  type Changes,
  emptyItem,
  fallsBelowCost,
  type PreparedProduct,
  purchaseInPesos,
  realChanges,
  refusedItem,
} from './prepared-product';
import { purchasePrices } from './purchase-prices';

/**
 * What holds for the whole list, beside its rows.
 */
export interface ImportTerms {
  createMissing: boolean;
  /** New products come with all that a shelf label and a report need. */
  requireNewFields: boolean;
  /** Pesos for a dollar. */
  rate: number;
}

interface ImportedRow {
  barcode: string;
  /** As the list has it; and the first in the list that stands for the same product. */
  code: string;
  /**
   * Differs from code when an earlier row resolved to the same barcode; such a row is refused.
   */
  firstCode: string | undefined;
  /** Null when the shop doesn't have it yet. */
  product: PosProduct | null;
  /**
   * For a product the shop has, already without the fields meant for new ones.
   */
  row: Fields;
}

const texts = ['name', 'short_name', 'category_code', 'unit_code'] as const;
const numbers = ['specification', 'retail_price', 'carton_quantity'] as const;
/**
 * A 0 in one of these skips the row of an existing product.
 */
const listedPrices = ['cost_price', 'carton_price', 'retail_price', 'usd_cost', 'usd_carton'] as const;
/**
 * Names for messages: the shared product names, and those of columns that need their own here.
 */
const labels: Readonly<Record<string, string>> = {
  ...productFieldNames,
  category_code: '商品分类',
  usd_cost: '美元成本价',
  usd_carton: '美元整箱价',
};
const neededAlways = ['name', 'retail_price'];
const neededForShelf = ['name', 'category_code', 'specification', 'unit_code', 'retail_price'];

/** A supplier's list, row by row; what is wrong with one row is told there. */
export function prepareImport(db: Database, fields: Fields, terms: ImportTerms): PreparedProduct[] {
  // Sent when the caller has read the categories before; without it the check is skipped.
  const snapshot = fields.optionalText('expected_category_snapshot');
  if (snapshot !== undefined && snapshot !== categorySnapshot(db))
    throw conflict('商品分类已变化，请重新读取价格表后再预览。');
  const rows = fields.records('import_rows', Number.POSITIVE_INFINITY);
  // Read outside prepareOrRefuse, so a refusal here isn't kept for one row: it ends the list.
  const codes = rows.map((row) => row.text('barcode', { pattern: barcodeForm, message: '条码必须是1到32位数字。' }));
  // Compares codes as written. 444444 and 0444444 pass here and meet later, as two codes with one
  // barcode.
  refuseDoubled(codes);
  const barcodes = codes.map(barcodeFinder(db));
  const products = new Map(readProducts(db, [...new Set(barcodes)]).map((product) => [product.barcode, product]));
  // A Map keeps the last value set for a key, so the pairs are reversed to let the first row win:
  // 444444 then 0444444 both give barcode 444444, whose first code is 444444.
  const firstCodes = new Map(barcodes.map((barcode, index) => [barcode, codes[index]] as const).reverse());
  const ofNewProducts = fields.has('new_product_fields') ? fields.texts('new_product_fields') : [];
  return rows.map((given, index) => {
    const [code = '', barcode = ''] = [codes[index], barcodes[index]];
    const product = products.get(barcode) ?? null;
    // Fields filled in for new products must not overwrite what the shop has.
    const row = product ? given.without(ofNewProducts) : given;
    const prepared = prepareOrRefuse(db, { barcode, product, row, code, firstCode: firstCodes.get(barcode) }, terms);
    // The code of the list is added just where it differs, so that the reader can find the row
    // again.
    return code === barcode ? prepared : { ...prepared, item: { ...prepared.item, listed_barcode: code } };
  });
}

/** A product is kept under one barcode, whatever zeros a list has in front; a new one has none, as in the editor. */
function barcodeFinder(db: Database): (code: string) => string {
  // Prepared once for the list and run over the spellings of a code until one is kept, so the
  // order of spellingsOf decides between several.
  const isKept = db.prepare<[string]>('SELECT 1 FROM products WHERE barcode = ?');
  return (code) =>
    spellingsOf(code).find((spelling) => isKept.get(spelling) !== undefined) ?? withoutLeadingZeros(code);
}

function prepareOrRefuse(db: Database, imported: ImportedRow, terms: ImportTerms): PreparedProduct {
  const { barcode, product, row, code, firstCode } = imported;
  const item = { ...emptyItem(barcode, product), name: product?.name ?? textOf(row, 'name') };
  // A warning and no error: the other rows can still be saved.
  if (!product && !terms.createMissing) return { item: { ...item, warnings: ['店里没有这个条码，不会导入。'] } };
  if (firstCode !== code) return refusedItem(item, [`和表格里的 ${firstCode} 是同一件商品，请只留一行。`]);
  try {
    return prepareRow(db, imported, terms);
  } catch (error) {
    // Only refusals belong to the row; another error is a fault of the program and goes on to the
    // caller.
    if (error instanceof Refusal) return refusedItem({ ...item, is_new: !product }, [plainText(error)]);
    throw error;
  }
}

function refuseDoubled(barcodes: readonly string[]): void {
  const seen = new Set<string>();
  // The size is read before the add, so equal sizes mean the code was there already: for 1, 2, 1
  // the pairs are 0 and 1, 1 and 2, 2 and 2, and the last 1 is doubled.
  const doubled = new Set(barcodes.filter((barcode) => seen.size === seen.add(barcode).size));
  if (doubled.size === 0) return;
  const named = [...doubled].slice(0, 5).join('、');
  throw invalidInput(
    `价格表里有重复的条码：${named}${doubled.size > 5 ? ` 等 ${doubled.size} 个` : ''}。`,
    'import_rows',
  );
}

const textOf = (row: Fields, name: string): string => row.optionalText(name, { max: 500 }) ?? '';

/** Refusals name the member of the request; the reader knows its column. */
function plainText({ message, reply }: Refusal): string {
  const field = reply.field ?? '';
  // “retail_price” becomes “零售价”; a field without a label keeps its own name.
  return message.replace(`“${field}”`, `“${labels[field] ?? field}”`);
}

function prepareRow(db: Database, { barcode, product, row }: ImportedRow, terms: ImportTerms): PreparedProduct {
  // A new product must have its needed cells; the test for 0 concerns existing products alone. It
  // returns before stock is read, so a count in the same row isn't taken either.
  if (!product) refuseMissing(row, terms.requireNewFields ? neededForShelf : neededAlways);
  // Suppliers write 0 for what is out of stock: the shop would lose what it has paid for the product.
  else if (listedPrices.some((name) => row.optionalNumber(name) === 0))
    return { item: { ...emptyItem(barcode, product), warnings: ['表格里的价格是 0，不会导入。'] } };
  // The list goes before the product, and 0 stands for an unknown size.
  const quantity = row.optionalNumber('carton_quantity') ?? product?.carton_quantity ?? 0;
  const { prices, purchase: dollars, warnings } = purchasePrices(row, quantity, terms.rate);
  // Prices come last and so win over a retail price given in the row.
  const wanted = { ...givenMembers(row), ...prices };
  const changes = product ? realChanges(product, wanted) : wanted;
  const purchase = newPurchase(db, product, changes, dollars);
  const values = { ...changes, ...(purchase ? { purchase } : {}) };
  // Refuses what a save would refuse.
  productValues(db, new Fields(values), product ?? undefined);

  const stock = stockChange(row, product?.stock ?? 0);
  // What the preview shows includes the resulting stock; the save gets a count or a difference
  // instead.
  const shown = { ...changes, ...emptiedSubcategory(product, changes), ...stock.shown };
  const item = { ...shownItem(product, barcode, shown), warnings };
  // No save for a row that changes nothing. A new purchase alone is enough for one, even when the
  // peso prices stay equal.
  if (product && !purchase && Object.keys(shown).length === 0) return { item };
  const name = product?.name ?? textOf(row, 'name');
  return {
    item: { ...item, name, is_new: !product, ...(purchase ? { purchase } : {}) },
    save: {
      barcode,
      name,
      seen: product?.updated_at ?? null,
      values: { ...values, ...stock.values },
      stock: stock.target,
    },
  };
}

/**
 * Gives a purchase just when the kept one must change: the same dollars again give undefined, and
 * a peso price on a product bought in dollars ends them.
 */
function newPurchase(
  db: Database,
  product: PosProduct | null,
  changes: Changes,
  dollars: Purchase | undefined,
): Purchase | undefined {
  if (!product) return dollars;
  if (!dollars) return purchaseInPesos(db, product, changes);
  return isDeepStrictEqual(purchaseOf(db, product.gid), dollars) ? undefined : dollars;
}

function refuseMissing(row: Fields, needed: readonly string[]): void {
  // An empty cell counts as missing, and the message follows the order of the needed list.
  const missing = needed.filter((name) => !row.has(name) || row.values[name] === '').map((name) => labels[name]);
  if (missing.length > 0) throw invalidInput(`新商品还缺少：${missing.join('、')}。`);
}

/** What was chosen below another category has no place here. */
const emptiedSubcategory = (product: PosProduct | null, changes: Changes): Changes =>
  'category_code' in changes && product?.subcategory_code ? { subcategory_code: '' } : {};

function shownItem(product: PosProduct | null, barcode: string, changes: Changes): PreparedProduct['item'] {
  const item = emptyItem(barcode, product);
  // Without a new price the product's own is shown, or 0 for a new product.
  const retail = typeof changes.retail_price === 'number' ? changes.retail_price : item.rounded_retail;
  const retail_below_cost = fallsBelowCost(product, changes);
  return { ...item, changes, rounded_retail: retail, retail_below_cost };
}

/** Empty cells leave a product as it is. */
function givenMembers(row: Fields): Changes {
  const members: Record<string, unknown> = {};
  // An empty text is skipped, so a list can't clear a name or a unit.
  for (const name of texts) if (textOf(row, name)) members[name] = textOf(row, name);
  for (const name of numbers) {
    const value = row.optionalNumber(name, { min: 0 });
    if (value !== undefined) members[name] = value;
  }
  return members;
}

const most = { min: -999_999_999, max: 999_999_999 };

interface StockChange {
  shown: Changes;
  /** A number more or less, as a save names it. */
  values?: Changes;
  /** The number counted. */
  target?: number;
}

function stockChange(row: Fields, present: number): StockChange {
  const target = row.optionalNumber('stock', most);
  // A count goes before a difference, which then isn't read. A count equal to the present stock
  // changes nothing.
  if (target !== undefined) return target === present ? { shown: {} } : { shown: { stock: target }, target };
  const delta = row.optionalNumber('inventory_delta', most);
  if (!delta) return { shown: {} };
  // Rounded to four decimals to drop binary remainders: 0.1 and 0.2 show 0.3. The save gets the
  // difference itself, which isn't bound to the stock at the preview.
  return { shown: { stock: Math.round((present + delta) * 10_000) / 10_000 }, values: { inventory_delta: delta } };
}
