/*
 * Looks up a whole barcode on the server and opens its product, or offers to create one where none
 * is found. lookUpBarcode notes the store, code and request number in the state, waits for the
 * connection and the answer, and then goes to openFound or offerNewProduct. As the user may act
 * during any of these waits, the search is checked again after them. Errors are not caught here
 * but left to the caller, which also clears the noted lookup.
 */
import type { PosProduct } from '../../../contract/editor';
import { type BarcodeResolution, inquiryPaths } from '../../../contract/inquiry';
import { isSunmiHandheldMode, isWindowsFullCatalogMode } from '../../core/host/mode';
import { isEditorOpen } from '../../core/navigation/product-editor';
import { withinAnswerLimit } from '../../core/requests/answer-limit';
import { services } from '../../core/services';
import { untilConnected } from '../../core/sessions/finding-shop';
import { state } from '../../core/state';
import { rowOfProduct } from '../lists/saved-products';
import { repeatedSunmiEan13 } from '../search-box/barcode-rules';
import { inquirySearchInput, typedQuery, withoutLeadingZeros, withoutSpaces } from '../search-box/box';
import { type InquirySearch, rememberShownSearch } from '../search-box/current-search';
import { inquirySearchMode } from '../search-box/modes';
import { hideSearchStatus, noteSearchStep, showInquirySearchProgress, showSearchStatus } from '../search-box/progress';

/** A whole barcode leads straight to its product, or to a new one. */

const limitMs = 12_000;

/**
 * As a JSON pair, store 1 with code 23 can't be mistaken for store 12 with code 3, as it could if
 * the two were simply joined.
 */
const lookupKey = (storeId: string, code: string): string => JSON.stringify([storeId, code]);

/** The same code is being looked up, and its answer will be shown. */
export function isBarcodeLookedUp(storeId: string, code: string): boolean {
  // The key alone isn't enough: once another inquiry has raised the request number, the noted
  // lookup no longer counts and the code may be asked again.
  return (
    state.barcodeLookupPendingKey === lookupKey(storeId, code) &&
    state.barcodeLookupPendingRequestId === state.globalSearchRequestId
  );
}

export function forgetBarcodeLookup(): void {
  state.barcodeLookupPendingRequestId = null;
  state.barcodeLookupPendingKey = null;
}

export async function lookUpBarcode(search: InquirySearch): Promise<void> {
  const { id, code, storeId, mode } = search;
  // Noted before the first wait, so that a second press for the same code finds the lookup under
  // way.
  state.barcodeLookupPendingKey = lookupKey(storeId, code);
  state.barcodeLookupPendingRequestId = id;
  const message = `正在查找条码 ${code}…`;
  noteSearchStep(message);
  showInquirySearchProgress(message, id);
  // The way to the products may take longer to find than they may take to answer.
  await untilConnected();
  if (!search.isCurrent()) return;
  const resolution = await withinAnswerLimit(
    (signal) =>
      services.api<BarcodeResolution | null>(inquiryPaths.barcodeResolution + encodeURIComponent(code), { signal }),
    limitMs,
    { tooLate: '查找条码超时，请检查网络后重试' },
  );
  // An answer counts only while the box still holds its code, spaces aside, in the same mode. If
  // 7791 has become 77912 meanwhile, the answer for 7791 is dropped without a word.
  if (!search.isCurrent() || inquirySearchMode() !== mode || withoutSpaces(typedQuery()) !== code) return;
  // Whoever has opened another product meanwhile types there, or changes many at once.
  if (isEditorOpen() || window.VarnoBatchPriceWorkspace?.isActive()) return;
  // Only an explicit false leads to a new product. An empty answer, or one without found, is an
  // error, since it doesn't prove that the product is missing.
  if (resolution?.found === true) await openFound(search, resolution.product);
  else if (resolution?.found === false) await offerNewProduct(search);
  else throw new Error('商品数据库的答复不完整，请重新查询');
}

/** The table has the price at once; the editor follows when it is ready. */
async function openFound(search: InquirySearch, product: PosProduct | null): Promise<void> {
  // The product's own barcode goes before the code that was asked. When found comes without a
  // product, the table is left as it is and the editor opens with the code.
  const barcode = String(product?.barcode ?? '') || search.code;
  if (product) {
    rememberShownSearch({ ...search, query: search.code });
    state.marketSearchRows = [{ ...rowOfProduct(product), barcode }];
    state.marketSelectedBarcode = barcode;
    services.renderMarketSearchRows();
  }
  await services.openPosProductEditor(barcode, { isCurrent: search.isCurrent });
  if (search.isCurrent()) hideSearchStatus();
}

async function offerNewProduct(search: InquirySearch): Promise<void> {
  const { code } = search;
  if (isSunmiHandheldMode()) {
    const single = repeatedSunmiEan13(code);
    const input = inquirySearchInput();
    if (single && input) {
      // globalSearch reads its code from the box, so the box must be changed first. The new search
      // takes the place of the not-found message.
      input.value = single;
      return services.globalSearch();
    }
  }
  const notFound = `没有找到条码 ${code}`;
  // If nothing is left without the leading zeros, there is no barcode to create a product with,
  // and the user is merely told that nothing was found.
  const barcode = withoutLeadingZeros(code);
  services.showInquiryMessage('blank', notFound);
  if (isWindowsFullCatalogMode()) return createOnDesktop(search, barcode, notFound);
  if (!barcode) showSearchStatus(notFound);
  else if (services.canCreateProductInSelectedDatabase(search.storeId)) services.showNewProductPrompt(barcode);
  else services.showInquiryMessage('blank', notFound, '请核对条码。这台设备只能查看商品，新建请联系店主。');
}

async function createOnDesktop(search: InquirySearch, barcode: string, notFound: string): Promise<void> {
  if (!barcode) {
    showSearchStatus(notFound);
    return;
  }
  if (!services.canCreateProductInSelectedDatabase(search.storeId)) {
    showSearchStatus(`${notFound}，当前账号无新建权限。`);
    services.notice('当前账号没有新建商品的权限，请联系店主开通。', true);
    return;
  }
  // Set before the editor is opened, so that it can be read while the opening is still under way.
  state.autoCreationBarcode = barcode;
  await services.openNewPosProduct(barcode);
  if (search.isCurrent()) hideSearchStatus();
}
