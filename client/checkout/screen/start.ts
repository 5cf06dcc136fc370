import { $ } from '../../core/dom';
import { databaseChangeEvent } from '../../core/host/change-stream';
import { services } from '../../core/services';
import { openDialogs } from '../../ui/dialogs/open-dialogs';
import { followOrder } from '../cart/present-order';
import { productsAtHand } from '../catalogue/at-hand';
import { makeUpForMissedCatalog, refreshCatalog } from '../catalogue/refresh';
import { checkLiveDatabase, renderCatalogStatus } from '../catalogue/status';
import { renderShiftReceipts } from '../ledger/receipt-list';
import { seeToEarlierSales, syncAfterOutage, syncLeftovers, syncPendingReceipts } from '../ledger/sync';
import { acceptBarcode } from '../lookup/barcode';
import { keepPaymentPolicy } from '../payment-methods/policy';
import { isPaymentBusy } from '../session/busy';
import { flushPendingCashierRecords } from '../session/cashier-records';
import { bindEntryKeyboard, returnToEntry } from '../session/entry-field';
import { currentCheckoutScope, isShownTill } from '../session/scope';
import { loadShiftContext } from '../shifts/shift-context';
import { checkout } from '../state';
import { playScanSuccessTone, prepareScanSuccessTone } from '../voice/tones';
import { activate } from './activation';
import { bindNewSignIn } from './cashier';
import { bindHeldSales, followHeldSales, showHeldSales } from './held-sales-note';
import { innerFunctions } from './inner-functions';
import { bindClosing, close, open, suspendForProductLookup } from './opening';
import { bindSettings } from './settings';
import { bindSwipeBack } from './swipe';
import { closeShutTill } from './withdrawal';

const syncEveryMs = 30_000;
const renewalCheckMs = 2000;

/** The screen around the order: its opening and closing, its settings, and what goes on in the background. */
export function startScreen(): void {
  bindEntryKeyboard();
  bindNewSignIn();
  bindClosing();
  bindSettings();
  bindSwipeBack();
  bindHeldSales();
  $('#openOutageBarcodeScanner')?.addEventListener('click', () => {
    window.OutageCheckout?.scanFeedback?.prepare();
    void services.openBarcodeScanner('outage');
  });
  document.addEventListener('keydown', payByKey);
  document.addEventListener('close', goOnScanning, true);
  followConnection();
  window.OutageCheckout = {
    scanFeedback: { prepare: prepareScanSuccessTone, play: playScanSuccessTone },
    open,
    close,
    activate,
    acceptBarcode,
    isPaymentBusy,
    isPaymentCommitting: () => checkout.paymentCommitting === true,
    suspendForProductLookup,
    refreshCatalog,
    _test: innerFunctions,
  };
}

/** What lay over the order has closed. The sign-in tells so when the till is open and a first code may be under way. */
function goOnScanning({ target }: Event): void {
  if (!(target instanceof Element && target.id === 'cashierEntryDialog')) returnToEntry();
}

/** The key that cashiers know for cash: nobody need leave the keyboard to be paid. */
function payByKey(event: KeyboardEvent): void {
  if (event.key !== 'F2' || openDialogs().at(-1)?.id !== 'outageCheckoutDialog') return;
  event.preventDefault();
  if (!event.repeat) $('#openOutagePayment')?.click();
}

/** A failure comes again with the next try; the cashier sees what hasn't been sent. */
const inBackground = (work: Promise<unknown>): void => void work.catch(() => {});

/** The shift's sums are right again at once, and once more when all sales have arrived. */
async function catchUp(): Promise<void> {
  // Who has opened the panel without a line reads there that the shift is unknown.
  const isRead = checkout.shiftContext !== null || $('#outageSettingsDialog[open]') !== null;
  if (isRead) void loadShiftContext();
  await syncAfterOutage();
  if (isRead) await loadShiftContext();
}

/**
 * Without the ways to pay kept under a new authorization the till can't take money offline. Under other rights products and
 * receipts are read anew, too, before the next code is scanned; what the customer was told stays on the screen.
 */
async function goOnUnderNew(): Promise<void> {
  if (isShownTill()) followOrder();
  await Promise.all([keepPaymentPolicy(), productsAtHand(), renderShiftReceipts()]);
}

function followConnection(): void {
  window.setInterval(() => {
    if (document.visibilityState === 'hidden') return;
    // Another window may have sent them.
    if (!checkout.activated) return inBackground(syncLeftovers().then(showHeldSales));
    inBackground(syncPendingReceipts());
    inBackground(keepPaymentPolicy());
    inBackground(makeUpForMissedCatalog());
    void flushPendingCashierRecords();
  }, syncEveryMs);
  window.addEventListener('online', () => {
    void flushPendingCashierRecords();
    inBackground(checkLiveDatabase());
    inBackground(refreshCatalog({ quiet: true }));
    inBackground(catchUp());
  });
  // Nobody announces an authorization.
  let lease = '';
  window.setInterval(() => {
    closeShutTill();
    followHeldSales();
    const { lease_id } = currentCheckoutScope();
    if (!lease_id || lease_id === lease) return;
    lease = lease_id;
    if (checkout.activated) inBackground(goOnUnderNew());
    // What yesterday left unsent is in the books, and in its shift, before the owner counts a drawer that stayed open.
    else inBackground(seeToEarlierSales());
  }, renewalCheckMs);
  window.addEventListener('offline', () => {
    checkout.liveAvailable = false;
    renderCatalogStatus();
  });
  // Coming back brings a new authorization, which ends what the till had begun to send under the old one.
  document.addEventListener(databaseChangeEvent, (event) => {
    // Else it tells of a product.
    const isNewConnection = event instanceof CustomEvent && event.detail === null;
    if (!checkout.activated) return;
    void flushPendingCashierRecords();
    inBackground(checkLiveDatabase());
    inBackground(isNewConnection ? catchUp() : syncPendingReceipts());
  });
}
