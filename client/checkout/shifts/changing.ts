import {
  type CashierShift,
  cashierRequired,
  checkoutPaths,
  type ShiftClosing,
  type ShiftClosingReply,
  type ShiftOpening,
  type ShiftOpeningReply,
} from '../../../contract/checkout';
import type { Cents, Id } from '../../../contract/values';
import { $ } from '../../core/dom';
import { withinAnswerLimit } from '../../core/requests/answer-limit';
import { errorCode, errorMessage, errorStatus } from '../../core/requests/error';
import { services } from '../../core/services';
import { cashDifference } from '../../ui/numbers/cash-difference';
import { setWorking } from '../../ui/working-button';
import { isWithoutNetwork } from '../cashiers/without-network';
import { syncPendingReceipts } from '../ledger/sync';
import { renewGrant } from '../own-cashiers/renewal';
import { mostSurplus } from '../payments/doubts';
import type { CashierEntry } from '../services';
import { checkoutStoreId } from '../session/belonging';
import { setMessage } from '../session/message';
import { tellSignInNeeded } from '../session/new-sign-in';
import { checkoutApi, despiteRenewal } from '../session/request';
import { currentCheckoutScope, holdTill } from '../session/scope';
import { formatMoney } from '../session/shown';
import { parseMoney, toCents } from '../session/typed-money';
import { checkout } from '../state';
import {
  closingField,
  expectedCash,
  keepClosingResult,
  openingField,
  renderShiftPanel,
  tellShift,
  usualRegister,
} from './panel-drawing';
import { showWhetherShiftIsOpen } from './present-shift';
import { unsentOfShift } from './sales-here';
import { loadShiftContext } from './shift-context';

/** Opens and closes the shift. Whatever was read before is dropped. */

const raiseRevision = (): void => {
  checkout.shiftContextRevision = (checkout.shiftContextRevision ?? 0) + 1;
};

/** What the shop said last is of the shift before: it has been closed, or belongs to others. */
export function enterShift(entry: CashierEntry): void {
  checkout.cashierEntry = entry;
  if (checkout.shiftContext?.shift?.id === entry.shift.id) return;
  raiseRevision();
  checkout.shiftContext = null;
  showWhetherShiftIsOpen();
}

const post = <Reply>(path: string, body: object): Promise<Reply> => checkoutApi(path, { method: 'POST', json: body });

/** The forms are longer than a phone's screen, and what is told stands above them. */
function answer(text: string, isBad = false): void {
  tellShift(text, isBad);
  $('#outageShiftMessage')?.scrollIntoView({ block: 'center' });
}

/** The next cashier comes at noon all the same, and the one whose password the till knows goes home. */
const closingOfflineText = '没有网络，还不能交班。要换人，就在本班接着收款；重新打开收银时，仍要本班收银员的密码。';

/** Runs with the form's key held; a failure is told in the panel, unless the till belongs to others by now. */
async function change(event: SubmitEvent, work: () => Promise<void>): Promise<void> {
  const isSameTill = holdTill();
  const key = event.currentTarget instanceof HTMLFormElement ? event.currentTarget.querySelector('button') : null;
  if (key?.disabled) return;
  raiseRevision();
  setWorking(key, true);
  try {
    await despiteRenewal(work, isSameTill);
  } catch (error) {
    if (!isSameTill()) return;
    raiseRevision();
    answer(errorMessage(error));
    if (errorCode(error) === cashierRequired) tellSignInNeeded('pressed');
  } finally {
    setWorking(key, false);
  }
}

/** The answer to an earlier press was lost. */
async function openAlready(error: unknown): Promise<ShiftOpeningReply> {
  const shift = errorStatus(error) === 409 ? (await loadShiftContext())?.shift : null;
  if (!shift) throw error;
  return { shift };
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
    const { shift, message } = await post<ShiftOpeningReply>(checkoutPaths.shifts, opening).catch(openAlready);
    raiseRevision();
    checkout.shiftContext = { ...checkout.shiftContext, shift };
    // What is sold from now on belongs to it.
    if (checkout.cashierEntry) await goOnIn(shift, checkout.cashierEntry);
    $<HTMLFormElement>('#outageShiftOpenForm')?.reset();
    renderShiftPanel();
    setMessage(message ?? '收银班次已开始', 'success');
    void loadShiftContext();
    renewGrant();
  });
}

