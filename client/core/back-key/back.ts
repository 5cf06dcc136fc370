import { $ } from '../dom';
import { isAndroidApp } from '../host/mode';
import { editorDialog } from '../navigation/product-editor';
import { provide, services } from '../services';
import { state } from '../state';
import { followDepartures, returnToPlaceLeft } from './places-left';
import { followSteps, leaveFrontmost, leaveWithinPage } from './step-back';

function productIsLoading(): boolean {
  return $('#posProductLoadingOverlay')?.matches(':not([hidden], .hidden)') ?? false;
}

/** One step back, the innermost thing first. False when the page has nothing to close: then the app takes the key. */
function consumeNativeBackNavigation(): boolean {
  if (productIsLoading()) {
    services.cancelPosProductLoading();
    return true;
  }
  return (
    window.VarnoBarcodeScanner?.handleBack() === true ||
    leaveFrontmost(closeDialog) ||
    services.closeInquiryList() ||
    closeBatchWorkspace() ||
    (state.salesTarget === 'details' && services.restorePosRecentSalesEditor()) ||
    leaveWithinPage($('.tab-panel.active')) ||
    returnToPlaceLeft()
  );
}

function closeBatchWorkspace(): boolean {
  const workspace = window.VarnoBatchPriceWorkspace;
  if (!workspace?.isActive()) return false;
  workspace.close();
  return true;
}

function closeDialog(dialog: HTMLDialogElement): void {
  if (dialog === editorDialog()) services.closePosProductEditor();
  else dialog.close();
}

export function startBackNavigation(): void {
  provide({ consumeNativeBackNavigation });
  // They look through the page at each press, which only a phone has a key for.
  if (isAndroidApp()) {
    followSteps();
    followDepartures();
  }
  window.VarnoNativeBack = { consume: consumeNativeBackNavigation };
}
