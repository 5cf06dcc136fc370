/*
 * Leaves the product editor for the sales document of a chosen row and can bring the user back.
 * Before the dialog closes, `placeToReturnTo` records the scroll positions, navigation classes,
 * state targets and drafts in `state.posRecentSalesReturn`. `restorePosRecentSalesEditor` uses
 * that record up, both for the way back and when opening the document fails. It restores only
 * while the scope and the barcode are still the same.
 */
import { $ } from '../../core/dom';
import { editorDialog, editorForm } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { state } from '../../core/state';
import type { DraftRestorer } from '../../saving/services';
import type { PosRecentSaleReturn } from '../inner-services';
import { closeForWhatFollows } from '../opening/close';
import { holdShownProduct } from '../opening/turn-to-product';
import { currentPosEditorBarcode, posRecentSalesOrderScope } from '../shown-product';
import { forgetRecentSalesReturn, labelWayBack, recentSalesPanel } from './recent-panel';
import { namesDocument } from './recent-rules';

/** From a sale in the editor to its sales document, and back to where the user was. */

const navigation = [
  '[data-tab]',
  '[data-purchase-tab]',
  '[data-sales-tab]',
  '[data-management-tab]',
  '[data-team-tab]',
  '[data-tools-tab]',
  '[data-rate-tab]',
  '#headerAccountButton',
  '.subtabs',
  '.tab-panel',
].join();

export async function openPosRecentSaleOrder(row: HTMLElement): Promise<void> {
  const { recentPosition, recentBarcode: barcode, receiptNo, soldAt } = row.dataset;
  // The row, the editor and the panel must agree on the barcode, so a row left from an earlier
  // product opens nothing.
  const isOfProduct = barcode === currentPosEditorBarcode() && barcode === recentSalesPanel()?.dataset.barcode;
  if (!recentPosition || !isOfProduct) return;
  if (!namesDocument(receiptNo, soldAt)) {
    services.notice('这条销售记录没有小票号，不能打开单据', true);
    return;
  }
  const dialog = editorDialog();
  if (!dialog?.open || state.posEditorSavePending) return;
  if (isStillChecked()) {
    services.notice('商品资料还在核对，请核对完再打开单据', true);
    return;
  }
  // Noted before leaving, since opening the document may itself switch the active section. The
  // details are reloaded afterwards only if they were already on show.
  const showsDetails = $('#salesDetails')?.classList.contains('active') ?? false;
  // Has to come before the close, while the form still has its scroll position and the neighbours
  // their drafts.
  state.posRecentSalesReturn = placeToReturnTo(barcode);
  closeForWhatFollows(dialog);
  labelWayBack('返回商品');
  try {
    await services.openSalesDocumentDetails(row);
    // The reports may have had to load first, and their key with them.
    if (state.posRecentSalesReturn) labelWayBack('返回商品');
    if (showsDetails) await services.loadSalesDetails();
  } catch (error) {
    // The editor comes back first, then the error goes on to the caller, which shows the message.
    restorePosRecentSalesEditor();
    throw error;
  }
}

/** The check of the phone's copy ends with the editor, and without it the product can't be saved. */
function isStillChecked(): boolean {
  return editorForm()?.dataset.productLoaded !== 'true' && window.VarnoBackupFirstProduct?.hasSession() === true;
}

/**
 * A neighbour that isn't on the page, or has no draft to give, adds nothing to the list.
 */
function captureNeighbours(): DraftRestorer[] {
  const neighbours = [window.VarnoProductPhoto, window.VarnoSimilarCode, window.VarnoUsdPurchase];
  return neighbours.flatMap((neighbour) => neighbour?.captureDraft() ?? []);
}

function placeToReturnTo(barcode: string): PosRecentSaleReturn {
  const { managementTarget, purchaseTarget, rateTarget, salaryTarget, teamTarget, salesTarget } = state;
  return {
    scope: posRecentSalesOrderScope(),
    barcode,
    scrollTop: editorForm()?.scrollTop ?? 0,
    x: scrollX,
    y: scrollY,
    detailShell: document.body.classList.contains('subpage-detail-active'),
    classes: [...document.querySelectorAll(navigation)].map((element) => ({
      element,
      active: element.classList.contains('active'),
      hidden: element.classList.contains('hidden'),
    })),
    targets: { managementTarget, purchaseTarget, rateTarget, salaryTarget, teamTarget, salesTarget },
    restorers: captureNeighbours(),
  };
}

/**
 * True means that there was a place to return to, even if it no longer fits and only a notice was
 * shown. False means that none was recorded.
 */
export function restorePosRecentSalesEditor(): boolean {
  const place = state.posRecentSalesReturn;
  if (!place) return false;
  // Forgotten before the checks, so each record serves once and the button's label is reset even
  // when the return is refused.
  forgetRecentSalesReturn();
  if (place.scope !== posRecentSalesOrderScope() || place.barcode !== currentPosEditorBarcode()) {
    services.notice('商品、账号或数据库已经变化，回不到刚才的商品了，请重新打开', true);
    return true;
  }
  for (const { element, active, hidden } of place.classes) {
    element.classList.toggle('active', active);
    element.classList.toggle('hidden', hidden);
    if (element instanceof HTMLButtonElement) element.ariaCurrent = active ? 'page' : null;
  }
  Object.assign(state, place.targets);
  services.setSubpageDetailShell(place.detailShell);
  const dialog = editorDialog();
  const form = editorForm();
  // The dialog opens before the scrolling below, because a form inside a closed dialog has no
  // layout and would ignore its scroll position.
  if (dialog && !dialog.open) dialog.showModal();
  if (form) for (const restore of place.restorers) restore(holdShownProduct(form, place.barcode));
  form?.scrollTo({ top: place.scrollTop, behavior: 'instant' });
  scrollTo({ left: place.x, top: place.y, behavior: 'instant' });
  return true;
}
