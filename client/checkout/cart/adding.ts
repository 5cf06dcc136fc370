import { calculateLinePromotion } from '../../core/cart-prices/line';
import { $ } from '../../core/dom';
import type { CheckoutCartLine } from '../services';
import { isCartLocked } from '../session/busy';
import { restoreEntryKeyboard } from '../session/entry-field';
import { clearMessage, setMessage } from '../session/message';
import { currentReceiptNumber } from '../session/receipt-number';
import { formatMoney } from '../session/shown';
import { toCents } from '../session/typed-money';
import { checkout } from '../state';
import { playScanSuccessTone } from '../voice/tones';
import { renderCart, revealCartLine } from './drawing';
import { isPresentOrder } from './present-order';
import { type CartRecord, cartLineKey, defaultManualItemName, defaultProductName } from './records';

const lockedText = '正在收款或删除商品，这件商品没有加入。请先完成，再重新加入。';

const mostAdded = 9999;

/** Null when it can't be added now; the cashier has been told why. */
export function addCartLine(record: CartRecord, quantity = 1): CheckoutCartLine | null {
  if (!Number.isInteger(quantity) || quantity < 1 || quantity > mostAdded) return null;
  if (isCartLocked()) {
    const payment = $('#outagePaymentMessage');
    if (payment) payment.textContent = lockedText;
    setMessage(lockedText, 'error');
    return null;
  }
  // What was found belongs to the shop that it was found in.
  if (!isPresentOrder()) return null;

  const id = cartLineKey(record);
  const old = checkout.cart.get(id);
  const line = lineOf(record, id, (old?.quantity ?? 0) + quantity);
  const update = old ? priceUpdate(old, line) : '';
  // The line that was added to stands last, and so on top of the list.
  checkout.cart.delete(id);
  checkout.cart.set(id, line);
  checkout.selectedId = id;
  // Windows that are both about to sell this order see by its number that it is one.
  currentReceiptNumber();
  if (update) setMessage(update);
  else clearMessage();
  // Why the camera didn't open no longer matters: the product came another way.
  $('#outageCameraStatus')?.classList.add('hidden');
  renderCart();
  revealCartLine(id);
  playScanSuccessTone();
  return { ...line };
}

const lineOf = (record: CartRecord, id: string, quantity: number): CheckoutCartLine => ({
  id,
  barcode: record.barcode ?? '',
  name: record.name || defaultProductName,
  specification: record.specification ?? '',
  unit: record.unit ?? '',
  unit_price_cents: record.unit_price_cents,
  promotion_rules: structuredClone([...(record.promotion_rules ?? [])]),
  source: record.source || 'backup',
  scale_barcode: record.scale_barcode ?? '',
  quantity,
});

const quoted = ['name', 'specification', 'unit', 'unit_price_cents', 'promotion_rules', 'scale_barcode'] as const;

/** What changed for the pieces that were in the cart already; empty when nothing did. */
function priceUpdate(old: CheckoutCartLine, line: CheckoutCartLine): string {
  if (quoted.every((field) => JSON.stringify(old[field]) === JSON.stringify(line[field]))) return '';
  const now = new Date();
  const { quantity } = old;
  const [before, after] = [old, { ...line, quantity }].map((one) => calculateLinePromotion(one, now).total);
  return `${line.name} 报价已更新：原有 ${quantity} 件 ${formatMoney(before)}，现为 ${formatMoney(after)}。`;
}

/** No product may cost more: what is higher is a barcode. */
const highestCents = 99_999_999_999;
const shortestBarcode = 8;

/** It still stands in the field when the cashier goes straight to the key. A shorter one was a price, entered as a code. */
const isMissingCode = (typed: string): boolean => typed.length >= shortestBarcode && typed === checkout.missingCode;

/** What has no barcode is sold at the price that was typed. */
export function addNoBarcodeItemFromEntry(): boolean {
  const field = $<HTMLInputElement>('#outageBarcodeInput');
  const typed = field?.value.trim() ?? '';
  const unit_price_cents = toCents(typed);
  if (!(unit_price_cents > 0 && unit_price_cents <= highestCents) || isMissingCode(typed)) {
    setMessage('请先输入这件商品的价格，再按“无条码商品”。', 'error');
    restoreEntryKeyboard();
    field?.focus();
    field?.select();
    return false;
  }
  if (!addCartLine({ name: defaultManualItemName, unit_price_cents, source: 'manual' })) return false;
  if (field) field.value = '';
  field?.blur();
  return true;
}
