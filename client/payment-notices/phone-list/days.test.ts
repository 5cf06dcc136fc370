/*
 * Checks the list's model through activityDays, so that grouping, amounts, statuses, names,
 * funding and pictures are seen as they come out of it. Single records go through itemOf, and the
 * tables then compare the few fields they are about. The grouping test hands in its own clock,
 * since the labels depend on which day is today.
 */
import { expect, test } from 'vitest';
import type { MPPaymentRecord } from '../../../contract/payment-notices';
import { activityDays } from './days';
import type { ActivityItem } from './items';

/**
 * The offset is written out, so that today doesn't depend on the time zone of the computer that
 * runs the test.
 */
const now = Date.parse('2026-03-09T20:00:00-03:00');
const records = (...rows: Record<string, unknown>[]) => rows as unknown as MPPaymentRecord[];

const itemOf = (record: Record<string, unknown>, showCounterparty = false): ActivityItem => {
  // A record without a timestamp lands under the unknown day, so the first item of the first day
  // is still the one handed in.
  const item = activityDays(records(record), { now, showCounterparty })[0]?.items[0];
  if (!item) throw new Error('The record was dropped.');
  return item;
};

/**
 * Intl may put a no-break space between symbol and number; as a plain space it can be compared
 * with what is typed below.
 */
const plain = (text: string): string => text.replace(/\s/g, ' ');

test('movements stand by the days of the shop, newest first, those without a time last', () => {
  // At the shop c is 00:01 and d 23:59 of 8 March, though d's UTC date is already the 9th. e and f
  // share an instant and keep the order they came in, because the sort is stable; so do b and g,
  // whose times can't be read.
  const days = activityDays(
    records(
      { id: 'a', timestamp: '2025-12-31T23:00:00-03:00' },
      { id: 'b', timestamp: 'soon' },
      { id: 'c', timestamp: '2026-03-08T03:01:00Z' },
      { id: 'd', timestamp: '2026-03-09T02:59:00Z' },
      { id: 'e', timestamp: '2026-03-09T15:04:05Z' },
      { id: 'f', timestamp: '2026-03-09T15:04:05Z' },
      { id: 'g', timestamp: 5 },
    ),
    { now },
  );
  expect(days.map(({ key, label, items }) => [key, label, items.map(({ id, time }) => `${id} ${time}`)])).toEqual([
    ['2026-03-09', '今天', ['e 12:04', 'f 12:04']],
    ['2026-03-08', '3月8日', ['d 23:59', 'c 00:01']],
    ['2025-12-31', '2025年12月31日', ['a 23:00']],
    ['unknown', '日期待确认', ['b —', 'g —']],
  ]);
});

test('what is no record is left out', () => {
  expect(activityDays([null, 7, 'x'] as unknown as MPPaymentRecord[])).toEqual([]);
  expect(activityDays('x' as unknown as MPPaymentRecord[])).toEqual([]);
});

test.each([
  [{ direction: 'expense', amount_minor: 150000 }, '- $ 1.500', 'is-expense'],
  [{ direction: 'expense', amount_minor: 150050 }, '- $ 1.500,50', 'is-expense'],
  [{ direction: 'income', amount_minor: 100 }, '+ $ 1', 'is-income'],
  [{ direction: 'income', amount_minor: 100, status: 'authorized' }, '+ $ 1', ''],
  [{ direction: 'income', amount_minor: 100, refunded_minor: 40 }, '+ $ 1', ''],
  [{ direction: 'income', amount_minor: 100, refunded_minor: 100 }, '$ 1', 'is-refunded'],
  [{ direction: 'income', amount_minor: 100, status: 'refunded' }, '$ 1', 'is-refunded'],
  [{ direction: 'income', amount_minor: 123456, currency: 'pesos' }, '+ 1.234,56（币种待确认）', 'is-income'],
  [{ direction: 'income', amount_minor: 1.5 }, '金额待确认', ''],
  [{ direction: 'income', amount_minor: '100' }, '金额待确认', ''],
  [{ amount_minor: 100 }, '$ 1', ''],
])('the amount of %j is %s', (record, label, tone) => {
  // The row's fields come last, so it can replace the currency or the status given here.
  const { amount } = itemOf({ currency: 'ARS', status: 'approved', ...record });
  expect([plain(amount.label), amount.tone]).toEqual([label, tone]);
});

