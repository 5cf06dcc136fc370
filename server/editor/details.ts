/*
 * Reads and saves what the editor keeps beside a product's record: note, typed supplier, Chinese
 * name and net content, under a version of their own. A save compares the version that the page
 * has seen with the stored one, writes, and reads afresh for the reply. changeDetails does so for
 * the details alone; saveEditor changes the product between the check and the writing of the
 * details. No transaction is opened in these functions, so all or nothing depends on the caller
 * running a save within one.
 */
import type { Database } from 'better-sqlite3';
import {
  type NetUnit,
  netUnits,
  type PosProduct,
  type PosProductEditorDetails,
  type PosProductNetDetails,
} from '../../contract/editor';
import type { PosProductEditorSaveReply } from '../../contract/saving';
import type { Decimal, Id } from '../../contract/values';
import { conflict, invalidInput } from '../requests/errors';
import type { Fields } from '../requests/input';
import { unfinishedSaves } from '../store/begun-saves';
import type { ProductValues } from '../store/product-input';
import { requireProduct, typedSupplier } from '../store/product-records';
import { changeProduct, type ProductWriter, updateProduct } from '../store/save-product';

/**
 * One row under the names of the reply: version is the column details_version, not the product's
 * own version. Net quantity and unit are written as a pair, both null or both set.
 */
interface DetailsRow {
  version: number;
  note: string;
  custom_supplier: string | null;
  net_quantity: Decimal | null;
  net_unit: NetUnit | null;
}

/** What a product has beside its record. Its version counts by itself: net content may follow a save at once. */
export function readDetails(db: Database, resource: Id, product: PosProduct): PosProductEditorDetails {
  const row = db
    .prepare<[number], DetailsRow>(
      `SELECT details_version AS version, note, ${typedSupplier} AS custom_supplier, net_quantity, net_unit
       FROM products p WHERE gid = ?`,
    )
    .get(product.gid);
  if (!row) throw new Error('A product that was just read is gone.');
  return {
    gid: product.gid,
    resource,
    database_resource_id: resource,
    version: row.version,
    stock: product.stock,
    inventory_supported: true,
    inventory_only: false,
    product_save_supported: true,
    shared_save_version: 1,
    note: row.note,
    legacy_note: '',
    chinese_name: product.chinese_name,
    internal_code: product.internal_code,
    supplier: row.custom_supplier === null ? null : { source: 'CUSTOM', name: row.custom_supplier },
    net_quantity: row.net_quantity,
    net_unit: row.net_unit,
    carton_length_cm: product.carton_length_cm,
    carton_width_cm: product.carton_width_cm,
    carton_height_cm: product.carton_height_cm,
    pallet_carton_count: product.pallet_carton_count,
    package_weight_kg: product.package_weight_kg,
    recovery: unfinishedSaves(db, product.gid),
  };
}

/**
 * Picked from details already read, without another query. The version is that of the details, so
 * it can go along with the next save of net content.
 */
export const netDetails = (details: PosProductEditorDetails): PosProductNetDetails => ({
  gid: details.gid,
  resource: details.resource,
  version: details.version,
  net_quantity: details.net_quantity,
  net_unit: details.net_unit,
  chinese_name: details.chinese_name,
});

/** Writes the details alone; the product keeps its version, on which the next save of the editor relies. */
export function changeDetails(writer: ProductWriter, barcode: string, fields: Fields): PosProductEditorDetails {
  const { db, resourceId } = writer;
  const product = requireProduct(db, barcode);
  // Both checks come before the writing, so a refused request leaves the details as they were.
  requireSeenDetails(readDetails(db, resourceId, product), fields);
  requireNameCounts(product, fields);
  writeDetails(db, product.gid, fields);
  // The product is read again because its Chinese name, which the reply repeats, may just have
  // been written.
  return readDetails(db, resourceId, requireProduct(db, barcode));
}

/** The editor's one save: the product, its stock and its details, all or nothing. */
export function saveEditor(writer: ProductWriter, barcode: string, fields: Fields): PosProductEditorSaveReply {
  // The product is saved first, as the argument, because the name must be compared with the
  // supplier that the product has after its change. A refusal here therefore comes after a write,
  // which the caller's transaction has to undo.
  requireNameCounts(saveProductOfEditor(writer, barcode, fields), fields);
  return saveDetailsOfEditor(writer, barcode, fields);
}

