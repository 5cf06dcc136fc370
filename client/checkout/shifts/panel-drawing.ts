/*
 * Draws the shift panel from `checkout.shiftContext` and the signed-in cashier. Without a context
 * both forms are hidden; with an open shift the closing form and the totals appear; with a context
 * but no shift the opening form does. Two values outlive a single drawing: the result of the last
 * closing and the amount last filled in as the count. The code that opens and closes shifts reads
 * the forms through the field helpers here, and stores a closing result before it draws the panel
 * again.
 */
import type { PaymentMethodTotal } from '../../../contract/checkout';
import type { Cents } from '../../../contract/values';
import { $, html, rawHtml, setHtml, setOptionalFormValue, setOptionalTextContent } from '../../core/dom';
import { quantity } from '../../ui/numbers/amounts';
import { methods } from '../payment-methods/catalogue';
import type { CheckoutShiftContext } from '../services';
import { shiftMatchesScope } from '../session/belonging';
import { formatCheckoutTime, formatMoney, renderMoney } from '../session/shown';
import { toCents } from '../session/typed-money';
import { checkout } from '../state';
import { showWhetherShiftIsOpen } from './present-shift';

/** Of phones and computers that nobody has numbered. */
export const usualRegister = '98';

type ShownShift = NonNullable<CheckoutShiftContext['shift']>;

const openForm = (): HTMLFormElement | null => $<HTMLFormElement>('#outageShiftOpenForm');
const closeForm = (): HTMLFormElement | null => $<HTMLFormElement>('#outageShiftCloseForm');
export const openingField = (name: 'opening_cash' | 'register_code'): HTMLInputElement | null =>
  $<HTMLInputElement>(`#outageShiftOpenForm [name="${name}"]`);
export const closingField = (name: 'counted_cash' | 'notes'): HTMLInputElement | null =>
  $<HTMLInputElement>(`#outageShiftCloseForm [name="${name}"]`);

/**
 * A later message without `isBad` also removes the mark of an earlier bad one.
 */
export function tellShift(text: string, isBad = false): void {
  setOptionalTextContent('outageShiftMessage', text);
  $('#outageShiftMessage')?.classList.toggle('bad', isBad);
}

/**
 * An empty text means there is no result to show, and `showNoShift` then falls back to its hint.
 */
let closingResult = { text: '', isShort: false };

/** What the count came to stays on the screen until the panel is left, whatever is read meanwhile. */
export function keepClosingResult(text: string, isShort = false): void {
  closingResult = { text, isShort };
}

/**
 * The cashier is named when the shift in her entry matches the present scope. Otherwise the panel
 * says that nobody has signed in, even though an entry may still be there.
 */
function shiftIdentityLine(): { cashier: string; device: string } {
  const entry = checkout.cashierEntry;
  const cashier = shiftMatchesScope(entry?.shift) ? entry?.cashier : undefined;
  return {
    cashier: cashier ? `${cashier.number} · ${cashier.name}` : '尚未登录收银员',
    device: checkout.mobileRegister?.device_name || '设备名称待连接核对',
  };
}

export function renderShiftPanel(): void {
  showWhetherShiftIsOpen();
  const { cashier, device } = shiftIdentityLine();
  setOptionalTextContent('outageShiftCashier', cashier);
  setOptionalTextContent('outageShiftDevice', device);
  const context = checkout.shiftContext;
  const shift = context?.shift;
  // A missing context and a context without a shift are different cases: the first hides both
  // forms, the second offers to open a shift.
  showForms(shift ? 'close' : context ? 'open' : null);
  if (!context) showState('unavailable', '班次不可用');
  else if (shift) showOpenShift(shift);
  else showNoShift(context.requires_open_shift === true);
}

function showForms(shown: 'open' | 'close' | null): void {
  const [open, close] = [openForm(), closeForm()];
  if (open) open.hidden = shown !== 'open';
  if (close) close.hidden = shown !== 'close';
}

function showState(kind: 'unavailable' | 'open' | 'required' | 'idle', text: string): void {
  const badge = $('#outageShiftState');
  if (!badge) return;
  badge.className = `outage-shift-state ${kind}`;
  badge.textContent = text;
}

