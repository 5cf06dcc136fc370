import { scalePosting } from '../../../contract/checkout';
import type { Cents } from '../../../contract/values';
import type { CartTotals } from '../../core/cart-prices/cart';
import { isAbortError } from '../../core/connection-errors';
import type { CurrencyTest } from '../../core/current';
import { $ } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import { setWorking } from '../../ui/working-button';
import { followOrder } from '../cart/present-order';
import { sellerName } from '../ledger/held-sales';
import { renderShiftReceipts } from '../ledger/receipt-list';
import { isPosted } from '../ledger/receipt-rules';
import { openReceipts } from '../ledger/receipt-store';
import { isAcceptedByHost, saveLocalTransaction } from '../ledger/sale';
import { isFinalRefusal, uploadReceipt } from '../ledger/sending';
import { isPolicyPresent, refreshPaymentPolicy, validPaymentPolicy } from '../payment-methods/policy';
import { followRest } from '../payments/cash-rest';
import { nothingDueText } from '../payments/dialog';
import { doubtAbout, isMeant } from '../payments/doubts';
import { renderPaymentMethods } from '../payments/method-rows';
import { setPaymentMessage, updatePaymentDifference } from '../payments/sums';
import { followPrices } from '../payments/told-prices';
import { amountFields, cartTotal, collectPayments, holdAmounts } from '../payments/typed-payments';
import type { CheckoutReceipt, PaymentValidation, ValidPayments } from '../services';
import { regainAuthorization } from '../session/lost-authorization';
import { setMessage } from '../session/message';
import { isShopSilent, whileQueueWaits } from '../session/queue-limit';
import { despiteRenewal } from '../session/request';
import {
  assertCheckoutScope,
  checkoutScopeToken,
  currentCheckoutScope,
  hasAuthorizedDatabaseScope,
  holdTill,
  isShownTill,
  unauthorizedText,
} from '../session/scope';
import { formatMoney } from '../session/shown';
import { loadShiftContext } from '../shifts/shift-context';
import { checkout } from '../state';
import { speakCheckoutTotal } from '../voice/speaking';
import { playPaymentSuccessTone, prepareScanSuccessTone } from '../voice/tones';
import { showChangeDue } from './change-due';
import { aloneWithOrder, endOrder, saleNote, soldBeforeText, takeOutSoldOrder } from './order';
import { buildReceiptUpload } from './upload-body';

/** From "确认收款" to a sale that stands, whatever happens afterwards to network, page or device. */

const texts = {
  wrongAmounts: '请输入正确的付款金额',
  shiftRequired: '还没有开班，没有收款。请先在收银设置里开始收银班次。',
  changed: '订单金额或数量已变化，请核对后重新确认收款。',
  soldElsewhere: '这张订单已在另一个窗口更改或结账，请核对后再收款。',
} as const;

/** Said as it is: nothing has failed. */
class Refusal extends Error {}

/** There is nothing left to pay here. */
class OrderGone extends Error {}

const dialogElement = (): HTMLDialogElement | null => $<HTMLDialogElement>('#outagePaymentDialog');

export async function commitOutagePayment(event: Event): Promise<void> {
  event.preventDefault();
  prepareScanSuccessTone();
  const doubt = checkout.paymentCommitting ? null : doubtAbout(collectPayments());
  if (doubt && !(await isMeant(doubt))) return;
  const key = $<HTMLButtonElement>('#confirmOutagePayment');
  const isBusy = checkout.deletionBusy || checkout.paymentCommitting;
  if (!key || key.disabled || isBusy || checkout.cart.size === 0) return;
  const isSameTill = holdTill();
  let sold: CheckoutReceipt | null = null;
  checkout.paymentCommitting = true;
  holdAmounts(true);
  // Most sales are kept before anybody could see it.
  const telling = window.setTimeout(() => setWorking(key, true), 150);
  try {
    holdToToldPrices();
    const shown = checkout.shownTotals;
    await regainAuthorization();
    // Under a renewed authorization the ways to pay have to be read first.
    const isUnread = hasAuthorizedDatabaseScope() && !validPaymentPolicy(checkout.paymentPolicy);
    const problem = isUnread ? '' : problemWith(collectPayments(shown.total), shown.total);
    if (problem) throw new Refusal(problem);
    sold = await despiteRenewal(() => sell(shown));
  } catch (error) {
    tellFailure(error, isSameTill);
  } finally {
    checkout.paymentCommitting = false;
    holdAmounts(false);
    window.clearTimeout(telling);
    setWorking(key, false);
  }
  if (sold) await finish(sold);
}

