/*
 * Checks the calculations behind the payment views without a page: written amounts, the breakdown
 * and its shares, the order of columns, and the text and curve of the trend. Amounts go through
 * `paymentBreakdown` first, and its sorted result feeds `sharedTotal`, `shareText` and
 * `ringParts`, as in the dialog.
 */
import { describe, expect, test } from 'vitest';
import type { SalesAmounts, SalesPoint, SalesTrend } from '../../../contract/sales';
import { paymentBreakdown } from './breakdown';
import { paymentColumnOrder } from './column-order';
import { paymentMoney } from './money';
import { ringParts, sharedTotal, shareText } from './shares';
import { trendCurve, trendRange } from './trend';

/**
 * Turns the no-break space after the sign into a plain one, so the tables below stay readable.
 */
const plain = (text: string): string => text.replace(/\s/g, ' ');

// Without decimals 1234.5 is rounded up to 1.235. An empty text and null must give a dash, not a
// zero.
test.each([
  [1234.5, 'ARS', true, '$ 1.234,50'],
  [1234.5, 'USD', true, 'USD 1.234,50'],
  [1234.5, 'ARS', false, '$ 1.235'],
  [-50, 'ARS', true, '$ -50,00'],
  ['', 'ARS', true, '—'],
  [null, 'ARS', true, '—'],
])('%s %s is written %s', (value, currency, decimals, text) => {
  expect(plain(paymentMoney(value, currency, decimals))).toBe(text);
});

describe('how it was paid', () => {
  const paid = (amounts: Partial<SalesAmounts>) => paymentBreakdown(amounts as SalesAmounts);
  const dollars = { cash_amount: 100, usd_amount: 10, usd_equivalent_amount: 12_000 };

  test('begins with the most; dollars count only at a sure rate', () => {
    const shares = (isSure: boolean) =>
      paid({ ...dollars, qr_amount: 0, card_amount: -5, usd_rate_verified: isSure }).map(({ code, ars }) => [
        code,
        ars,
      ]);
    // At a sure rate the 10 dollars count as 12 000 pesos and lead. The zero for QR is dropped,
    // but the negative card amount stays.
    expect(shares(true)).toEqual([
      ['dollars', 12_000],
      ['pesos', 100],
      ['credit', -5],
    ]);
    // An unknown worth ranks below every number, so the dollars stand even behind -5.
    expect(shares(false)).toEqual([
      ['pesos', 100],
      ['credit', -5],
      ['dollars', null],
    ]);
  });

  test('is divided among what came in', () => {
    const shares = paid({
      cash_amount: 3000,
      transfer_amount: 1000,
      card_amount: -500,
      voucher_amount: 0.5,
      usd_amount: 1,
    });
    const total = sharedTotal(shares);
    // 3000 + 1000 + 0.5: the refund of 500 and the dollar without a rate add nothing and get
    // dashes below. The half peso is about 0.01% of the total, too little for one decimal.
    expect(total).toBe(4000.5);
    expect(shares.map((share) => shareText(share, total))).toEqual(['75%', '25%', '不到 0,1%', '—', '—']);
    const parts = ringParts(shares).split(',');
    expect(parts).toHaveLength(3);
    // The last part has to end at exactly 100%, or rounding would leave a slit in the ring.
    expect(parts[2]).toMatch(/ 100%$/);
    expect(ringParts(paid({ card_amount: -500 }))).toBe('');
  });
});

test.each([
  [
    'before the ways of paying had columns',
    ['time', 'receipt', 'total'],
    ['time', 'receipt', 'transfer_amount', 'total'],
  ],
  ['with the sum first', ['total', 'time'], ['time', 'transfer_amount', 'total', 'receipt']],
  ['since then', ['transfer_amount', 'total'], ['transfer_amount', 'total', 'time', 'receipt']],
])('columns that were arranged %s stay so', (_, saved, order) => {
  // In the second case no way of paying was saved, so `time`, the only saved column that stands
  // before them by default, leads. Then come `transfer_amount`, the saved `total`, and `receipt`,
  // which wasn't saved.
  expect(paymentColumnOrder(saved, ['time', 'receipt', 'transfer_amount', 'total'])).toEqual(order);
});

test('the curve has a gap where a day is missing', () => {
  const known = { sale_amount: 5, receipt_count: 1 };
  // Index 2 wasn't loaded and index 4 lies in the future, which leaves the runs 0 to 1 and 3
  // alone.
  const points = [known, known, { ...known, is_loaded: false }, known, { ...known, is_future: true }] as SalesPoint[];
  const path = (run: { x: number }[]): string => `M${run.map(({ x }) => x).join('L')}`;
  const curve = (drawn: SalesPoint[]) =>
    trendCurve(
      drawn,
      (_, index) => index,
      () => 0,
      path,
    );
  expect(curve(points)).toBe('M0L1 M3');
  expect(curve(points.slice(2, 3))).toBe('');
});

// A time with a zone is moved to UTC-3, so 15:30Z reads 12:30; one without a zone is taken as it
// stands. 01:05Z on the 10th is still 22:05 on the 9th, the last day of the range. A reading from
// a later day gets other words, and an unreadable time is left out.
test.each([
  ['2026-03-09T15:30:00.000Z', '2026-03-01 至 2026-03-09 · 按天汇总 · 截至 12:30'],
  ['2026-03-09 15:30:00', '2026-03-01 至 2026-03-09 · 按天汇总 · 截至 15:30'],
  ['2026-03-10T01:05:00Z', '2026-03-01 至 2026-03-09 · 按天汇总 · 截至 22:05'],
  ['2026-03-12T15:30:00-03:00', '2026-03-01 至 2026-03-09 · 按天汇总 · 数据读取于 15:30'],
  ['soonZ', '2026-03-01 至 2026-03-09 · 按天汇总'],
])('figures as of %s say so', (as_of, text) => {
  expect(
    trendRange({ start_date: '2026-03-01', end_date: '2026-03-09', granularity: 'day', as_of } as SalesTrend),
  ).toBe(text);
});
