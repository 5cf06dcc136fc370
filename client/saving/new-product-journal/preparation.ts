/*
 * Turns a kept draft into the exact product that is sent for creation. The optional prepare hook
 * works on copies, so the draft stays as it was. Its answer must still be the same new product
 * and, where the details ask for a supplier, name one clearly; then the category binding is added
 * and the first stock checked.
 */
import type { SupplierSelection } from '../../../contract/suppliers';
import { isRecord } from '../../core/json-record';
import type { CategoryBinding } from '../field-values';
import { isOfSupplierTable } from '../new-product-fields/details';
import { checkFirstStock, withBinding } from '../new-product-fields/product-rules';
import type { NewProductFields, OfflineCreateHooks, OfflineNewProductDraft } from '../new-products/services';

const messages = {
  noSupplierCheck: '供应商核对组件尚未载入，草稿仍保留',
  otherProduct: '新商品预备资料身份无效，草稿仍保留',
  noSupplier: '供应商还没有核对清楚，请打开商品重新选择；草稿仍保留',
};

/** What is sent to create the product. Nothing has reached the database yet, so that every failure leaves it as it was. */
export async function preparedProduct(
  { barcode, product, details = null }: OfflineNewProductDraft,
  binding: CategoryBinding,
  { prepare }: OfflineCreateHooks,
): Promise<NewProductFields> {
  const hasSupplier = Boolean(details?.supplierIntent);
  if (hasSupplier && !prepare) throw new Error(messages.noSupplierCheck);
  const copy = structuredClone(product);
  // The hook may change its copy in place and return nothing; the copy then counts as its answer.
  const prepared = (await prepare?.(copy, structuredClone(details))) ?? copy;
  if (!isRecord(prepared) || String(prepared.barcode) !== barcode || 'gid' in prepared) {
    throw new Error(messages.otherProduct);
  }
  if (hasSupplier && !isSupplier(supplierOf(prepared))) throw new Error(messages.noSupplier);
  const sent = withBinding(prepared, binding);
  checkFirstStock(sent);
  return sent;
}

/**
 * An explicit selection wins. Otherwise a single upsert with no removal will do; two upserts, or
 * one beside a removal, leave it undefined.
 */
function supplierOf({ supplier_selection, supplier_changes }: NewProductFields): SupplierSelection | undefined {
  const { upsert = [], remove = [] } = supplier_changes ?? {};
  return supplier_selection ?? (upsert.length === 1 && remove.length === 0 ? upsert[0] : undefined);
}

/**
 * The id must be digits only: 12 and '12' pass, while '', -1 and 1.5 do not.
 */
const isSupplier = (supplier: SupplierSelection | undefined): boolean =>
  Boolean(supplier?.resource && supplier.code) &&
  isOfSupplierTable(supplier ?? {}) &&
  /^\d+$/.test(String(supplier?.id));
