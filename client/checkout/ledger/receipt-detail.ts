/*
 * Shows one sale from the receipt list in a dialog, with its lines, payments and state, and
 * carries out the two keys that confirm its entry or mark it as entered by hand. Dialog and list
 * share `checkout.receiptRows` and `checkout.selectedReceiptIndex`: opening a detail stores the
 * index, and the keys find their sale through it. Both keys run through `settle`, which asks, does
 * the work, redraws the list and then shows the same sale anew, found by its id because its row
 * may have moved.
 */
import { type CheckoutReceiptLine, scalePosting } from '../../../contract/checkout';
import { isAbortError } from '../../core/connection-errors';
import { $, html, type Markup, rawHtml, setHtml, setOptionalTextContent } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { withoutVendorNames } from '../../core/values/vendor-names';
import { quantity } from '../../ui/numbers/amounts';
import { isPaymentMethod, paymentLabel } from '../payment-methods/catalogue';
import { receiptPaymentEntries } from '../payments/ledger-rows';
import type { CheckoutReceipt, PaymentEntry } from '../services';
import { formatCheckoutTime, formatMoney } from '../session/shown';
import { checkout } from '../state';
import { settleReceipt } from './native-ledger';
import { renderShiftReceipts, unknownNumber } from './receipt-list';
import { canAutoPostReceipt, isDone, receiptItemCount, receiptStatusLabel, receiptTotalCents } from './receipt-rules';
import { changeReceipt } from './receipt-store';
import { isOfThisTill, uploadReceipt } from './sending';

/** One sale with all that was sold and paid, and the keys to bring it into the shop's books. */

const dialogElement = (): HTMLDialogElement | null => $<HTMLDialogElement>('#outageReceiptDetailDialog');
const postKey = (): HTMLButtonElement | null => $<HTMLButtonElement>('#postOutageReceipt');
const settleKey = (): HTMLButtonElement | null => $<HTMLButtonElement>('#settleOutageReceipt');
/**
 * With nothing selected the index becomes -1, which no row has, so the answer is undefined. The
 * list also stores -1 itself once the selected sale has dropped out of it.
 */
const selectedReceipt = (): CheckoutReceipt | undefined => checkout.receiptRows[checkout.selectedReceiptIndex ?? -1];
const numberOf = ({ payload }: CheckoutReceipt): string => payload.receipt_number || unknownNumber;

/** Answers whether it opened. */
export function openReceiptDetail(index: number): boolean {
  const [receipt, dialog] = [checkout.receiptRows[index], dialogElement()];
  // This stands before the selection is changed: a call that answers false leaves the earlier
  // selection and the dialog's text as they were.
  if (!receipt || !dialog || !isOfThisTill(receipt)) return false;
  checkout.selectedReceiptIndex = index;
  // A sale that isn't entered yet may have no register of its own; then the one this device is
  // connected to is shown.
  const register = receipt.pos_register || checkout.mobileRegister?.register_code || '待连接';
  setOptionalTextContent('outageReceiptDetailTitle', `销售单号：${numberOf(receipt)}`);
  setOptionalTextContent('outageReceiptDetailRegister', register);
  setOptionalTextContent('outageReceiptDetailPosNumber', receipt.pos_receipt_number || '尚未入账');
  setOptionalTextContent(
    'outageReceiptDetailTime',
    formatCheckoutTime(receipt.created_at || receipt.payload.created_at),
  );
  setOptionalTextContent('outageReceiptDetailQuantity', `${receiptItemCount(receipt)} 件`);
  setOptionalTextContent('outageReceiptDetailAmount', formatMoney(receiptTotalCents(receipt)));
  setHtml($('#outageReceiptDetailItems'), html`${itemsOf(receipt)}${paymentsOf(receipt)}`);
  showState(receipt);
  window.VarnoCheckoutReceipt?.mountDetail(dialog, receipt, () => isOfThisTill(receipt));
  // `settle` comes back here with the dialog still open; then its content is replaced and it isn't
  // opened a second time.
  if (!dialog.open) dialog.showModal();
  return true;
}

/**
 * A reason stands behind the label only while the sale isn't done, so an old posting error doesn't
 * show beside one that was settled by hand.
 */
function showState(receipt: CheckoutReceipt): void {
  setOptionalTextContent(
    'outageReceiptPostingStatus',
    receiptStatusLabel(receipt) + (isDone(receipt) ? '' : reasonOf(receipt)),
  );
  const [post, settle] = [postKey(), settleKey()];
  if (post) {
    post.hidden = isDone(receipt);
    post.textContent = receipt.auto_post ? '重试入账' : '确认入账';
  }
  // Entering by hand is offered just for a sale that was refused and isn't done; one that merely
  // waits can still get into the books by being sent.
  if (settle) settle.hidden = isDone(receipt) || !receipt.upload_refused;
}

/**
 * The scale notice goes before a stored error, because such a sale isn't entered by itself until
 * somebody confirms it.
 */
function reasonOf(receipt: CheckoutReceipt): string {
  if (!canAutoPostReceipt(receipt)) return '。单据里有旧版秤签商品，请核对金额后确认入账。';
  return receipt.posting_error ? `：${withoutVendorNames(receipt.posting_error)}` : '';
}

/**
 * Rounding mends what binary fractions leave behind: "19.99" times 100 gives 1998.9999999999998,
 * which becomes 1999 cents.
 */
const inMoney = (amount: string): string => formatMoney(Math.round(Number(amount) * 100));

const itemsOf = ({ payload }: CheckoutReceipt): Markup =>
  payload.items?.length ? html`${payload.items.map(itemBlock)}` : html`<p class="outage-empty">尚无商品明细</p>`;

/**
 * Specification and unit are joined with empty ones left out: "1" and "kg" give "1 kg", a missing
 * specification just "kg", and with neither there is no separator after the name.
 */