/** Also when the page is loaded anew without a network. */
async function goOnIn(shift: CashierShift, earlier: CashierEntry): Promise<void> {
  const { local_offline: _opened, ...signedIn } = earlier;
  const entry = { ...signedIn, shift, opening_cash_cents: shift.opening_cash_cents };
  checkout.cashierEntry = entry;
  if (!window.NativeIdentity)
    await window.VarnoCashierOffline?.recordOnline(currentCheckoutScope(), entry).catch(() => {});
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
  if (isWithoutNetwork()) {
    services.notice(closingOfflineText, true);
    return;
  }
  const notes = closingField('notes')?.value.trim() ?? '';
  await change(event, async () => {
    if (!(await isCounted(toCents(counted_cash), expectedCash(shift)))) return;
    if (checkout.shiftContext?.local_offline) await handInShift();
    const unsent = await unsentOnceTried(shift.id);
    if (unsent.length > 0 && !(await mayCloseWithout(unsent))) return;
    const closing: ShiftClosing = { counted_cash, notes };
    if (unsent.length > 0) closing.unsent_receipts = unsent.slice(-mostNamed);
    const path = `${checkoutPaths.shifts}/${encodeURIComponent(shift.id)}/close`;
    const reply = await post<ShiftClosingReply>(path, closing);
    raiseRevision();
    checkout.shiftContext = { ...checkout.shiftContext, shift: null };
    const entry = checkout.cashierEntry;
    if (entry?.shift.id === shift.id) {
      checkout.cashierEntry = { ...entry, shift: { ...entry.shift, status: 'closed' } };
    }
    $<HTMLFormElement>('#outageShiftCloseForm')?.reset();
    // Tomorrow's cashier must find no open shift, with a network or without.
    renewGrant();
    const difference = reply.shift.difference_cents ?? 0;
    const result = `已交班，${cashDifference(difference)}。`;
    const isShort = difference < 0;
    keepClosingResult(result, isShort);
    renderShiftPanel();
    answer(result, isShort);
    setMessage(result, isShort ? 'error' : difference === 0 ? 'success' : 'info');
  });
}

/** A slow scanner writes a short code where the cash is counted, and its Enter closes the shift. */
async function isCounted(counted: Cents, expected: Cents): Promise<boolean> {
  const surplus = counted - expected;
  if (surplus <= mostSurplus) return true;
  return services.showVarnoConfirm({
    icon: '班',
    title: `实点现金 ${formatMoney(counted)}？`,
    message: `比应有的多 ${formatMoney(surplus)}。可能是商品条码误扫成了金额，请核对。`,
    confirmText: '没错，确认交班',
    cancelText: '返回修改',
    focusCancel: true,
  });
}

/** The shop can't close what it hasn't heard of; when it won't have the shift, the cashier reads why. */
const handInShift = (): Promise<unknown> =>
  withinAnswerLimit(
    async () => window.VarnoCashierOffline?.syncPending(currentCheckoutScope(), checkoutApi),
    sendingLimitMs,
  );

const sendingLimitMs = 10_000;

/** The shop takes 5000, and by its own clock it knows where the older ones belong. */
const mostNamed = 1000;

async function unsentOnceTried(shiftId: Id): Promise<Id[]> {
  await withinAnswerLimit(() => syncPendingReceipts(), sendingLimitMs).catch(() => {});
  return (await unsentOfShift(shiftId)).map((sale) => sale.client_receipt_id);
}

/** Until they arrive their cash is counted as too much. */
const mayCloseWithout = (unsent: readonly Id[]): Promise<boolean> =>
  services.showVarnoConfirm({
    icon: '班',
    title: '还有单据没有上传',
    message: `本班还有 ${unsent.length} 笔单据没有传到店里。现在交班，这些单据的现金会算成多出来的差额。`,
    confirmText: '仍然交班',
    cancelText: '先不交班',
    focusCancel: true,
  });
