/*
 * Writes a kept preview to the store as one batch. Rights and confirmations are checked first,
 * then that no product has changed since the preview, and after that the products are written and
 * announced one by one. Prices are not reckoned again: the list kept with the preview is what gets
 * written. A counted stock is the exception, as it is turned into a difference from the present
 * stock.
 */
import type { Database } from 'better-sqlite3';
import { conflict, invalidInput, nameProducts } from '../requests/errors';
import { type Fields, fieldsOf } from '../requests/input';
import type { Asked } from '../requests/kept-results';
import type { ProductWrite } from '../rights/product-writes';
import { missingRight } from '../rights/store-access';
import { writeNewProduct, writeProductChange } from '../store/save-product';
import type { ProductSave } from './prepared-product';
import type { PreparedBatch } from './questions';

/** What was shown to somebody, as it will be saved. */
export interface KeptPreview extends Omit<PreparedBatch, 'preview'>, Asked {}

export interface SavedBatch {
  barcodes: string[];
  labelCount: number;
}

/** Saves what was shown, whole or not at all: the caller holds the transaction. */
export function saveBatch(write: ProductWrite, preview: KeptPreview): SavedBatch {
  requireAgreement(write, preview);
  const saves: ProductSave[] = JSON.parse(Buffer.from(preview.saves).toString());
  // The list is empty if the preview had errors or found nothing to change.
  if (saves.length === 0) throw invalidInput('预览中还有需要处理的商品，暂时不能保存。');
  refuseOutdated(write.db, saves);
  const prints = write.fields.flag('print_label');
  for (const save of saves) {
    saveProduct(write, save, prints);
    write.access.publishChange('product', save.barcode);
  }
  const barcodes = saves.map(({ barcode }) => barcode);
  return { barcodes, labelCount: prints ? barcodes.length : 0 };
}

function requireAgreement({ access, fields }: ProductWrite, preview: KeptPreview): void {
  const agreed = fields.has('import_permissions') ? fields.texts('import_permissions') : [];
  for (const permission of preview.permissions) {
    // The rights are those of whoever saves, at the time of saving; the request must also repeat
    // each permission that the preview named.
    if (!access.may(permission)) throw missingRight();
    if (!agreed.includes(permission)) throw invalidInput('请重新预览后再导入。', 'import_permissions');
  }
  if (preview.needsBelowCost && !fields.flag('confirm_below_cost'))
    throw invalidInput('有商品的零售价低于成本价，请确认后再保存。', 'confirm_below_cost');
  if (preview.needsNegativeStock && !fields.flag('confirm_negative_stock'))
    throw invalidInput('有商品的库存会变成负数，请确认后再保存。', 'confirm_negative_stock');
}

/** Names them all, so that nobody previews again for each. */
function refuseOutdated(db: Database, saves: readonly ProductSave[]): void {
  const version = db.prepare<[string], string>('SELECT updated_at FROM products WHERE barcode = ?').pluck();
  // A missing product reads as null. A new one therefore passes while its barcode is still free
  // and is outdated once somebody has added it; a product deleted since the preview is outdated as
  // well.
  const outdated = saves.filter(({ barcode, seen }) => (version.get(barcode) ?? null) !== seen);
  if (outdated.length === 0) return;
  const named = nameProducts(outdated.map(({ name, barcode }) => name || barcode));
  throw conflict(`${named}在预览后被别人改过，这一批没有保存任何商品。请重新预览。`);
}

function saveProduct(write: ProductWrite, save: ProductSave, prints: boolean): void {
  const { barcode, seen } = save;
  const values = { ...save.values, ...stockOf(write, save), ...(prints ? { print_label: true } : {}) };
  if (seen === null) {
    writeNewProduct(write, barcode, fieldsOf(values));
    return;
  }
  writeProductChange(write, barcode, fieldsOf({ ...values, expected_updated_at: seen }));
}

/** The shop goes on selling between preview and save: what was counted is what there shall be. */
function stockOf({ db, fields }: ProductWrite, { barcode, stock, values }: ProductSave): Fields['values'] {
  // A relative change already among the values stays as it is and just gains the reason and the
  // confirmation.
  if (stock === undefined && !('inventory_delta' in values)) return {};
  const present =
    db.prepare<[string], number>('SELECT stock FROM products WHERE barcode = ?').pluck().get(barcode) ?? 0;
  // If 20 were counted and 12 are there now, the change is 8, whatever the stock was at the
  // preview. Rounding to four decimals removes what binary fractions leave behind: 0.3 - 0.1 gives
  // 0.19999999999999998, not 0.2.
  return {
    ...(stock === undefined ? {} : { inventory_delta: Math.round((stock - present) * 10_000) / 10_000 }),
    inventory_reason: '价格表导入',
    confirm_negative_stock: fields.flag('confirm_negative_stock'),
  };
}