function itemBlock(item: CheckoutReceiptLine): Markup {
  const specification = item.specification && (window.VarnoStoredDecimal?.(item.specification) ?? item.specification);
  const size = [specification, item.unit].filter(Boolean).join(' ');
  return html`<section class="outage-receipt-item">
    <b>${item.name || '未命名商品'}${size && ` · ${size}`}</b>
    <strong>小计 ${inMoney(item.line_total)}</strong>
    <span>${item.barcode ? `条码 ${item.barcode}` : '无条码商品'}</span>
    <span>数量 ${item.quantity} × 单价 ${inMoney(item.unit_price)}</span>
    ${item.promotion_info && html`<span>优惠：${item.promotion_info}</span>`}
    ${Number(item.discount_amount) > 0 && html`<span>已优惠 ${inMoney(item.discount_amount)}</span>`}
  </section>`;
}

/**
 * A receipt whose payments can't be read still opens: the error's text takes the place of the
 * payments, and the lines above stay visible.
 */
function paymentsOf(receipt: CheckoutReceipt): Markup | null {
  try {
    const payments = receiptPaymentEntries(receipt);
    return (
      payments && html`<section class="outage-receipt-payments"><h3>付款方式</h3>${payments.map(paymentLine)}</section>`
    );
  } catch (error) {
    return html`<p class="outage-receipt-payments">${errorMessage(error)}</p>`;
  }
}

/**
 * `amount_minor` is in hundredths of the currency that was handed over, so 1000 with the method
 * `dollars` means 10 dollars. The value after the equals sign is the stored `equivalent_cents`; it
 * isn't worked out from the rate here. Without one, `amount_minor` itself is shown as the amount.
 */
function paymentLine(payment: PaymentEntry): Markup {
  const { method, amount_minor, exchange_rate, equivalent_cents, customer_ref } = payment;
  const given = quantity(amount_minor / 100, { atLeast: 2, atMost: 2 });
  const dollars = method === 'dollars' && `US$ ${given} × ${quantity(Number(exchange_rate), { atMost: 4 })} = `;
  return html`<p>${rawHtml(window.VarnoPaymentIcons?.html(method) ?? '')}${
    isPaymentMethod(method) ? paymentLabel(method) : method
  }：${dollars}${formatMoney(equivalent_cents ?? amount_minor)}${method === 'fiado' && ` · 顾客 ${customer_ref}（待收款）`}</p>`;
}

/** The cashier has looked at it: from now on it is sent and entered like any other. */
export const confirmReceiptPosting = (): Promise<void> =>
  settle(
    postKey(),
    (receipt) => ({
      icon: '账',
      title: '确认入账？',
      message: `单据 ${numberOf(receipt)}，金额 ${formatMoney(receiptTotalCents(receipt))}，将记入门店的销售和库存。`,
      confirmText: '确认入账',
    }),
    async (receipt) => {
      // The change is made to what is stored now, not to the copy on the screen. A sale that this
      // device hasn't stored, known from the host's ledger alone, starts from the shown copy. The
      // contract is set along with `auto_post`, since without it `canAutoPostReceipt` would go on
      // refusing weighed goods.
      const confirmed = await changeReceipt(receipt.client_receipt_id, (kept = receipt) => ({
        ...kept,
        auto_post: true,
        scale_posting_contract: scalePosting.contract,
      }));
      // Sends what was just written, with both marks set, rather than the receipt the question was
      // asked about.
      await uploadReceipt(confirmed);
    },
  );

/** The shop never takes it as it is: somebody has entered it by hand. */
export const settleByHand = (): Promise<void> =>
  settle(
    settleKey(),
    (receipt) => ({
      icon: '核',
      title: '这笔收银已在店里补录？',
      message: `单据 ${numberOf(receipt)}，金额 ${formatMoney(receiptTotalCents(receipt))}。确认后不再上传，也不再提醒。`,
      confirmText: '已补录',
      focusCancel: true,
    }),
    settleReceipt,
  );

/**
 * The sale is fixed before the question is put, so `work` gets the one that the message named,
 * even if the list is redrawn while the dialog waits.
 */
async function settle(
  key: HTMLButtonElement | null,
  question: (receipt: CheckoutReceipt) => object,
  work: (receipt: CheckoutReceipt) => Promise<void>,
): Promise<void> {
  const receipt = selectedReceipt();
  if (!receipt || !key || key.disabled) return;
  // Where the page has no confirm dialog the answer is undefined, which counts as a no.
  if (!(await window.LumatraDialog?.confirm(question(receipt)))) return;
  key.disabled = true;
  let failure = '';
  try {
    await work(receipt);
  } catch (error) {
    // An aborted request isn't shown as a failure; the key is released all the same.
    if (!isAbortError(error)) failure = errorMessage(error);
  } finally {
    key.disabled = false;
  }
  // Done after failures too, since part of the work may have been stored. If the redrawing itself
  // fails, the old rows stay and the steps below go on with them.
  await renderShiftReceipts().catch(() => {});
  const index = checkout.receiptRows.findIndex((row) => row.client_receipt_id === receipt.client_receipt_id);
  // No selection counts as still looking at this sale: an earlier shift's sale leaves the list
  // once it is entered, and its dialog has to be closed below.
  const looksAtOther = (selectedReceipt() ?? receipt).client_receipt_id !== receipt.client_receipt_id;
  if (!dialogElement()?.open || looksAtOther) return;
  if (index >= 0) openReceiptDetail(index);
  else dialogElement()?.close();
  // Comes last because opening the detail anew writes the status line and would wipe the failure
  // out.
  if (failure) setOptionalTextContent('outageReceiptPostingStatus', withoutVendorNames(failure));
}
