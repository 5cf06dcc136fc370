import type { PosProduct } from '../../../contract/editor';
import type { InquiryRow } from '../../../contract/inquiry';
import type { Id } from '../../../contract/values';
import { isAndroidFullCatalogMode, isWindowsFullCatalogMode } from '../../core/host/mode';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { defaultInquirySort } from '../search-box/box';

/** A saved product goes into every list at hand, without reading any of them anew. */

/** In a browser the newest changes are read page by page: what was just saved belongs to them in any case. */
const listsNewestChanges = (): boolean =>
  state.marketRecentMode &&
  state.marketPrimaryCategory === null &&
  !isWindowsFullCatalogMode() &&
  !isAndroidFullCatalogMode();

/** The product as the inquiry's lists have it. */
export function rowOfProduct(product: Partial<PosProduct>): Partial<InquiryRow> {
  const { specification, ...same } = product;
  return specification === undefined ? same : { ...same, specification: String(specification ?? '') };
}

const isOf =
  (barcode: string) =>
  (row: InquiryRow): boolean =>
    String(row.barcode) === barcode;

/** The same list where nothing changes in it. */
function withSaved(rows: InquiryRow[], saved: InquiryRow, addsNew: boolean): InquiryRow[] {
  const index = rows.findIndex(isOf(saved.barcode));
  if (index >= 0) return rows.with(index, { ...rows[index], ...saved });
  return addsNew ? [...rows, saved] : rows;
}

/** These products as they were just read; without those that weren't found. */
export function withRowsReplaced(
  rows: readonly InquiryRow[],
  barcodes: readonly string[],
  read: readonly InquiryRow[],
): InquiryRow[] {
  const asked = new Set(barcodes);
  const left = new Map(read.map((row) => [String(row.barcode), row]));
  const replaced = rows.flatMap((row) => {
    const barcode = String(row.barcode);
    if (!asked.has(barcode)) return row;
    const now = left.get(barcode) ?? [];
    left.delete(barcode);
    return now;
  });
  return [...replaced, ...left.values()];
}

/** The product stays among those whose prices are linked as long as it has their code. */
function updateSimilarProducts(saved: InquiryRow): void {
  const set = state.inquirySimilarProducts;
  if (set?.scope !== services.posProductMetadataCacheKey()) return;
  const isLinked =
    String(saved.similar_code ?? '')
      .trim()
      .toLowerCase() === set.query.toLowerCase();
  const rows = isLinked ? withSaved(set.rows, saved, false) : set.rows.filter((row) => !isOf(saved.barcode)(row));
  state.inquirySimilarProducts = { ...set, rows };
}

/** With a store's id the product also goes into that store's next list, which may have been asked for before the save. */
export function clearInquiryAfterProductSave(
  barcode: string,
  product: Partial<PosProduct> | null | undefined,
  storeId?: Id,
): void {
  if (state.inquiryEditorReturn) state.inquiryEditorReturn.saved = true;
  state.marketSort = defaultInquirySort;
  if (!barcode || !product) return;
  const known = state.marketAllRows.find(isOf(String(barcode)));
  const saved: InquiryRow = {
    ...known,
    ...rowOfProduct(product),
    barcode: String(barcode),
    source_updated_at: product.updated_at || product.source_updated_at || known?.source_updated_at,
  };
  if (storeId !== undefined) state.marketSavedRow = { storeId, row: saved };
  if (isAndroidFullCatalogMode()) services.rememberAndroidCatalogWrite(saved);
  updateSimilarProducts(saved);
  if (isWindowsFullCatalogMode()) state.marketAllRows = withSaved(state.marketAllRows, saved, true);
  const addsNew = listsNewestChanges() && !state.marketRecentLoading;
  state.marketSearchRows = withSaved(state.marketSearchRows, saved, addsNew);
  state.marketDisplayRows = withSaved(state.marketDisplayRows, saved, true);
}

/** Many products that were saved together. */
export function applyProductsToInquiry(products: readonly PosProduct[]): void {
  const saved = new Map(products.map((product) => [String(product.barcode), product]));
  const merged = (row: InquiryRow): InquiryRow => {
    const product = saved.get(String(row.barcode));
    const { source_updated_at } = row;
    return product
      ? { ...row, ...rowOfProduct(product), source_updated_at: product.updated_at || source_updated_at }
      : row;
  };
  state.marketSearchRows = state.marketSearchRows.map(merged);
  state.marketAllRows = state.marketAllRows.map(merged);
  state.marketDisplayRows = state.marketDisplayRows.map(merged);
  for (const product of saved.values()) {
    const row = merged({ barcode: String(product.barcode) });
    if (isAndroidFullCatalogMode()) services.rememberAndroidCatalogWrite(row);
    updateSimilarProducts(row);
  }
  services.renderMarketSearchRows();
}

/** A list that has just been read, with what was saved while it was. */
export function withPendingSave(rows: InquiryRow[], storeId: Id, addsNew = listsNewestChanges()): InquiryRow[] {
  const saved = state.marketSavedRow;
  if (!saved || String(saved.storeId) !== String(storeId)) return rows;
  state.marketSavedRow = null;
  const [listed, own] = [rows.find(isOf(String(saved.row.barcode))), saved.row].map((row) =>
    Date.parse(row?.source_updated_at ?? ''),
  );
  // Somebody else may have changed the product since.
  return Number(listed) > Number(own) ? rows : withSaved(rows, saved.row, addsNew);
}
