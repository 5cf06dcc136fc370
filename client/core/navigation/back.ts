import { $ } from '../dom';
import { provide, services } from '../services';
import { state } from '../state';
import { followDepartures, returnToPlaceLeft } from './places-left';
import { editorDialog } from './product-editor';
import { followUnfolding, foldLastOpened } from './unfolded';

/** The open one that the user is in, else the one opened last. */
function frontmost<T extends Element>(selector: string): T | undefined {
  const open = [...document.querySelectorAll<T>(selector)];
  return open.findLast((element) => element.contains(document.activeElement)) ?? open.at(-1);
}

function productIsLoading(): boolean {
  return $('#posProductLoadingOverlay')?.matches(':not([hidden], .hidden)') ?? false;
}

/** One step back, the innermost thing first. False when the page has nothing to close: then the app takes the key. */
function consumeNativeBackNavigation(): boolean {
  if (productIsLoading()) {
    services.cancelPosProductLoading();
    return true;
  }
  if (window.VarnoBarcodeScanner?.handleBack()) return true;
  const popover = frontmost<HTMLDetailsElement>('details.help-popover[open]');
  if (popover) {
    if (window.VarnoHelpAutoClose) window.VarnoHelpAutoClose.closePopover(popover);
    else popover.open = false;
    return true;
  }
  const dialog = frontmost<HTMLDialogElement>('dialog[open]');
  if (!dialog) {
    return (
      services.closeInquiryList() ||
      closeBatchWorkspace() ||
      (state.salesTarget === 'details' && services.restorePosRecentSalesEditor()) ||
      leaveWithinPage()
    );
  }
  if (!foldLastOpened(dialog)) closeDialog(dialog);
  return true;
}

/** By the page's own way back, else out of what was opened in it. */
function leaveWithinPage(): boolean {
  const page = $('.tab-panel.active');
  if (!page) return false;
  const keys = page.querySelectorAll<HTMLButtonElement>('.varno-return-button:enabled');
  const key = [...keys].findLast((one) => one.checkVisibility());
  key?.click();
  return key !== undefined || foldLastOpened(page) || returnToPlaceLeft();
}

function closeBatchWorkspace(): boolean {
  const workspace = window.VarnoBatchPriceWorkspace;
  if (!workspace?.isActive()) return false;
  workspace.close();
  return true;
}

/** A dialog that takes the request itself, to ask first or to clean up, is left to it. */
function closeDialog(dialog: HTMLDialogElement): void {
  if (!dialog.dispatchEvent(new Event('cancel', { cancelable: true }))) return;
  if (dialog === editorDialog()) services.closePosProductEditor();
  else if (dialog.open) dialog.close();
}

export function startBackNavigation(): void {
  provide({ consumeNativeBackNavigation });
  followUnfolding();
  followDepartures();
  window.VarnoNativeBack = { consume: consumeNativeBackNavigation };
}
