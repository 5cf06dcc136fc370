/*
 * Finds out which single product a details search means and reads the manual stock changes for it.
 * A barcode in the search parameters is used directly; otherwise the text is looked up first, and
 * both requests share the same options and abort signal.
 */
import { editorPaths, type InventoryChanges, productParts } from '../../../contract/editor';
import { type InquiryRow, inquiryPaths } from '../../../contract/inquiry';
import { chosenStoreId } from '../../core/navigation/chosen-store';
import type { ApiOptions } from '../../core/requests/options';
import { services } from '../../core/services';

const notOneProduct = '找到的商品不是唯一的，请输入完整条码或更准确的名称。';

async function barcodeOf(text: string, mode: string, options: ApiOptions): Promise<string> {
  // Two rows are enough to tell a unique match from an ambiguous one, so no more are asked for.
  const query = new URLSearchParams({
    q: text,
    mode,
    store_id: chosenStoreId(),
    limit: '2',
    offset: '0',
  });
  const found = await services.api<InquiryRow[]>(`${inquiryPaths.search}?${query}`, options);
  const barcode = found.length === 1 ? found[0]?.barcode : '';
  if (!barcode) throw new Error(notOneProduct);
  return barcode;
}

/** What people changed in a product's stock, in the time that a search of the details asks for. */
export async function readStockChanges(
  text: string,
  details: URLSearchParams,
  signal: AbortSignal,
): Promise<InventoryChanges> {
  const options: ApiOptions = { preserveDatabaseSessionOnForbidden: true, signal };
  // `||` rather than `??`, so that a barcode made of spaces, empty once they are removed, also
  // leads to the lookup.
  const barcode =
    details.get('barcode')?.replace(/\s/g, '') ||
    (await barcodeOf(text, details.get('search_mode') ?? 'keyword', options));
  // Exact times win over dates. With dates alone, 2026-03-09 for both becomes 2026-03-09T00:00 to
  // 2026-03-09T23:59.
  const query = new URLSearchParams({
    scope: 'manual',
    start_at: details.get('start_at') ?? `${details.get('start_date')}T00:00`,
    end_at: details.get('end_at') ?? `${details.get('end_date')}T23:59`,
  });
  const path = `${editorPaths.product}${encodeURIComponent(barcode)}${productParts.inventoryChanges}`;
  return services.api<InventoryChanges>(`${path}?${query}`, options);
}