/** What is booked is what the customer was told. */
function holdToToldPrices(moment = new Date()): void {
  const news = followPrices(moment);
  if (!news) return;
  if (cartTotal() === 0) throw new OrderGone(nothingDueText);
  followRest(null);
  updatePaymentDifference();
  void speakCheckoutTotal(cartTotal());
  throw new Refusal(news);
}

/** Why the customer can't pay like this; empty when he can. */
function problemWith(payments: PaymentValidation, total: Cents): string {
  if (!hasAuthorizedDatabaseScope()) return unauthorizedText();
  if (!payments.valid) return payments.error || texts.wrongAmounts;
  return payments.paid < total ? `付款不足，还差 ${formatMoney(total - payments.paid)}` : '';
}

async function sell(shown: CartTotals): Promise<CheckoutReceipt> {
  const token = checkoutScopeToken();
  const cartKey = checkout.activeCartKey;
  // They may come while this waits, with an amount that nobody has seen.
  const hadWaysToPay = amountFields().length > 0;
  await knowShift();
  assertCheckoutScope(token);
  const { shiftContext: context } = checkout;
  if (context?.requires_open_shift && !context.shift) throw new Refusal(texts.shiftRequired);
  const mayAnswer = navigator.onLine && !isShopSilent() && !isPolicyPresent();
  if (mayAnswer || !validPaymentPolicy(checkout.paymentPolicy)) await refreshPaymentPolicy();
  assertCheckoutScope(token);
  if (!hadWaysToPay) showWaysToPay();
  return aloneWithOrder(cartKey, async () => {
    followOrder();
    if (checkout.cart.size === 0) throw new OrderGone(texts.soldElsewhere);
    if (await takeOutSoldOrder(cartKey)) throw new OrderGone(soldBeforeText);
    assertCheckoutScope(token);
    return sellOnce(shown, cartKey, token);
  });
}

/** The dialog had opened without them. */
function showWaysToPay(): void {
  renderPaymentMethods();
  updatePaymentDifference();
  if (amountFields().length > 0) throw new Refusal('付款方式已经读到，请核对金额后确认收款。');
}

/** The sale needn't wait for ever to hear which shift it belongs to: the cashier has signed in to one. */
async function knowShift(): Promise<void> {
  if (checkout.shiftContext || !navigator.onLine || checkout.liveAvailable === false) return;
  await whileQueueWaits(() => loadShiftContext()).catch((error: unknown) => {
    if (isAbortError(error)) throw error;
  });
}

async function sellOnce(shown: CartTotals, cartKey: string, token: string): Promise<CheckoutReceipt> {
  // One moment for all prices: else an offer that ends now would leave lines that don't add up.
  const moment = new Date();
  holdToToldPrices(moment);
  const totals = checkout.shownTotals;
  if (totals.total !== shown.total || totals.quantity !== shown.quantity) throw new Error(texts.changed);
  const payments = collectPayments(totals.total);
  const problem = problemWith(payments, totals.total);
  if (problem || !payments.valid) throw new Error(problem);
  const receipt = receiptOf(totals, payments, moment);
  assertCheckoutScope(token);
  try {
    await saveLocalTransaction(receipt, saleNote(cartKey, receipt.payload.receipt_number, receipt.client_receipt_id));
  } catch (error) {
    if (!isAcceptedByHost(error)) throw error;
  }
  endOrder(cartKey);
  return receipt;
}

function receiptOf(totals: CartTotals, payments: ValidPayments, moment: Date): CheckoutReceipt {
  const scope = currentCheckoutScope();
  const { account_key, resource_id, device_id, permission_version, lease_id } = scope;
  const payload = buildReceiptUpload(payments.cash, payments.paid - payments.cash, payments.payments, moment);
  const change = payments.paid - totals.total;
  return {
    client_receipt_id: payload.client_receipt_id,
    account_key,
    seller_name: sellerName(),
    store_id: checkout.catalog?.store_id || scope.store_id,
    resource_id,
    device_id,
    permission_version,
    lease_id,
    created_at: payload.created_at,
    item_count: totals.quantity,
    total_cents: totals.total,
    cash_paid_cents: payments.cash,
    transfer_paid_cents: payments.paid - payments.cash,
    payments: payments.payments,
    received_cents: payments.paid - payments.fiado - change,
    fiado_cents: payments.fiado,
    change_cents: change,
    status: 'pending',
    auto_post: true,
    scale_posting_contract: scalePosting.contract,
    receipt_print_context:
      window.VarnoCheckoutReceipt?.identity(checkout.mobileRegister, checkout.shiftContext, scope) ?? {},
    payload,
  };
}

