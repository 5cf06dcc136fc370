/*
 * After a save in the editor, the new values are laid over the product's row in the lists held in
 * state, and the sort goes back to the default. Lists are replaced by changed copies, never
 * altered in place. Whether a product that a list lacks is added to it depends on the list.
 */
import type { PosProduct } from '../../contract/editor';
import type { InquiryRow } from '../../contract/inquiry';
import { isAndroidFullCatalogMode, isWindowsFullCatalogMode } from '../core/host-mode';
import { services } from '../core/services';
import { state } from '../core/state';
import { defaultInquirySort } from './search-box';

/** A saved product goes into every list at hand, without reading any of them anew. */

/** The product as the inquiry's lists have it. */
export function rowOfProduct(product: Partial<PosProduct>): Partial<InquiryRow> {
  // An undefined specification is left out altogether, because as a key it would wipe the known
  // one when the rows are merged. Null becomes empty text.
  const { specification, ...same } = product;
  return specification === undefined ? same : { ...same, specification: String(specification ?? '') };
}

const isOf =
  (barcode: string) =>
  (row: InquiryRow): boolean =>
    String(row.barcode) === barcode;

function withSaved(rows: readonly InquiryRow[], saved: InquiryRow, addsNew: boolean): InquiryRow[] {
  const index = rows.findIndex(isOf(saved.barcode));
  const copy = [...rows];
  // The row keeps its place, and fields that the saved product lacks keep their old values.
  if (index >= 0) copy[index] = { ...rows[index], ...saved };
  else if (addsNew) copy.push(saved);
  return copy;
}

/** The product stays among those whose prices are linked as long as it has their code. */
function updateSimilarProducts(saved: InquiryRow): void {
  const set = state.inquirySimilarProducts;
  // Linked products gathered under another cache key are not touched.
  if (set?.scope !== services.posProductMetadataCacheKey()) return;
  const isLinked =
    String(saved.similar_code ?? '')
      .trim()
      .toLowerCase() === set.query.toLowerCase();
  // A product that has just received the code is not added here; one that has lost it goes out.
  const rows = isLinked ? withSaved(set.rows, saved, false) : set.rows.filter((row) => !isOf(saved.barcode)(row));
  state.inquirySimilarProducts = { ...set, rows };
}

export function clearInquiryAfterProductSave(barcode: string, product: Partial<PosProduct> | null | undefined): void {
  // The save is noted and the sort reset even when no product came along.
  if (state.inquiryEditorReturn) state.inquiryEditorReturn.saved = true;
  state.marketSort = defaultInquirySort;
  if (!barcode || !product) return;
  const known = state.marketAllRows.find(isOf(String(barcode)));
  // Later entries win: the known row, then the saved product, then the barcode as text.
  const saved: InquiryRow = {
    ...known,
    ...rowOfProduct(product),
    barcode: String(barcode),
    source_updated_at: product.updated_at || product.source_updated_at || known?.source_updated_at,
  };
  if (isAndroidFullCatalogMode()) services.rememberAndroidCatalogWrite(saved);
  updateSimilarProducts(saved);
  if (isWindowsFullCatalogMode()) state.marketAllRows = withSaved(state.marketAllRows, saved, true);
  // The search rows just take the change, while the displayed rows also gain a product that was
  // missing.
  state.marketSearchRows = withSaved(state.marketSearchRows, saved, false);
  state.marketDisplayRows = withSaved(state.marketDisplayRows, saved, true);
}
