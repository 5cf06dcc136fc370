import { type CashierEntryResult, type CashierIdentity, entryRefusals, mostCash } from '../../../contract/checkout';
import type { Cents } from '../../../contract/values';
import type { ScopedIdentity } from '../../core/identity';
import { isRecord } from '../../core/json-record';
import { errorMessage, isRefusedAs } from '../../core/requests/error';
import { money, wholeMoney } from '../../ui/numbers/amounts';
import { bareNumber } from '../../ui/numbers/plain-signs';
import { isSameNumber } from '../cashier-number';

/** What may be typed into the sign-in, and what the server may answer. */

const mostCashiers = 10_000;

export const isCash = (cents: unknown): cents is Cents =>
  Number.isSafeInteger(cents) && Number(cents) >= 0 && Number(cents) <= mostCash;

const isCashierId = (id: unknown): id is number => Number.isSafeInteger(id) && Number(id) > 0;

/** Nobody signs in with half a list: one bad entry refuses all of it. */
export function rosterOf(items: unknown): CashierIdentity[] {
  if (!Array.isArray(items)) throw new Error('收银员名单不完整，请重新读取。');
  if (items.length > mostCashiers) throw new Error('收银员名单超过1万人，不能读取。');
  const ids = new Set<number>();
  return items.map((item: unknown) => {
    const { id, number, name } = isRecord(item) ? item : {};
    const isWhole =
      isCashierId(id) &&
      !ids.has(id) &&
      typeof number === 'string' &&
      number !== '' &&
      number.length <= 64 &&
      typeof name === 'string' &&
      name.length <= 128;
    if (!isWhole) throw new Error('收银员名单不完整，请重新读取。');
    ids.add(id);
    return { id, number, name };
  });
}

export function openingCents(typed: string): Cents {
  const text = bareNumber(typed);
  const [, whole = '', decimals = ''] = /^(\d+)(?:[.,](\d+))?$/.exec(text) ?? [];
  if (!whole) throw new Error('请填写开班底金，例如 1000 或 1000,50；没有底金填 0。');
  if (decimals.length > 2) throw new Error('开班底金最多两位小数。');
  const cents = Number(whole) * 100 + Number(decimals.padEnd(2, '0'));
  if (whole.length > 12 || !isCash(cents)) throw new Error('开班底金太大，请核对。');
  return cents;
}

/** "1234,50", as it stands in the field. */
export const typedCash = (cents: Cents): string => `${Math.trunc(cents / 100)},${String(cents % 100).padStart(2, '0')}`;

/** "$ 1.234" or "$ 1.234,50" */
export const shownCash = (cents: Cents): string => (cents % 100 ? money(cents / 100) : wholeMoney(cents / 100));

export interface Asked {
  resource_id: string;
  opening_cash_cents: Cents;
  cashier_id?: number;
  cashier_number?: string;
}

/** An answer for another cashier, drawer or amount must open no till. */
export function answersRequest(result: CashierEntryResult, asked: Asked, scope: ScopedIdentity): boolean {
  const { shift, cashier } = result;
  const isSameCashier =
    asked.cashier_number === undefined
      ? cashier?.id === asked.cashier_id
      : isSameNumber(String(cashier?.number ?? ''), asked.cashier_number);
  return (
    Boolean(result.entry_id && shift?.id) &&
    isCashierId(cashier?.id) &&
    isSameCashier &&
    result.opening_cash_cents === asked.opening_cash_cents &&
    shift.resource_id === scope.resource_id &&
    shift.user_id === scope.account_key &&
    shift.device_id === scope.device_id
  );
}

const changedText = '这次开班已经登记过，和现在填写的资料对不上。请关闭后重新打开收银，核对原收银员和开班底金。';
const conflictText = '开班时发现班次冲突，请重新读取收银员后再试。';

/** Why a cashier couldn't sign in, as she is told. */
export function entryFailureText(error: unknown): string {
  if (isRefusedAs(error, entryRefusals.changed)) return changedText;
  return isRefusedAs(error, entryRefusals.shiftOpen) ? conflictText : errorMessage(error);
}

/** What keeps the till shut while the shop can't take a shift that was opened here without a network; empty for other failures. */
export function waitingShiftText(error: unknown, cashier: CashierIdentity | undefined): string {
  const { cashierAtWork, shiftOpen, shiftConflict } = entryRefusals;
  if (![cashierAtWork, shiftOpen, shiftConflict].some((refusal) => isRefusedAs(error, refusal))) return '';
  const who = cashier ? `${cashier.name} · ${cashier.number}` : '上次的收银员';
  const isElsewhere = isRefusedAs(error, cashierAtWork);
  const remedy = isElsewhere ? '请先在原收银台给这位收银员交班。' : '请在原收银台核对并完成尚未结束的班次。';
  return `${who} 的开班记录正在等门店确认。${remedy}本机会每20秒自动重试。`;
}