/**
 * The first half of a save. The details are checked before the product changes, so an outdated
 * page changes neither.
 */
export function saveProductOfEditor(writer: ProductWriter, barcode: string, fields: Fields): PosProduct {
  const { db, resourceId } = writer;
  requireSeenDetails(readDetails(db, resourceId, requireProduct(db, barcode)), fields);
  return changeProduct(writer, barcode, fields.record('product'));
}

/**
 * The second half. It does not compare the version again and relies on saveProductOfEditor having
 * done so before.
 */
export function saveDetailsOfEditor(
  { db, resourceId }: ProductWriter,
  barcode: string,
  fields: Fields,
): PosProductEditorSaveReply {
  writeDetails(db, requireProduct(db, barcode).gid, fields);
  const product = requireProduct(db, barcode);
  return { product, editor_details: readDetails(db, resourceId, product) };
}

/**
 * An unfinished save is reported before a changed version, so the user is told to complete it and
 * not merely to open the product again.
 */
function requireSeenDetails(details: PosProductEditorDetails, fields: Fields): void {
  if (fields.whole('gid') !== details.gid || fields.text('resource') !== details.resource)
    throw conflict('提交的商品与数据库中的商品不一致，请重新打开商品。');
  if (details.recovery.length > 0)
    throw conflict('这件商品上次保存只完成了一部分。请重新打开商品，先点“完成上次保存”。');
  // A page that read version 4 is refused once another save has made it 5.
  if (fields.whole('version') !== details.version) throw conflict('商品附加资料已变化，请重新打开商品后再修改。');
}

/** Beside the shop's own suppliers a typed name would be kept and never shown. */
function requireNameCounts({ supplier, supplier_name }: PosProduct, fields: Fields): void {
  // Three cases pass unchecked: no supplier was sent, the product has a value in supplier, or it
  // has no supplier name. Otherwise the typed name must equal the one that the product already
  // shows.
  if (!fields.has('supplier') || supplier || !supplier_name) return;
  const name = fields.record('supplier').text('name', { max: 128 });
  if (name !== supplier_name) throw conflict(`供应商要从名单里选，没有改成“${name}”`);
}

function writeDetails(db: Database, gid: number, fields: Fields): void {
  // A field that was not sent leaves its column alone. Supplier and net content are looked up with
  // "in", because for them a key without a value means that the stored value is to be cleared.
  const values: ProductValues = {};
  if (fields.has('chinese_name')) values.chinese_name = fields.text('chinese_name', { min: 0, max: 2000 });
  if (fields.has('note')) values.note = fields.text('note', { min: 0, max: 2000 });
  if ('supplier' in fields.values)
    values.custom_supplier = fields.has('supplier') ? fields.record('supplier').text('name', { max: 128 }) : null;
  if ('net_quantity' in fields.values || 'net_unit' in fields.values) Object.assign(values, netContent(fields));
  // Without anything to write the version stays, and pages open elsewhere can still save.
  if (Object.keys(values).length === 0) return;
  updateProduct(db, gid, values);
  // The version goes up by one for each write, however many fields it has, and also when the new
  // values equal the old.
  db.prepare('UPDATE products SET details_version = details_version + 1 WHERE gid = ?').run(gid);
}

function netContent(fields: Fields): ProductValues {
  // Up to nine digits on either side of the point: "0.5" fits, while ".5", "1,5" and "-1" do not.
  const quantity = fields.optionalText('net_quantity', { pattern: /^\d{1,9}(\.\d{1,9})?$/ });
  // Neither of the two was given, so both are cleared.
  if (quantity === undefined && !fields.has('net_unit')) return { net_quantity: null, net_unit: null };
  // Half a pair is refused. So is "0.00", which fits the pattern but is 0 as a number.
  if (quantity === undefined || !fields.has('net_unit') || Number(quantity) <= 0)
    throw invalidInput('净含量和单位必须同时填写，且净含量大于0。', 'net_quantity');
  return { net_quantity: quantity, net_unit: fields.oneOf('net_unit', netUnits) };
}
