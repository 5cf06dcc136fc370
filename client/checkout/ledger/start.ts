/*
 * Connects clicks in the receipt list and the detail dialog to their actions; elements that the
 * page lacks are passed over.
 */
import { $ } from '../../core/dom';
import { confirmReceiptPosting, openReceiptDetail, settleByHand } from './receipt-detail';

/** What was sold: kept on this device, sent, and entered into the shop's books. */
export function startLedger(): void {
  // Listens on the list itself, so rows drawn later work without listeners of their own.
  $('#outageReceiptList')?.addEventListener('click', ({ target }) => {
    const row = target instanceof Element ? target.closest<HTMLElement>('[data-outage-receipt]') : null;
    if (row) openReceiptDetail(Number(row.dataset.outageReceipt));
  });
  $('#postOutageReceipt')?.addEventListener('click', () => void confirmReceiptPosting());
  $('#settleOutageReceipt')?.addEventListener('click', () => void settleByHand());
  const dialog = $<HTMLDialogElement>('#outageReceiptDetailDialog');
  for (const id of ['closeOutageReceiptDetail', 'confirmOutageReceiptDetail']) {
    $(`#${id}`)?.addEventListener('click', () => dialog?.close());
  }
  dialog?.addEventListener('click', ({ target }) => {
    // A click on the backdrop has the dialog itself as target, one on its contents doesn't.
    if (target === dialog) dialog.close();
  });
}
