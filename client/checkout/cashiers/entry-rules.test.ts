/*
 * Pins down the rules for what is typed and what is answered at sign-in: amounts, cashier numbers,
 * lists, entries and the wording of refusals. Mostly tables of cases, each row differing from a
 * good value in one respect, so a failing row points to the rule that broke.
 */
import { expect, test } from 'vitest';
import { ApiError } from '../../core/requests/error';
import { isSameNumber } from '../cashier-number';
import { cashierScope, openShift, signedIn } from '../till-under-test';
import { answersRequest, entryFailureText, openingCents, rosterOf, typedCash, waitingShiftText } from './entry-rules';

// Each amount also makes the round trip through typedCash: "12,5" becomes 1250, is written as
// "12,50" and reads as 1250 again. The last row has twelve whole digits, the longest accepted.
test.each([
  ['0', 0],
  [' 1000 ', 100_000],
  ['12,5', 1250],
  ['12.05', 1205],
  ['999999999999,99', 99_999_999_999_999],
])('%j of opening cash are %d cents', (typed, cents) => {
  expect(openingCents(typed)).toBe(cents);
  expect(openingCents(typedCash(cents))).toBe(cents);
});

// The rows fail for different reasons: no plain number, three decimals, thirteen whole digits. The
// pattern matches a word that all these messages share.
test.each(['', '-5', '1.000,00', '12.345', '1e5', '1000000000000', 'mil'])('%j is no opening cash', (typed) => {
  expect(() => openingCents(typed)).toThrow(/底金/);
});

test('zeros before a number of a cashier count for nothing, but zero is a number', () => {
  expect([isSameNumber('007', '7'), isSameNumber('000', '0'), isSameNumber('70', '7')]).toEqual([true, true, false]);
});

const ana = { id: 1, number: '1', name: 'Ana' };

// The extra password_hash must not survive into the result. The list with ana twice fails because
// an id may occur once.
test('of a list the till keeps what it shows, and refuses all of it for one bad entry', () => {
  expect(rosterOf([{ ...ana, password_hash: 'x' }])).toEqual([ana]);
  for (const items of [null, [ana, ana], [{ ...ana, id: 0 }], [{ ...ana, number: '' }], [{ ...ana, name: null }]]) {
    expect(() => rosterOf(items)).toThrow('名单不完整');
  }
});

/**
 * Has to agree with signedIn in cashier and amount, since the first row expects a match.
 */
const asked = { resource_id: 'shop-1', opening_cash_cents: 100_000, cashier_id: 7 };

test.each([
  ['what was asked for', signedIn, true],
  ['another cashier', { ...signedIn, cashier: { ...signedIn.cashier, id: 8 } }, false],
  ['another amount', { ...signedIn, opening_cash_cents: 0 }, false],
  ['no entry', { ...signedIn, entry_id: '' }, false],
  ['a shift of another device', { ...signedIn, shift: { ...openShift, device_id: 'device-2' } }, false],
  ['a shift of another account', { ...signedIn, shift: { ...openShift, user_id: 'luis' } }, false],
])('an answer with %s opens the till: %#', (_, entry, opens) => {
  expect(answersRequest(entry, asked, cashierScope)).toBe(opens);
});

const refused = (message: string, code = '') => new ApiError(409, { message, code });

// Rows with a code carry arbitrary text, so the code alone must decide. Rows without one must be
// recognised by their wording.
test.each([
  [refused('随便怎么写', 'CASHIER_AT_WORK'), '请先在原收银台给这位收银员交班'],
  [refused('随便怎么写', 'SHIFT_OPEN'), '请在原收银台核对'],
  [refused('随便怎么写', 'SHIFT_CONFLICT'), '请在原收银台核对'],
  [refused('这位收银员已在另一台设备开班（Caja 1）'), '请先在原收银台给这位收银员交班'],
  [refused('班次冲突'), '请在原收银台核对'],
])('a shift that the shop cannot take yet is named with what to do about it: %#', (error, remedy) => {
  expect(waitingShiftText(error, ana)).toContain(`Ana · 1 的开班记录正在等门店确认。${remedy}`);
  expect(waitingShiftText(error, undefined)).toContain('上次的收银员 的开班记录');
});

test('other failures keep no till shut', () => {
  expect(waitingShiftText(refused('数据库离线', 'DATABASE_CHANGED'), ana)).toBe('');
});

test.each([
  [refused('随便怎么写', 'REQUEST_CHANGED'), '这次开班已经登记过'],
  [refused('当前员工或收银台已有活动班次，请先交班。'), '开班时发现班次冲突'],
  [refused('密码不正确。', 'WRONG_CREDENTIALS'), '密码不正确。'],
])('who cannot sign in reads why: %#', (error, text) => {
  expect(entryFailureText(error)).toContain(text);
});