test.each([
  ['approved', 0, '', 'settled'],
  ['approved', 40, '已部分退款', 'abnormal'],
  ['approved', 100, '已退款', 'abnormal'],
  ['pending', 0, '处理中', 'uncertain'],
  ['in_process', 0, '处理中', 'uncertain'],
  ['authorized', 0, '待扣款', 'uncertain'],
  ['in_mediation', 0, '争议中', 'uncertain'],
  ['rejected', 0, '失败', 'failed abnormal'],
  ['cancelled', 0, '已取消', 'abnormal'],
  ['refunded', 0, '已退款', 'abnormal'],
  ['charged_back', 0, '已拒付', 'abnormal'],
  ['toString', 0, '状态待确认', 'uncertain'],
  [undefined, 0, '状态待确认', 'uncertain'],
])('status %s with %d given back reads "%s"', (status, refunded_minor, text, state) => {
  // With 100 as the amount, 40 given back is a part and 100 is the whole.
  const item = itemOf({ status, refunded_minor, amount_minor: 100 });
  // Names the flags that are set, in this order: a rejected payment reads "failed abnormal", and
  // one with no flag "settled".
  const states = (['failed', 'abnormal', 'uncertain'] as const).filter((name) => item[name]);
  expect([item.status, states.join(' ') || 'settled']).toEqual([text, state]);
});

test('a payer is named only to those who look at his payment, a nickname to nobody', () => {
  // The name holds a character that turns the writing direction and a space at its end; both must
  // be gone from the title.
  const payer = { channel: 'transfer', status: 'approved', counterparty_name: 'Ana\u202e Gómez ' };
  const titles = (record: Record<string, unknown>, showCounterparty = false) => {
    const { title, description } = itemOf({ ...payer, ...record }, showCounterparty);
    return [title, description];
  };
  expect(titles({ direction: 'income' })).toEqual(['收到转账', '']);
  expect(titles({ direction: 'income' }, true)).toEqual(['Ana Gómez', '收到转账']);
  expect(titles({ direction: 'expense' })).toEqual(['Ana Gómez', '转账支出']);
  expect(titles({ direction: 'expense', counterparty_name_source: 'payer.nickname' })).toEqual(['转账支出', '']);
});

test.each([
  [{ method: 'bank_transfer' }, '银行账户', 'bank_account'],
  [{ method: 'bank_transfer', payment_method: 'interop_transfer' }, '其他钱包余额', 'other_wallet'],
  [{ method: 'prepaid_card' }, '预付卡', 'credit'],
  [{ method: 'constructor' }, '待确认', 'payment'],
  [{}, '待确认', 'payment'],
])('the money of %j came from %s', (record, method, settlementIcon) => {
  // Plain objects inherit "constructor", so it must come out like a method nobody knows.
  expect(itemOf(record)).toMatchObject({ method, settlementIcon });
});

const dataUrl = (format: string, bytes: string): string => `data:image/${format};base64,${btoa(bytes)}`;
const png = '\x89PNG\r\n\x1a\n';

// The cut one has 15 base64 characters instead of 16, which is no multiple of four. The large one
// has 140008 bytes, which become 186680 characters, above the limit of 176000.
test.each([
  ['a PNG', true, dataUrl('png', `${png}1234`)],
  ['a JPEG', true, dataUrl('jpeg', '\xff\xd8\xff\xe0')],
  ['a WebP', true, dataUrl('webp', 'RIFF1234WEBPVP8 ')],
  ['a JPEG that says it is a PNG', false, dataUrl('png', '\xff\xd8\xff\xe0')],
  ['a drawing with a program in it', false, dataUrl('svg+xml', '<svg onload="x()"/>')],
  ['an address elsewhere', false, 'https://example.com/a.png'],
  ['data cut off in between', false, dataUrl('png', `${png}1234`).slice(0, -1)],
  ['one that is too large', false, dataUrl('png', png + '1'.repeat(140_000))],
])('%s is shown as the other party: %s', (_, isShown, counterparty_avatar_data) => {
  expect(itemOf({ counterparty_avatar_data }).avatar).toBe(isShown ? counterparty_avatar_data : '');
});
