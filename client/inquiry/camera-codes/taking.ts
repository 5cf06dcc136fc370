/*
 * Takes a code read by the camera and sends it to the target the scanner was opened for: the
 * checkout, the sales details or the product search. acceptScannedBarcode is the gate: it lets one
 * code through at a time and none during the pause. The checkout keeps the camera running, so its
 * path must open the gate again; the other two stop the scanner before they search. The generation
 * tells whether the scanner that read the code is still the present one.
 */
import { connectionErrorText } from '../../core/connection-errors';
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { barcodeCameraIsCurrent } from '../camera-start/operation';
import { markBarcodeScanTiming } from '../camera-start/timing';
import { searchFailed } from '../controls/typing';
import { validatedBarcodeFrameCodes } from '../scanned-code';
import { hide, inquirySearchInput } from '../search-box/box';
import { setInquirySearchMode } from '../search-box/modes';
import { showInquiryScanRecognized } from '../search-box/scan-notice';
import {
  hideBarcodeScannerMissingProduct,
  hideBarcodeScannerProduct,
  rearmMs,
  showBarcodeScannerMissingProduct,
  showBarcodeScannerProduct,
} from './cards';
import { barcodeScanSafetySeconds, renderBarcodeScanSafetyCountdown, startPause } from './pause';

/** Where a code goes that the camera has read, unless who opened the scanner takes the codes himself. */

const paymentIsOpen = '正在收款，现在不能加商品。收完这单再扫。';

export function barcodeScannerVisible(generation: number): boolean {
  return state.barcodeScannerPhase === 'running' && barcodeCameraIsCurrent(generation);
}

export async function acceptScannedBarcode(text: string, generation: number): Promise<boolean> {
  if (!barcodeScannerVisible(generation)) return false;
  const target = state.barcodeScanTarget ?? 'inquiry';
  // The target takes part in the check, so the same text may pass for one target and fail for
  // another.
  const [code] = validatedBarcodeFrameCodes({ codes: [text] }, target);
  // The camera reads the same code in many frames; without these two checks one product could be
  // taken several times.
  if (!code || state.barcodeScanAccepting || barcodeScanSafetySeconds() > 0) return false;
  markBarcodeScanTiming('recognizedMs', generation);
  // Set before the first await, so that a frame arriving meanwhile finds the gate closed.
  state.barcodeScanAccepting = true;
  if (target === 'outage') return handToCheckout(code, generation);
  services.stopBarcodeScanner();
  if (target === 'sales-details') await findSales(code);
  else await findProduct(code);
  return true;
}

/** The till's scanner stays open for the next product. */
async function handToCheckout(code: string, generation: number): Promise<boolean> {
  const isCurrent = (): boolean => barcodeScannerVisible(generation);
  const isPaying = window.OutageCheckout?.isPaymentBusy?.() ?? false;
  // Kept for the status line, which renderBarcodeScanSafetyCountdown writes at the end; no pause
  // is started in this case, so it appears at once.
  state.barcodeScanPendingStatus = isPaying ? paymentIsOpen : '';
  try {
    if (isPaying) {
      // A card from the scan before would look like the answer to this code.
      hideBarcodeScannerProduct();
      hideBarcodeScannerMissingProduct();
    } else {
      const signal = state.barcodeCameraAbort?.signal;
      const line = await window.OutageCheckout?.acceptBarcode?.(code, { source: 'camera', signal, isCurrent });
      // The scanner may have been closed or restarted during the lookup; its cards and its pause
      // then belong to someone else.
      if (!isCurrent()) return false;
      if (line) {
        showBarcodeScannerProduct(line);
        // The pause follows a product that was taken. After a missing one the next code may be
        // read at once.
        startPause(rearmMs);
      } else showBarcodeScannerMissingProduct();
    }
  } finally {
    // Also after a failure: else no other code would ever be taken.
    if (isCurrent()) state.barcodeScanAccepting = false;
  }
  renderBarcodeScanSafetyCountdown();
  return true;
}

async function findSales(code: string): Promise<void> {
  window.VarnoDetailSearch?.choose('barcode');
  const input = $<HTMLInputElement>('#salesDetailsProductSearch');
  if (input) input.value = code;
  services.rememberSalesDetailsSearch(code);
  // A new search begins at the first page, and the stored page has to agree with the one loaded
  // next.
  state.salesPages.details = 1;
  await services.loadSalesDetails(1);
}

async function findProduct(code: string): Promise<void> {
  showInquiryScanRecognized(code);
  setInquirySearchMode('barcode', { focus: false });
  const input = inquirySearchInput();
  if (input) input.value = code;
  state.scanSearchPending = true;
  // A failed search ends in a notice, so acceptScannedBarcode still answers true: the code was
  // taken, whatever the search brought.
  await services.runInquirySearch().catch((error: unknown) => {
    services.notice(searchFailed + connectionErrorText(error), true);
  });
  // The user may have typed something else during the search; the notice about this scan is then
  // left alone.
  if (input?.value === code) hide('#cameraStatus');
}
