/*
 * Checks what releaseModel says of money on its way, against one fixed `now`, and which share
 * feeRate gives. The clock is passed in, so the results don't depend on the day of the run.
 */
import { expect, test } from 'vitest';
import type { MPPaymentDetail } from '../../../contract/payment-notices';
import { feeRate, releaseModel } from './release';

type Payment = Partial<MPPaymentDetail>;

// 23:50 of the 7th of March in Buenos Aires
const now = Date.parse('2026-03-08T02:50:00Z');
const income = (money_release_at: string | null, money_release_status = 'pending'): Payment => ({
  direction: 'income',
  status: 'approved',
  money_release_at,
  money_release_status,
});

// Days are counted by the calendar in Buenos Aires, not by hours: forty minutes across midnight
// make 1, and under 25 hours across two midnights make 2. A date that can't be read leaves the
// state pending without days, and "released" wins before the date is even looked at.
test.each([
  ['later today', income('2026-03-07T23:55:00-03:00'), 'pending', 0, '预计今天到账', '待到账'],
  [
    'in forty minutes, which is tomorrow',
    income('2026-03-08T00:30:00.123456-03:00'),
    'pending',
    1,
    '预计明天到账',
    '待到账',
  ],
  ['in two days', income('2026-03-09T00:30:00-03:00', ''), 'scheduled', 2, '预计 2 天后到账', '已安排到账'],
  ['a minute ago', income('2026-03-08T02:49:00Z'), 'overdue', null, '等待到账', '待到账'],
  [
    'a minute ago, and nobody says so',
    income('2026-03-08T02:49:00Z', ''),
    'unconfirmed',
    null,
    '到账状态待确认',
    '收款成功',
  ],
  ['on a day that does not exist', income('2026-02-29T10:00:00Z'), 'pending', null, '等待到账', '待到账'],
  ['at a time written otherwise', income('2026-03-09 10:00:00'), 'pending', null, '等待到账', '待到账'],
  ['already, whatever the time says', income('2026-03-20T10:00:00Z', 'released'), 'released', null, '已到账', '已到账'],
])('money released %s', (_, payment, state, days, short, statusLabel) =>
  expect(releaseModel(payment, { now })).toMatchObject({ state, days, short, statusLabel }),
);

// A single hundredth given back is enough for null.
test.each([
  ['paid out', { direction: 'expense' }],
  ['refused', { status: 'rejected' }],
  ['of which a part went back', { refunded_minor: 1 }],
] satisfies [string, Payment][])('money %s is not waited for', (_, facts) =>
  expect(releaseModel({ ...income(null), ...facts }, { now })).toBeNull(),
);

// A fee of 0 has a share only when fee_known is true, and an amount of 0 gives none.
test.each([
  [{ fee_minor: 605 }, '6.05%'],
  [{ fee_minor: 0, fee_known: true }, '0%'],
  [{ fee_minor: 0, fee_known: false }, null],
  [{ fee_minor: 605, amount_minor: 0 }, null],
] satisfies [Payment, string | null][])('the fee of %o is %s', (facts, rate) =>
  expect(feeRate({ amount_minor: 10_000, ...facts })).toBe(rate),
);
