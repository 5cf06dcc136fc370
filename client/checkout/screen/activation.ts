import { renderCart } from '../cart/drawing';
import { followOrder } from '../cart/present-order';
import { productsAtHand } from '../catalogue/at-hand';
import { refreshCatalog } from '../catalogue/refresh';
import { checkLiveDatabase, renderCatalogStatus } from '../catalogue/status';
import { renderShiftReceipts } from '../ledger/receipt-list';
import { importNativeLedgerReceipts, migrateReceiptsToNativeLedger, syncPendingReceipts } from '../ledger/sync';
import { keepPaymentPolicy } from '../payment-methods/policy';
import { finishInterruptedSale } from '../selling/order';
import { checkout } from '../state';

/** Nobody waits for it, and it comes again: what fails now is done at the next opening, sale or half minute. */
const inBackground = (work: Promise<unknown>): void => void work.catch(() => {});

/** Brings the till up to the present account and database, and to what this device has kept of them. */
export async function activate(): Promise<void> {
  // An order that is open already is newer than its copy on the device, unless another window changed that.
  followOrder();
  renderCart();
  checkout.activated = true;
  inBackground(finishInterruptedSale());
  const products = productsAtHand();
  if (navigator.onLine) {
    inBackground(refreshCatalog({ quiet: true }));
    inBackground(checkLiveDatabase());
    inBackground(keepPaymentPolicy());
  }
  inBackground(bringSalesUpToDate());
  await products;
  renderCatalogStatus();
}

/** What earlier shifts or other days have left unsent is seen at once, and leaves. */
async function bringSalesUpToDate(): Promise<void> {
  if (window.NativeIdentity) await migrateReceiptsToNativeLedger().then(importNativeLedgerReceipts);
  await renderShiftReceipts();
  await syncPendingReceipts();
}
