/*
 * Carries one scanned code to its product: it waits for the connection and for running saves,
 * clears away what is open, goes to the inquiry page and searches there. If the editor already
 * shows the product, it stays open and no search runs. After the waits and closings the scan is
 * checked again, and it fails with a message for the user once account, store, database or scanner
 * has changed.
 */
import { holdCurrent } from '../../core/current';
import { chosenStoreId } from '../../core/navigation/chosen-store';
import { editorForm } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { presentPlace } from '../../core/sessions/product-place';
import { state } from '../../core/state';
import { isBarcode } from '../../core/values/barcode';
import { inquirySearchInput } from '../search-box/box';
import { showInquiryScanRecognized } from '../search-box/scan-notice';
import {
  closeWhatIsOpen,
  isInEditor,
  mustWait,
  putCheckoutAside,
  putProductAside,
  untilNothingConnects,
  untilNothingIsSaved,
} from './making-room';

/** Brings the user from whatever he is doing to the product that he has scanned. */

export const isProductCode = (value: unknown): value is string => typeof value === 'string' && isBarcode(value);

let scans = 0;

/** Fails once nobody waits for the product any more. */
function holdScan(): () => void {
  // Raised before it is held, so a newer scan ends an older one: the first holds 1, the second
  // makes it 2, and the first fails at its next check.
  scans += 1;
  const isSame = holdCurrent(presentPlace, chosenStoreId, () => scans);
  return () => {
    if (document.hidden || !window.VarnoSunmiHandheld?.globalEnabled()) throw new Error('扫码已经停用，请重新扫码。');
    if (!isSame()) throw new Error('账号、门店或商品数据库已经切换，请重新扫码。');
  };
}

/** Keys that follow are not meant for the field. */
function leaveField(): void {
  const { activeElement: field } = document;
  const isLeft = field === inquirySearchInput() || editorForm()?.contains(field);
  if (isLeft && field instanceof HTMLElement) field.blur();
}

export async function openSunmiHardwareBarcode(code: string): Promise<boolean> {
  if (!isProductCode(code)) throw new Error('这不是商品条码。');
  // Each wait can last 30 seconds, so the user sees at once that the code was read.
  if (mustWait()) showInquiryScanRecognized(code);
  await untilNothingConnects();
  // Held only after connecting, since the page may learn its account and store in that time, which
  // would look like a change.
  const requireWanted = holdScan();
  requireWanted();
  state.sunmiHardwareInputUntil = 0;
  leaveField();
  await untilNothingIsSaved(requireWanted);
  services.stopBarcodeScanner({ historyBack: false });
  putCheckoutAside();
  // Asked before anything is closed; both the closing and the search below depend on the answer.
  const isShown = isInEditor(code);
  if (!isShown) await putProductAside(requireWanted);
  closeWhatIsOpen(isShown, requireWanted);
  await services.switchTab('priceSearch', { load: false });
  requireWanted();
  // Not persisted, so the mode that the user chose himself can be restored later.
  const input = services.setInquirySearchMode('barcode', { focus: false, persist: false });
  if (!(input instanceof HTMLInputElement)) throw new Error('商品查询页还没有准备好，请稍后再扫。');
  input.value = code;
  if (!isShown) await search(code);
  return true;
}

async function search(code: string): Promise<void> {
  state.scanSearchPending = true;
  state.hardwareScannedBarcode = code;
  try {
    await services.globalSearch();
  } finally {
    // Emptied even when the search fails, so a later search is not taken for one that the scanner
    // began.
    state.hardwareScannedBarcode = '';
  }
}
