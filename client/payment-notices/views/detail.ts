/*
 * Shows one movement in full, in the phone's own page where that exists, otherwise in the dialog.
 * The dialog opens with a loading view, the payment is asked for, and the answer is shown only if
 * scope and dialog are still those of the question. Failures pass the same checks before they are
 * told.
 */
import { type MPPaymentDetail, type MPPaymentDetailReply, paymentNoticePaths } from '../../../contract/payment-notices';
import { holdCurrent } from '../../core/current';
import { html } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import { currentScope, isAccessRefused, isPhone } from '../console-state/place';
import { askPayments } from '../console-state/requests';
import { mpConsole } from '../console-state/state';
import { endAccess } from '../feed/change-feed';
import { loadingView } from '../movement-page/loading';
import { closeDetailDialog, dialogBody, dialogContents, openDetailDialog } from './dialog';

const title = '交易详情';

/** One movement: on the phone a page of its own, on the computer the dialog. */
export async function openPaymentDetail(merchantId: string, id: string): Promise<void> {
  if (isPhone() && window.VarnoMPDetail) return openPhonePage(merchantId, id);
  openDetailDialog(title, loadingView('正在查询官方交易详情…'));
  // Taken after the dialog was opened, since opening raises `dialogContents()` and an earlier hold
  // would be out of date at once.
  const isCurrent = holdCurrent(currentScope, dialogContents);
  // Watches the scope alone, to tell a changed scope, which closes the dialog, from a dialog that
  // has moved on to something else and is left as it is.
  const isSameScope = holdCurrent(currentScope);
  try {
    const path = `${paymentNoticePaths.detail}${encodeURIComponent(merchantId)}/${encodeURIComponent(id)}`;
    const { payment } = await askPayments<MPPaymentDetailReply>(path);
    if (!isSameScope()) return closeDetailDialog();
    if (isCurrent()) showDetail(payment);
  } catch (error) {
    // Comes before the question of refused access: a refusal that belongs to a former scope must
    // not end access in the present one.
    if (!isSameScope()) {
      closeDetailDialog();
      services.checkConsoleScope();
    } else if (isAccessRefused(error)) endAccess(error);
    else if (isCurrent())
      openDetailDialog(title, html`<p class="mp-detail-failure" role="alert">${errorMessage(error)}</p>`);
  }
}

async function openPhonePage(merchantId: string, id: string): Promise<void> {
  const { snapshot, scope } = mpConsole;
  // Both ids must match, compared as strings because the ones handed in are strings.
  const row = snapshot?.items.find((item) => String(item.id) === id && String(item.merchant_id) === merchantId);
  // The row already on the screen serves as a preview only while the snapshot's scope is still the
  // current one; otherwise the page gets null.
  await window.VarnoMPDetail?.open(merchantId, id, {
    accounts: snapshot?.accounts ?? [],
    onUnauthorized: (message) => endAccess(new Error(message)),
    previewScope: scope,
    preview: (scope === currentScope() && row) || null,
  });
}

function showDetail(payment: MPPaymentDetail): void {
  const body = dialogBody();
  // Takes the loading view away before the details are mounted in the same place.
  body?.replaceChildren();
  if (body) window.VarnoMPDetailContext?.mountDesktop(body, payment);
}
