/*
 * Draws the receipt list: unsettled sales of earlier shifts first, then those of the present
 * shift, with the refused ones on top. `renderShiftReceipts` reads the stored sales, puts them
 * into `checkout.receiptRows` and marks the settings key with the number that need attention. Each
 * row carries its index in that array, which is how the detail dialog finds its sale, so rows and
 * array have to be replaced together.
 */
import type { CurrencyTest } from '../../core/current';
import { $, html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { type IconName, icon } from '../../ui/look/icons';
import type { CheckoutReceipt } from '../services';
import { receiptInCurrentShift } from '../session/belonging';
import { assertCheckoutScope, checkoutScopeToken, currentCheckoutScope } from '../session/scope';
import { formatCheckoutTime, formatMoney } from '../session/shown';
import { checkout } from '../state';
import { isDone, receiptItemCount, receiptStatusLabel, receiptTotalCents } from './receipt-rules';
import { newestOfShift, openReceipts } from './receipt-store';
import { isOfThisTill } from './sending';

/** What this shift has sold, and whatever of earlier ones the shop doesn't have yet: that stays until it is settled. */

const mostOfShift = 20;

export const unknownNumber = '暂无单号';

/** New rights in the middle of a shift don't end it. */
export const isOfThisShift = (receipt: CheckoutReceipt): boolean =>
  receiptInCurrentShift({ ...receipt, permission_version: currentCheckoutScope().permission_version });

export async function renderShiftReceipts(isWanted: CurrencyTest = () => true): Promise<void> {
  const list = $('#outageReceiptList');
  if (!list) return;
  // Taken before the reading and checked after it, so that sales read for one scope aren't put on
  // the screen of another.
  const token = checkoutScopeToken();
  const shift = checkout.cashierEntry?.shift.id;
  // Without a shift there is nothing to ask for, and the list may still show open sales from
  // earlier.
  const [open, newest] = await Promise.all([openReceipts(), shift ? newestOfShift(shift, mostOfShift) : []]);
  assertCheckoutScope(token);
  if (!isWanted()) return;
  const earlier = open.filter((receipt) => isOfThisTill(receipt) && !isOfThisShift(receipt));
  const refused = open.filter((receipt) => receipt.upload_refused && isOfThisShift(receipt));
  // A refused sale is open and may also be among the newest; without this set it would be listed
  // twice.
  const isRefused = new Set(refused.map((receipt) => receipt.client_receipt_id));
  // However many were sold since, somebody has to look at those.
  const others = newest.filter((receipt) => isOfThisShift(receipt) && !isRefused.has(receipt.client_receipt_id));
  // The newest come out of the store with the oldest first; reversed, the last sale stands
  // directly below the refused ones.
  const present = [...refused, ...others.reverse()];
  // Has to be read before the rows are replaced, since the index means something only in the old
  // array.
  const selected = checkout.receiptRows[checkout.selectedReceiptIndex ?? -1]?.client_receipt_id;
  checkout.receiptRows = [...earlier, ...present];
  // Whoever looks at one of them mustn't settle another that has taken its place.
  checkout.selectedReceiptIndex = checkout.receiptRows.findIndex((row) => row.client_receipt_id === selected);
  // Numbered across both groups before they are cut apart: with 2 earlier sales, the first of this
  // shift has index 2, as in `receiptRows`.
  const rows = checkout.receiptRows.map(receiptRow);
  setHtml(
    list,
    html`${earlier.length > 0 && html`<h3>以前班次还没有入账的收银</h3>`}${rows.slice(0, earlier.length)}
      ${earlier.length > 0 && html`<h3>本次班次</h3>`}${rows.slice(earlier.length)}
      ${present.length === 0 && html`<p class="outage-empty">本次班次暂无收银记录</p>`}`,
  );
  // Sales of this shift that merely wait aren't counted: 2 earlier, 1 refused and 5 waiting give
  // 3.
  markUnsettled(earlier.length + refused.length);
}

/** On the key that leads to the list. */
function markUnsettled(count: number): void {
  const key = $('#openOutageSettings');
  if (count > 0) key?.setAttribute('data-unsettled', String(count));
  else key?.removeAttribute('data-unsettled');
}

function receiptRow(receipt: CheckoutReceipt, index: number): Markup {
  const { payload, created_at } = receipt;
  return html`<button type="button" class="outage-receipt" data-outage-receipt="${index}">
    <b>${receipt.pos_receipt_number || payload.receipt_number || unknownNumber}</b>
    <strong>${formatMoney(receiptTotalCents(receipt))}</strong>
    <small>${formatCheckoutTime(created_at || payload.created_at)} · <span>数量：${receiptItemCount(receipt)}</span></small>
    ${stateTag(receipt)}
  </button>`;
}

function stateTag(receipt: CheckoutReceipt): Markup {
  const [kind, sign] = stateLook(receipt);
  return html`<span class="state ${kind}">${rawHtml(icon(sign, 'small'))}${receiptStatusLabel(receipt)}</span>`;
}

/**
 * Done is asked first, because a refused sale that was entered by hand keeps its `upload_refused`
 * and would otherwise still look bad.
 */
function stateLook(receipt: CheckoutReceipt): [kind: string, sign: IconName] {
  if (isDone(receipt)) return ['ok', 'check'];
  return receipt.upload_refused ? ['bad', 'warn'] : ['wait', 'history'];
}
