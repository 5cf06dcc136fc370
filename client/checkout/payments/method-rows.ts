/*
 * Draws the payment grid from the policy in `checkout`: a row with a masked amount field for each
 * enabled method, or a notice when there is no usable policy or nothing is enabled. The
 * missing-policy notice carries a key that reads the policy again and then redraws the grid. Other
 * modules find the fields by the ids and data attributes set here.
 */
import type { PaymentMethod } from '../../../contract/checkout';
import { isAbortError } from '../../core/connection-errors';
import { $, html, setHtml } from '../../core/dom';
import { maskAmount } from '../../ui/masked-input/masked-amount';
import { setWorking } from '../../ui/working-button';
import { paymentLabel } from '../payment-methods/catalogue';
import { paymentIcon } from '../payment-methods/icons';
import { enabledMethods, methodOrder } from '../payment-methods/order';
import { noPolicyText, paymentPolicyErrorText, refreshPaymentPolicy } from '../payment-methods/policy';
import { despiteRenewal } from '../session/request';
import { holdTill } from '../session/scope';
import { checkout } from '../state';
import { suggestCash } from './cash-rest';
import { updatePaymentDifference } from './sums';
import { cartTotal, countingPolicy, paymentGrid } from './typed-payments';

/** One row for each way to pay that the shop takes. */

const largestAmount = 99_999_999_999;

/** Draws the rows anew: the customer pays in cash until the cashier says otherwise. */
export function renderPaymentMethods(total = cartTotal()): void {
  const grid = paymentGrid();
  if (!grid) return;
  // Whatever was typed goes with the old rows.
  grid.replaceChildren();
  const policy = countingPolicy();
  if (!policy) {
    grid.append(missingPolicyNotice());
    return;
  }
  // Only a warning: the rows are still drawn below it.
  if (checkout.paymentPolicyWarning) grid.append(notice('status', '本机缓存未保存', checkout.paymentPolicyWarning));
  const enabled = enabledMethods(policy);
  // There is no early return here; the loop below simply finds no method to draw.
  if (enabled.length === 0) {
    grid.append(notice('alert', '没有启用任何付款方式', '请店主在“团队 → 收银员 → 付款方式”里启用，再重新结账。'));
  }
  // `methodOrder` decides the sequence and `enabled` decides which methods appear.
  for (const code of methodOrder(policy)) if (enabled.includes(code)) grid.append(methodRow(code));
  suggestCash(total);
}

function notice(role: 'status' | 'alert', title: string, text: string): HTMLElement {
  const box = document.createElement('div');
  box.className = 'outage-payment-notice';
  box.role = role;
  setHtml(box, html`<b>${title}</b><p>${text}</p>`);
  return box;
}

const readAgainText = '重新读取付款设置';

function missingPolicyNotice(): HTMLElement {
  const box = notice('alert', '现在不能收款', checkout.paymentPolicyError || noPolicyText);
  const key = document.createElement('button');
  key.type = 'button';
  key.className = 'key';
  key.textContent = readAgainText;
  key.addEventListener('click', () => void readAgain(box, key));
  box.append(key);
  return box;
}

/**
 * On success the redraw replaces the notice together with its key, so only a failure has to put
 * the key's text and state back.
 */
async function readAgain(box: HTMLElement, key: HTMLButtonElement): Promise<void> {
  const isSameTill = holdTill();
  setWorking(key, true);
  key.textContent = '正在读取付款设置…';
  try {
    await despiteRenewal(() => refreshPaymentPolicy(), isSameTill);
    // The cashier may have closed the dialog, or the till may have changed, while the policy was
    // being read.
    if (!isSameTill() || !$('#outagePaymentDialog[open]')) return;
    renderPaymentMethods();
    // The new rows hold other amounts than the old ones, so the sums have to be taken again.
    updatePaymentDifference();
  } catch (error) {
    if (isAbortError(error) || !isSameTill()) return;
    const text = box.querySelector('p');
    if (text) text.textContent = paymentPolicyErrorText(error);
    key.textContent = readAgainText;
    setWorking(key, false);
  }
}

function methodRow(code: PaymentMethod): HTMLElement {
  const row = document.createElement('div');
  row.className = 'outage-method-row';
  row.dataset.method = code;
  // Ties the label to its input. The grid's click handler relies on this, as it reaches the amount
  // through `label.control`.
  const id = `outagePayment-${code}`;
  // A label such as "A · B" gives a name and a smaller second line; without the separator there is
  // just the name.
  const [name, spanish] = paymentLabel(code).split(' · ');
  // `data-payment-method` is what marks an input as an amount: `amountFields` collects by it and
  // `typedPayments` reads the method from it. The rate and customer fields lack it, so they are
  // never counted as money.
  setHtml(
    row,
    html`<label for="${id}"><span class="outage-method-name"><b>${name}</b>${
      spanish && html`<span class="visually-hidden"> · </span><small>${spanish}</small>`
    }</span></label>
    <span class="box"><input id="${id}" data-payment-method="${code}" placeholder="0" enterkeyhint="go"
      aria-label="${paymentLabel(code)} 金额"></span>
    ${code === 'dollars' && rateField}${code === 'fiado' && customerField}`,
  );
  row.querySelector('label')?.prepend(paymentIcon(code));
  for (const field of row.querySelectorAll<HTMLInputElement>('[data-payment-method]')) {
    maskAmount(field, { max: largestAmount });
  }
  // Only the dollar row has this field; for other rows the loop does nothing. A rate may have four
  // decimals.
  for (const rate of row.querySelectorAll<HTMLInputElement>('#outageDollarRate')) {
    maskAmount(rate, { decimals: 4, max: 99_999_999 });
  }
  // A scanned card may name the customer, but its Enter doesn't confirm the sale. After that it is the next one's article.
  row.querySelector('#outageFiadoCustomer')?.addEventListener('varno:scan', (event) => {
    if (!checkout.paymentCommitting) event.preventDefault();
  });
  return row;
}

/**
 * Standing below `methodRow` is fine as long as no row is drawn while the module is still loading.
 */
const rateField = html`<span class="box"><input id="outageDollarRate" enterkeyhint="go"
  aria-label="美元汇率" placeholder="1 美元合多少比索"></span>`;
const customerField = html`<span class="box"><input id="outageFiadoCustomer" type="text" maxlength="128" autocomplete="off"
  enterkeyhint="go" aria-label="顾客姓名或编号" placeholder="顾客姓名或编号"></span>`;
