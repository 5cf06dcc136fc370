import {
  checkoutPaths,
  type ShiftClosingReply,
  type ShiftOpening,
  type ShiftOpeningReply,
} from '../../../contract/checkout';
import { isAbortError } from '../../core/connection-errors';
import { $ } from '../../core/dom';
import { withinAnswerLimit } from '../../core/requests/answer-limit';
import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import { setWorking } from '../../ui/working-button';
import { openReceipts } from '../ledger/receipt-store';
import { syncPendingReceipts } from '../ledger/sync';
import { checkoutStoreId } from '../session/belonging';
import { setMessage } from '../session/message';
import { checkoutApi } from '../session/request';
import { assertCheckoutScope, checkoutScopeToken, currentCheckoutScope } from '../session/scope';
import { formatMoney } from '../session/shown';
import { parseMoney } from '../session/typed-money';
import { checkout } from '../state';
import { closingField, openingField, renderShiftPanel, tellShift, usualRegister } from './panel-drawing';
import { loadShiftContext } from './shift-context';

/** Opens and closes the shift. Whatever was read before is dropped. */

const raiseRevision = (): void => {
  checkout.shiftContextRevision = (checkout.shiftContextRevision ?? 0) + 1;
};

const post = <Reply>(path: string, body: object): Promise<Reply> =>
  checkoutApi(path, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
  });

/** The forms are longer than a phone's screen, and what is told stands above them. */
function answer(text: string): void {
  tellShift(text);
  $('#outageShiftMessage')?.scrollIntoView({ block: 'center' });
}

/** Runs with the form's key held; a failure is told in the panel. */
async function change(event: SubmitEvent, work: (token: string) => Promise<void>): Promise<void> {
  const token = checkoutScopeToken();
  const key = event.currentTarget instanceof HTMLFormElement ? event.currentTarget.querySelector('button') : null;
  if (key?.disabled) return;
  raiseRevision();
  setWorking(key, true);
  try {
    await work(token);
  } catch (error) {
    if (token !== checkoutScopeToken() || isAbortError(error)) return;
    raiseRevision();
    answer(errorMessage(error));
  } finally {
    if (token === checkoutScopeToken()) setWorking(key, false);
  }
}

export async function submitShiftOpen(event: SubmitEvent): Promise<void> {
  event.preventDefault();
  const scope = currentCheckoutScope();
  if (!scope.resource_id) return;
  const cash = parseMoney(openingField('opening_cash')?.value);
  const opening: ShiftOpening = {
    resource_id: scope.resource_id,
    store_id: checkoutStoreId() || null,
    register_code: openingField('register_code')?.value.trim() || usualRegister,
    opening_cash: Number.isNaN(cash) ? 0 : cash,
  };
  await change(event, async () => {
    const { shift, message } = await post<ShiftOpeningReply>(checkoutPaths.shifts, opening);
    raiseRevision();
    checkout.shiftContext = { ...checkout.shiftContext, shift };
    // What is sold from now on belongs to it.
    if (checkout.cashierEntry) checkout.cashierEntry = { ...checkout.cashierEntry, shift };
    $<HTMLFormElement>('#outageShiftOpenForm')?.reset();
    renderShiftPanel();
    setMessage(message ?? '收银班次已开始', 'success');
    void loadShiftContext();
  });
}

export async function submitShiftClose(event: SubmitEvent): Promise<void> {
  event.preventDefault();
  const shift = checkout.shiftContext?.shift;
  if (!shift) return;
  const counted_cash = parseMoney(closingField('counted_cash')?.value);
  if (!(counted_cash >= 0)) {
    tellShift('请填写钱箱里实点的现金，没有现金填 0。');
    closingField('counted_cash')?.focus();
    return;
  }
  const notes = closingField('notes')?.value.trim() ?? '';
  await change(event, async (token) => {
    if (!(await mayCloseNow(shift.id))) return;
    assertCheckoutScope(token);
    const path = `${checkoutPaths.shifts}/${encodeURIComponent(shift.id)}/close`;
    const reply = await post<ShiftClosingReply>(path, { counted_cash, notes });
    raiseRevision();
    checkout.shiftContext = { ...checkout.shiftContext, shift: null };
    const entry = checkout.cashierEntry;
    if (entry?.shift.id === shift.id) {
      checkout.cashierEntry = { ...entry, shift: { ...entry.shift, status: 'closed' } };
    }
    $<HTMLFormElement>('#outageShiftCloseForm')?.reset();
    renderShiftPanel();
    const difference = reply.shift.difference_cents ?? 0;
    const result = `已交班，现金差额 ${formatMoney(difference)}。`;
    answer(result);
    setMessage(result, difference === 0 ? 'success' : 'info');
  });
}

const sendingLimitMs = 10_000;

/** The cash of a sale that the shop doesn't know yet would be counted as too much. */
async function mayCloseNow(shiftId: string): Promise<boolean> {
  await withinAnswerLimit(() => syncPendingReceipts(), sendingLimitMs).catch(() => {});
  const unsent = (await openReceipts()).filter(
    (receipt) => receipt.status === 'pending' && (receipt.shift_id || receipt.payload.shift_id) === shiftId,
  );
  if (!unsent.length) return true;
  return services.showVarnoConfirm({
    icon: '班',
    title: '还有单据没有上传',
    message: `本班还有 ${unsent.length} 笔单据没有传到店里。现在交班，这些单据的现金会算成多出来的差额。`,
    confirmText: '仍然交班',
    cancelText: '先不交班',
    focusCancel: true,
  });
}
