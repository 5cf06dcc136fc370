/*
 * Writes a product together with its stock, its supplier links and its place among the labels to
 * print. Creating and changing take the same path: the request's fields become column values
 * through `productValues`, the row is written, and `finishProduct` does what hangs on its `gid`.
 * The `write...` functions do the work, while `createProduct` and `changeProduct` also read the
 * product back. A product's version is its `updated_at`, which a change has to name and which
 * moves forward with each change.
 */
import type { Database } from 'better-sqlite3';
import { barcodeForm } from '../../client/core/values/barcode';
import type { PosProduct } from '../../contract/editor';
import { barcodeTaken } from '../../contract/saving';
import type { Id, Instant } from '../../contract/values';
import { conflict, notFound } from '../requests/errors';
import type { Fields } from '../requests/input';
import { type PresentTexts, type ProductValues, productValues } from './product-input';
import { requireProduct } from './product-records';
import { endsPurchaseInDollars } from './purchase';
import { changeStock, type Operator } from './stock';
import { saveSupplierLinks } from './suppliers/links';
import { waitForLabel } from './waiting-labels';

/** Where and by whom a product is written. Callers hold the transaction, so that a refusal leaves nothing behind. */
export interface ProductWriter {
  db: Database;
  resourceId: Id;
  operator: Operator;
  /**
   * Milliseconds since 1970. It is turned into an ISO text where it becomes a version.
   */
  now: number;
}

/**
 * The form of the barcode is checked here: `writeNewProduct` takes its barcode as given, so
 * whoever calls that directly has to check it first.
 */
export function createProduct(writer: ProductWriter, fields: Fields): PosProduct {
  const barcode = fields.text('barcode', { pattern: barcodeForm, message: '条码必须是1到32位数字。' });
  writeNewProduct(writer, barcode, fields);
  return requireProduct(writer.db, barcode);
}

/** Changes what `fields` names, if the product is still the one that the user saw. */
export function changeProduct(writer: ProductWriter, barcode: string, fields: Fields): PosProduct {
  writeProductChange(writer, barcode, fields);
  return requireProduct(writer.db, barcode);
}

/** As `createProduct`, without reading what has come of it: that takes most of the time when there are hundreds. */
export function writeNewProduct(writer: ProductWriter, barcode: string, fields: Fields): void {
  const { db, now } = writer;
  if (db.prepare('SELECT 1 FROM products WHERE barcode = ?').get(barcode))
    throw conflict(`条码已存在：${barcode}`, barcodeTaken.code);
  // What these two calls return is dropped. They stand here for their refusals, as a new product
  // needs a name and a price, while a change may leave both out.
  fields.text('name', { max: 128, message: '请填写商品名称。' });
  fields.number('retail_price', { min: 0, message: '请填写零售价。' });
  // The barcode and the version come after the spread, so they win over values of the same name.
  const values = { ...productValues(db, fields), barcode, updated_at: new Date(now).toISOString() };
  const gid = insertProduct(db, values);
  finishProduct(writer, gid, fields);
  // There is none on the shelf yet.
  waitForLabel(db, gid);
}

/** The same of `changeProduct`. */
export function writeProductChange(writer: ProductWriter, barcode: string, fields: Fields): void {
  const { db, now } = writer;
  const product = presentProduct(db, barcode);
  // Before anything is written, and before the values are worked out against a product that the
  // user may not have seen.
  requireSeenVersion(product, fields.optionalText('expected_updated_at'));
  const values = productValues(db, fields, product);
  // Set before the update below, so that the purchase goes in the same statement as the change
  // that ended it.
  if (endsPurchaseInDollars(values, product)) values.purchase = null;
  const updatedAt = nextVersion(product.updated_at, now);
  // A price that the request doesn't name is undefined and leaves no trace, nor does one that
  // stays the same. From 1000 to 1200, both `last_price` and the new row of the history get 1000:
  // the history keeps the price that ended, with the moment at which it did.
  if (values.retail_price !== undefined && values.retail_price !== product.retail_price) {
    values.last_price = product.retail_price;
    db.prepare('INSERT INTO price_history (gid, changed_at, retail_price) VALUES (?, ?, ?)').run(
      product.gid,
      updatedAt,
      product.retail_price,
    );
  }
  // The version is written even if no other column changes, so the statement has at least one
  // column to set, and a copy seen before this save is refused from now on.
  updateProduct(db, product.gid, { ...values, updated_at: updatedAt });
  finishProduct(writer, product.gid, fields);
}

type PresentProduct = PresentTexts &
  Pick<PosProduct, 'gid' | 'updated_at' | 'retail_price' | 'cost_price' | 'carton_price'>;

function presentProduct(db: Database, barcode: string): PresentProduct {
  const product = db
    .prepare<[string], PresentProduct>(
      `SELECT gid, updated_at, retail_price, cost_price, carton_price, name, short_name, additional_info, chinese_name,
         similar_code
       FROM products WHERE barcode = ?`,
    )
    .get(barcode);
  if (!product) throw notFound('没有找到该商品');
  return product;
}

/** Two saves within one millisecond are two versions all the same. */
const nextVersion = (previous: Instant, now: number): Instant =>
  new Date(Math.max(now, Date.parse(previous) + 1)).toISOString();

/**
 * Versions are compared as moments, so two spellings of the same instant agree. A missing version
 * is refused like an old one, and so is a text that is no date: it parses to NaN, which equals
 * nothing.
 */
export function requireSeenVersion(
  product: Pick<PosProduct, 'updated_at'>,
  seen: string | undefined,
  message = '该商品已在其他设备更新，请重新打开后再修改。',
): void {
  if (seen === undefined || Date.parse(seen) !== Date.parse(product.updated_at)) throw conflict(message);
}

/**
 * Needs the row to be there already, since everything here is filed under its `gid`.
 */
function finishProduct(writer: ProductWriter, gid: number, fields: Fields): void {
  const { db, resourceId, operator, now } = writer;
  changeStock(db, gid, fields, operator, now);
  saveSupplierLinks(db, resourceId, gid, fields);
  if (fields.flag('print_label')) waitForLabel(db, gid);
}

/** The columns are those of `productValues` and never named by a request. */
function insertProduct(db: Database, values: ProductValues): number {
  const names = Object.keys(values);
  const places = names.map((name) => `@${name}`);
  return Number(
    db.prepare(`INSERT INTO products (${names.join(', ')}) VALUES (${places.join(', ')})`).run(values).lastInsertRowid,
  );
}

/**
 * Sets just the columns in `values`, of which there must be at least one, or the SQL is malformed.
 * It doesn't move the version by itself: a caller who wants that passes `updated_at` too. The
 * `gid` is spread last, so that the parameter decides which row is changed.
 */
export function updateProduct(db: Database, gid: number, values: ProductValues): void {
  const changes = Object.keys(values).map((name) => `${name} = @${name}`);
  db.prepare(`UPDATE products SET ${changes.join(', ')} WHERE gid = @gid`).run({ ...values, gid });
}
