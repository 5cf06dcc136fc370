import type { SalesDetailLine } from '../../../contract/sales';
import { services } from '../../core/services';

/** What the product is called now, else what stood on the receipt. */
export function salesDetailsFullProductName(line: SalesDetailLine): string {
  const names = [services.salesDetailsCatalogProduct(line)?.name, line.full_product_name, line.product_name];
  return names.find((name) => name?.trim())?.trim() ?? '未命名商品';
}
