import { $ } from '../../core/dom';
import { areaReady } from '../../core/later-areas';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { followOrder } from '../cart/present-order';
import { productsAtHand } from '../catalogue/at-hand';
import { syncLeftovers } from '../ledger/sync';
import { renewGrant } from '../own-cashiers/renewal';
import type { CheckoutApi } from '../services';
import { flushPendingCashierRecords } from '../session/cashier-records';
import { focusCheckoutEntry, restoreEntryKeyboard, suppressEntryKeyboard } from '../session/entry-field';
import { checkoutApi, despiteRenewal } from '../session/request';
import { hasAuthorizedDatabaseScope, tillKey } from '../session/scope';
import { checkout } from '../state';
import { activate } from './activation';
import { askForCashier, welcome } from './cashier';
import { closeOutageSettings } from './settings';
import { lockMobileCheckoutViewport, unlockMobileCheckoutViewport } from './viewport';

const dialogOf = (id: string): HTMLDialogElement | null => $<HTMLDialogElement>(`#${id}`);
const tillDialog = (): HTMLDialogElement | null => dialogOf('outageCheckoutDialog');
const tillTab = (): HTMLElement | null => $('.tab[data-tab="outage"]');

function closeDialog(id: string): void {
  const dialog = dialogOf(id);
  if (dialog?.open) dialog.close();
}

function refuse(message: string): false {
  services.notice(message, true);
  return false;
}

/** True when the till is showing. Whoever stands at it signs in first. */
export async function open(): Promise<boolean> {
  const dialog = tillDialog();
  if (!dialog) return false;
  if (!hasAuthorizedDatabaseScope()) {
    return refuse('当前账号、店铺或设备没有有效的收银授权，请重新连接数据库后再打开收银。');
  }
  if (!dialog.open) {
    const outcome = await signIn(dialog);
    if (outcome !== 'signed in') return outcome === 'open already';
    show(dialog);
  }
  // Nobody waits for the products first: what is typed as a price and a key needs none.
  readCategoryKeys();
  await activate();
  void flushPendingCashierRecords();
  renewGrant();
  return true;
}

/** Nobody else reads the keys again while the till stays open. */
const despiteNewAuthorization: CheckoutApi = (path, options) => despiteRenewal(() => checkoutApi(path, options));

/** The till sells without them too. */
function readCategoryKeys(): void {
  const task = areaReady('till-keys')
    .then(() => window.VarnoCategoryShortcuts?.refreshCheckout(despiteNewAuthorization, tillKey))
    .catch(() => {})
    .finally(() => {
      if (checkout.categoryKeysTask === task) checkout.categoryKeysTask = null;
    });
  checkout.categoryKeysTask = task;
}

async function signIn(dialog: HTMLDialogElement): Promise<'signed in' | 'open already' | 'nobody'> {
  if (!window.VarnoCashierEntry) {
    refuse('收银员登录没有加载成功，请刷新页面后再打开收银。');
    return 'nobody';
  }
  // Whoever types a password gives the products time to arrive.
  followOrder();
  void productsAtHand();
  // Perhaps nobody can sign in before an earlier shift is closed, and that needs its sales.
  syncLeftovers().catch(() => {});
  const entry = await askForCashier();
  if (!entry) return 'nobody';
  if (dialog.open) return 'open already';
  welcome(entry);
  return 'signed in';
}

function show(dialog: HTMLDialogElement): void {
  markTillTab();
  lockMobileCheckoutViewport(dialog);
  suppressEntryKeyboard();
  dialog.showModal();
  if (!focusCheckoutEntry()) dialog.focus({ preventScroll: true });
}

function markTillTab(): void {
  const tabs = [...document.querySelectorAll<HTMLElement>('.tab[data-tab]')];
  checkout.previousTab = tabs.find((tab) => tab.classList.contains('active')) ?? null;
  for (const tab of tabs) tab.classList.toggle('active', tab === tillTab());
  tillTab()?.setAttribute('aria-expanded', 'true');
}

function restorePreviousTab(): void {
  const [tab, previous] = [tillTab(), checkout.previousTab];
  tab?.classList.remove('active');
  tab?.setAttribute('aria-expanded', 'false');
  if (previous?.isConnected) previous.classList.add('active');
  checkout.previousTab = null;
}

/** The order stays: the next opening shows it again. */
function exitCheckout(): void {
  checkout.paymentOpeningTask = null;
  closeDialog('outageExitConfirmDialog');
  closeDialog('outageCheckoutDialog');
}

/** False while it stays open: a sale is being stored, or the cashier is asked about the order. */
export function close(): boolean {
  if (checkout.paymentCommitting) return false;
  if (checkout.cart.size > 0) {
    const question = dialogOf('outageExitConfirmDialog');
    if (!question?.open) question?.showModal();
    return false;
  }
  exitCheckout();
  return true;
}

/** Makes room for a product that is looked up, without a question. */
export function suspendForProductLookup(): boolean {
  if (checkout.paymentCommitting || $('#confirmOutagePayment:disabled')) return false;
  closeDialog('outagePaymentDialog');
  exitCheckout();
  return true;
}

/** Runs at the dialog's `close`, whatever closed it. */
function clearUp(dialog: HTMLDialogElement): void {
  if (dialog.open) return;
  checkout.paymentOpeningTask = null;
  unlockMobileCheckoutViewport(dialog);
  restorePreviousTab();
  restoreEntryKeyboard();
  closeOutageSettings();
  for (const id of ['outageReceiptDetailDialog', 'outageProductSearchDialog', 'outageProductCodeDialog']) {
    closeDialog(id);
  }
  if (window.VarnoBarcodeScanner?.target() === 'outage') window.VarnoBarcodeScanner.stop();
  void showSalesBelow();
}

/** The page below was read before the sales that were made over it. */
async function showSalesBelow(): Promise<void> {
  await syncLeftovers().catch(() => {});
  if (state.teamTarget === 'cashiers') await services.loadCashiers();
  // The report says itself why it can't be read.
  if (state.salesTarget === 'documents') await services.loadSalesTarget('documents').catch(() => {});
}

/** Calls back for a press beside the dialog's content. */
function onBackdrop(dialog: HTMLDialogElement | null, pressed: () => void): void {
  dialog?.addEventListener('click', ({ target }) => {
    if (target === dialog) pressed();
  });
}

export function bindClosing(): void {
  const dialog = tillDialog();
  dialog?.addEventListener('close', () => clearUp(dialog));
  dialog?.addEventListener('cancel', (event) => {
    // The cancel of a field within it, such as a file's, is no way out.
    if (event.target !== dialog) return;
    event.preventDefault();
    close();
  });
  onBackdrop(dialog, close);
  $('#returnFromCheckout')?.addEventListener('click', close);

  const stay = (): void => closeDialog('outageExitConfirmDialog');
  $('#cancelOutageExit')?.addEventListener('click', stay);
  $('#confirmOutageExit')?.addEventListener('click', exitCheckout);
  onBackdrop(dialogOf('outageExitConfirmDialog'), stay);
}
