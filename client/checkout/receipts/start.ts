import { $ } from '../../core/dom';
import { mountDetail } from './detail-keys';
import { preview } from './preview';
import { build } from './print-model';
import { askPrinter, hasReceiptPrinter, listenToPrinter } from './printer-port';
import { afterSaved, send } from './printing';
import { sample } from './samples';
import { identity, restorePayments } from './stored-details';
import { addTrialPrints } from './trial-prints';

/** What the customer gets in his hand. */
export function startReceipts(): void {
  listenToPrinter();
  window.VarnoCheckoutReceipt = {
    build,
    sample,
    prepare,
    preview,
    send,
    afterSaved,
    mountDetail,
    identity,
    restorePayments,
  };
  if (!hasReceiptPrinter()) return;
  addTrialPrints();
  const till = $<HTMLDialogElement>('#outageCheckoutDialog');
  if (!till) return;
  new MutationObserver(() => {
    if (till.open) prepare();
  }).observe(till, { attributeFilter: ['open'] });
}

/** So that the first customer needn't wait for the printer to wake; a sale tries it again anyway. */
function prepare(): void {
  if (hasReceiptPrinter()) askPrinter('prepare').catch(() => {});
}
