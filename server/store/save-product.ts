import type { Database } from 'better-sqlite3';
import type { PosProduct } from '../../contract/editor';
import { barcodeTakenText } from '../../contract/saving';
import type { Id, Instant } from '../../contract/values';
import { conflict } from '../requests/errors';
import type { Fields } from '../requests/input';
import { type ProductValues, productValues } from './product-input';
import { requireProduct } from './product-records';
import { changeStock, type Operator } from './stock';
import { saveSupplierLinks } from './supplier-links';

/** Where and by whom a product is written. Callers hold the transaction, so that a refusal leaves nothing behind. */
export interface ProductWriter {
  db: Database;
  resourceId: Id;
  operator: Operator;
  now: number;
}

export function createProduct(writer: ProductWriter, fields: Fields): PosProduct {
  const { db, now } = writer;
  const barcode = fields.text('barcode', { pattern: /^\d{1,32}$/, message: '条码必须是1到32位数字。' });
  if (db.prepare('SELECT 1 FROM products WHERE barcode = ?').get(barcode))
    throw conflict(`${barcodeTakenText}：${barcode}`, 'BARCODE_EXISTS');
  fields.text('name', { max: 128, message: '请填写商品名称。' });
  fields.number('retail_price', { min: 0, message: '请填写零售价。' });
  const values = { ...productValues(db, fields), barcode, updated_at: new Date(now).toISOString() };
  const gid = insertProduct(db, values);
  finishProduct(writer, gid, fields);
  return requireProduct(db, barcode);
}

/** Changes what `fields` names, if the product is still the one that the user saw. */
export function changeProduct(writer: ProductWriter, barcode: string, fields: Fields): PosProduct {
  const { db, now } = writer;
  const product = requireProduct(db, barcode);
  requireSeenVersion(product, fields.optionalText('expected_updated_at'));
  const values = productValues(db, fields, product);
  const updatedAt = nextVersion(product.updated_at, now);
  if (values.retail_price !== undefined && values.retail_price !== product.retail_price) {
    values.last_price = product.retail_price;
    db.prepare('INSERT INTO price_history (gid, changed_at, retail_price) VALUES (?, ?, ?)').run(
      product.gid,
      updatedAt,
      product.retail_price,
    );
  }
  updateProduct(db, product.gid, { ...values, updated_at: updatedAt });
  finishProduct(writer, product.gid, fields);
  return requireProduct(db, barcode);
}

/** Two saves within one millisecond are two versions all the same. */
export const nextVersion = (previous: Instant, now: number): Instant =>
  new Date(Math.max(now, Date.parse(previous) + 1)).toISOString();

export function requireSeenVersion(
  product: PosProduct,
  seen: string | undefined,
  message = '该商品已在其他设备更新，请重新打开后再修改。',
): void {
  if (seen === undefined || Date.parse(seen) !== Date.parse(product.updated_at)) throw conflict(message);
}

function finishProduct(writer: ProductWriter, gid: number, fields: Fields): void {
  const { db, resourceId, operator, now } = writer;
  changeStock(db, gid, fields, operator, now);
  saveSupplierLinks(db, resourceId, gid, fields);
}

/** The columns are those of `productValues` and never named by a request. */
function insertProduct(db: Database, values: ProductValues): number {
  const names = Object.keys(values);
  const places = names.map((name) => `@${name}`);
  return Number(
    db.prepare(`INSERT INTO products (${names.join(', ')}) VALUES (${places.join(', ')})`).run(values).lastInsertRowid,
  );
}

export function updateProduct(db: Database, gid: number, values: ProductValues): void {
  const changes = Object.keys(values).map((name) => `${name} = @${name}`);
  db.prepare(`UPDATE products SET ${changes.join(', ')} WHERE gid = @gid`).run({ ...values, gid });
}
