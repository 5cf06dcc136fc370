import { editorPaths, type ProductSales, productParts } from '../../../contract/editor';
import type { SalesDetails } from '../../../contract/sales';
import { setOptionalTextContent } from '../../core/dom';
import { services } from '../../core/services';
import { salesCount } from '../session/amounts';

/** How much of the product that is looked for was sold today and in thirty days; the cards have figures of their own. */

let newest = 0;

function show(today: string, month: string): void {
  setOptionalTextContent('salesDetailsToday', today);
  setOptionalTextContent('salesDetails30Days', month);
}

export function resetSalesDetailsSummary(): void {
  newest += 1;
  show('—', '—');
}

function productCode({ items }: SalesDetails, text: string): string {
  const compact = text.replace(/\s/g, '');
  if (/^\d+$/.test(compact)) return compact;
  const [barcode = '', ...others] = new Set(items.map((line) => line.barcode?.trim()).filter(Boolean));
  return others.length === 0 ? barcode : '';
}

export async function loadSalesDetailsSummary(details: SalesDetails, text: string): Promise<void> {
  resetSalesDetailsSummary();
  const own = newest;
  const code = productCode(details, text);
  if (!code) return;
  show('…', '…');
  const path = `${editorPaths.product}${encodeURIComponent(code)}${productParts.sales}`;
  try {
    const sales = await services.api<ProductSales>(path, { preserveDatabaseSessionOnForbidden: true });
    if (own === newest) show(salesCount(sales.today.quantity), salesCount(sales.last_30_days.quantity));
  } catch {
    // The list says what is wrong with the connection.
    if (own === newest) show('—', '—');
  }
}