function tellFailure(error: unknown, isSameTill: CurrencyTest): void {
  // Whoever is signed in now hasn't pressed anything.
  if (!isSameTill()) return;
  if (error instanceof OrderGone) {
    dialogElement()?.close();
    setMessage(error.message, 'error');
  } else if (error instanceof Refusal) setPaymentMessage(error.message);
  else {
    if (!validPaymentPolicy(checkout.paymentPolicy)) {
      renderPaymentMethods();
      updatePaymentDifference();
    }
    setPaymentMessage(`保存失败：${reasonOf(error)}`);
  }
}

/** What the browser says in English. */
const browserFailures: Partial<Record<string, string>> = {
  QuotaExceededError: '这台设备的存储空间已满，请清理后再收款。',
  TimeoutError: '另一个窗口正在为这张订单收款，请到那个窗口完成。',
};

const reasonOf = (error: unknown): string =>
  (error instanceof DOMException && browserFailures[error.name]) || errorMessage(error);

let lastSold: CheckoutReceipt | null = null;

/** The sale stands. The next customer's order may begin while it is printed and sent. */
async function finish(receipt: CheckoutReceipt): Promise<void> {
  lastSold = receipt;
  const isSameTill = holdTill();
  dialogElement()?.close();
  if (!isShownTill()) return;
  playPaymentSuccessTone();
  setMessage(sumsOf(receipt), 'success');
  showChangeDue(receipt);
  window.setTimeout(() => print(receipt, isSameTill));
  const isWithoutLine = !navigator.onLine;
  await untilQuiet();
  // On a slow line it is long on its way: whoever looks for it mustn't sell it again.
  renderShiftReceipts().catch(() => {});

  const waitsForLine = isWithoutLine && (await hasOlderWaiting(receipt));
  const outcome = waitsForLine ? keptHere : await outcomeOf(receipt);
  if (!isSameTill()) return;
  // Nobody may read the change of the customer before.
  if (checkout.cart.size === 0 && lastSold === receipt) setMessage(sumsOf(receipt) + outcome.text, outcome.kind);
  await Promise.allSettled([renderShiftReceipts(), loadShiftContext()]);
}

/** The next customer's first article goes before what is left to do for the last one. */
const untilQuiet = (): Promise<unknown> =>
  new Promise((resolve) =>
    'requestIdleCallback' in window ? requestIdleCallback(resolve, { timeout: 300 }) : setTimeout(resolve, 100),
  );

function sumsOf({ cash_paid_cents, transfer_paid_cents, fiado_cents, change_cents }: CheckoutReceipt): string {
  const credit = fiado_cents ? `，其中赊账 ${formatMoney(fiado_cents)}` : '';
  return `已收款 ${formatMoney(cash_paid_cents + transfer_paid_cents)}${credit}，找零 ${formatMoney(change_cents)}。`;
}

interface Outcome {
  text: string;
  kind: 'success' | 'error' | 'info';
}

const keptHere: Outcome = { text: '记录已保存在本机，恢复连接后会自动上传并尝试入账。', kind: 'success' };

/**
 * What was sold without a line is sent in its turn once there is one, the oldest first. The shop's own computer needs none:
 * there nothing waits.
 */
const hasOlderWaiting = async ({ created_at }: CheckoutReceipt): Promise<boolean> =>
  (await openReceipts().catch(() => [])).some(
    (other) => other.status === 'pending' && !other.upload_refused && other.created_at < created_at,
  );

async function outcomeOf(receipt: CheckoutReceipt): Promise<Outcome> {
  try {
    const sent = await uploadReceipt(receipt);
    const { pos_register, pos_receipt_number } = sent;
    if (!isPosted(sent)) return { text: '单据已上传，稍后自动入账。', kind: 'success' };
    return { text: `已入账：${pos_register} 号台，单号 ${pos_receipt_number}。`, kind: 'success' };
  } catch (error) {
    // The line is fine, and the sale waits for its shift until somebody does something about that.
    if (error instanceof Error && isFinalRefusal(error.cause)) {
      return { text: `记录已保存在本机，还不能上传：${errorMessage(error)}`, kind: 'info' };
    }
    if (!isFinalRefusal(error)) return keptHere;
    return { text: `门店没有接受这张单据：${errorMessage(error)}`, kind: 'error' };
  }
}

function print(receipt: CheckoutReceipt, isSameTill: CurrencyTest): void {
  try {
    if (!isSameTill()) throw new Error('账号或商品数据库已切换');
    window.VarnoCheckoutReceipt?.afterSaved(receipt);
  } catch (error) {
    services.notice(`收款已保存，小票没有打印：${errorMessage(error)}`, true);
  }
}