function showNoShift(isRequired: boolean): void {
  showState(isRequired ? 'required' : 'idle', isRequired ? '需要先开班' : '未开班');
  // Empty codes are passed over like missing ones: first the code from the staff record, then that
  // of this device, then the usual one.
  const code = checkout.shiftContext?.staff?.register_code || checkout.mobileRegister?.register_code || usualRegister;
  setOptionalFormValue(openForm(), 'register_code', code);
  const next = isRequired
    ? '收银员要先开班才能收银。数好备用金，填写后开始班次。'
    : '店主和店长可以直接收银；开班后可以核对备用金、现金收款、其他已收款合计、赊账与差额。';
  // The kept result goes before the hint, so a redraw after closing doesn't wipe out what the
  // count came to. Its bad mark goes with it, and is false whenever the text has been emptied.
  tellShift(closingResult.text || next, closingResult.isShort);
}

function showOpenShift(shift: ShownShift): void {
  // Without this, the previous shift's result would come up again at the next drawing without a
  // shift.
  keepClosingResult('');
  showState('open', '已开班');
  renderShiftPaymentTotals(shift);
  renderMoney($('#outageShiftOpeningCash'), shift.opening_cash_cents);
  renderMoney($('#outageShiftCashSales'), shift.cash_sales_cents ?? 0);
  renderMoney($('#outageShiftTransferSales'), shift.other_received_cents ?? 0);
  setOptionalTextContent('outageShiftReceiptCount', `${shift.receipt_count ?? 0} 笔`);
  prefillCount(expectedCash(shift));
  tellShift(`本班开始于 ${formatCheckoutTime(shift.opened_at)}，收银台 ${shift.register_code || usualRegister}`);
}

/** What the drawer should hold. */
export const expectedCash = ({ opening_cash_cents, current_cash_sales_cents = 0 }: ShownShift): Cents =>
  opening_cash_cents + current_cash_sales_cents;

/**
 * Null until the first filling. `toCents` never returns null, so a count that is already in the
 * field by then is left alone.
 */
let prefilledCents: Cents | null = null;

/** Follows the sales until the cashier has typed what he counted. The phone app may write the same amount differently. */
function prefillCount(expected: Cents): void {
  const field = closingField('counted_cash');
  // Reading the field back tells whether its amount is still the one filled in here. With 50,000
  // cents at opening and 12,000 in sales, it gets 620 pesos. After another 1,000 cents it still
  // reads as 62,000, equal to `prefilledCents`, and becomes 630. Had the cashier typed 615, the
  // 61,500 would differ and stay. Unreadable text stays too, since NaN equals nothing, and an
  // empty field is filled anew.
  if (!field || (field.value !== '' && toCents(field.value) !== prefilledCents)) return;
  field.value = quantity(expected / 100, { atLeast: 2, atMost: 2 });
  // Must change together with the field, or the next drawing would take the filled-in amount for a
  // typed one.
  prefilledCents = expected;
  // Whoever is about to type replaces it: he must not go on behind it.
  if (field === document.activeElement) field.select();
}

/**
 * An unknown credit total is shown as a dash, because `renderMoney` would need a number and a zero
 * would say that nothing was sold on credit.
 */
export function renderShiftPaymentTotals(shift: Partial<ShownShift>): void {
  const fiado = $('#outageShiftFiadoSales');
  if (shift.fiado_cents === undefined) fiado?.replaceChildren('—');
  else renderMoney(fiado, shift.fiado_cents);

  const totals = shift.payment_method_totals;
  // The rows follow the catalogue, not the reply: a method without a total still gets its row,
  // with zero as its amount, and a code the catalogue doesn't have gets none.
  const rows = methods.map(({ code, label }) => {
    const total: PaymentMethodTotal | undefined = totals?.[code];
    // Dollars are shown in their own currency beside the equivalent amount, so 12,345 minor units
    // read as 123.45 dollars. For other methods the value is false and the small line is left out.
    const dollars =
      code === 'dollars' && total && `美元 ${quantity((total.amount_minor ?? 0) / 100, { atLeast: 2, atMost: 2 })}`;
    return html`<li data-method="${code}">${rawHtml(window.VarnoPaymentIcons?.html(code) ?? '')}
      <span>${label}${code === 'fiado' && '（未收款）'}</span>${dollars && html`<small>${dollars}</small>`}
      <b>${formatMoney(total?.equivalent_cents)}</b></li>`;
  });
  // Without any totals a hint replaces the rows, which would otherwise all show zero.
  setHtml($('#outageShiftMethodTotals'), totals ? html`${rows}` : html`<li>联网后显示各种付款方式的合计。</li>`);
}
