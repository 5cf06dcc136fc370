/*
 * Reads one product from the server and reshapes it into what a new activity starts with.
 */
import { editorPaths, type PosProduct } from '../../../contract/editor';
import { services } from '../../core/services';
import type { PromotionProduct } from '../inner-services';

/** The product as it is stored now. */
export async function readPromotionProduct(barcode: string): Promise<PromotionProduct> {
  const path = editorPaths.product + encodeURIComponent(barcode);
  // Bypasses the browser's cache, so that a price that has just been changed is read as it is now.
  const product = await services.api<PosProduct>(path, { cache: 'no-store', preserveDatabaseSessionOnForbidden: true });
  // An answer about another barcode or without a name counts as a failure.
  if (String(product.barcode) !== barcode || !product.name) throw new Error('商品资料没有读到，请重试');
  const { name, specification, unit, unit_code, retail_price } = product;
  return {
    barcode,
    product_name: name,
    specification,
    unit: unit || unit_code,
    retail_price: Number(retail_price),
  };
}
