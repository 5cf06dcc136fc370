/*
 * Checks how sums per channel become the rows of a ring: `directionModel` for one direction of the
 * summary, `collectedModel` for a plain list of collected amounts. Both must answer null rather
 * than divide figures that do not agree. The cases start from one summary that does agree and
 * spoil it.
 */
import { expect, test } from 'vitest';
import type {
  MPDirectionChannelSummary,
  MPDirectionSummary,
  MPRecordsSnapshot,
} from '../../../contract/payment-notices';
import { collectedModel } from './collected';
import { directionModel } from './directions';

type Income = Extract<MPDirectionSummary, { direction: 'income' }>;

/**
 * Count and successes are both 3, to match the three channel entries of `summary`, each of which
 * counts one movement.
 */
const income = (income_minor: number, changes: Partial<Income> = {}): Income => ({
  currency: 'ARS',
  direction: 'income',
  income_minor,
  count: 3,
  success_count: 3,
  ...changes,
});
/**
 * The cast lets a test name a channel that the contract does not have, such as `carrier_pigeon`.
 */
const through = (channel: string, income_minor: number, changes: Partial<Income> = {}): MPDirectionChannelSummary =>
  ({ ...income(income_minor, { count: 1, success_count: 1, ...changes }), channel }) as MPDirectionChannelSummary;

/**
 * Agrees in both respects: 400 + 400 + 200 = 1000, and 1 + 1 + 1 = 3 movements. Whoever changes
 * one side must change the other, or the model is null.
 */
const summary = {
  summary_version: 1 as const,
  by_direction: [income(1000)],
  by_direction_channel: [through('qr', 400), through('transfer', 400), through('transfer', 200)],
};

// The two `transfer` entries become one row: 400 + 200 = 600, which is 60 percent from offset 0,
// so `qr` begins at 60.
test('a direction is divided among its channels, the largest first', () => {
  const model = directionModel(summary, 'ARS', 'income');
  expect(model).toMatchObject({ amount: 1000, count: 3, successCount: 3 });
  expect(model?.rows.map(({ name, amount, count, percent, offset }) => [name, amount, count, percent, offset])).toEqual(
    [
      ['转账', 600, 2, 60, 0],
      ['二维码', 400, 1, 40, 60],
    ],
  );
});

// `qr` is handed in before `transfer` yet comes out after it: at equal amounts the place in
// `paymentChannels` decides, not the order of arrival. `carrier_pigeon` joins `unknown`, 200 +
// 200.
test('equal channels keep their order, and those that nobody knows are one', () => {
  const by_direction = [income(800, { count: 4, success_count: 4 })];
  const channels = ['qr', 'carrier_pigeon', 'transfer', 'unknown'].map((channel) => through(channel, 200));
  const model = directionModel({ ...summary, by_direction, by_direction_channel: channels }, 'ARS', 'income');
  expect(model?.rows.map(({ channel, amount }) => [channel, amount])).toEqual([
    ['unknown', 400],
    ['transfer', 200],
    ['qr', 200],
  ]);
});

// Nothing moved is a valid answer with no rows, unlike the null for sums that disagree.
test('a direction without movements has a total of nothing', () => {
  expect(directionModel(summary, 'ARS', 'expense')).toMatchObject({ amount: 0, count: 0, rows: [] });
});

// The amounts below zero still add up, 1200 - 200 + 0 = 1000 over three movements, so only the
// sign can refuse them.
test.each<[string, Partial<Record<keyof MPRecordsSnapshot, unknown>>]>([
  ['another version of the summary', { summary_version: 2 }],
  ['no list of totals', { by_direction: null }],
  ['no list of channels', { by_direction_channel: undefined }],
  ['two totals for one direction', { by_direction: [income(1000), income(1000)] }],
  ['one hundredth too many', { by_direction: [income(1001)] }],
  ['one movement too few', { by_direction: [income(1000, { count: 2, success_count: 2 })] }],
  ['more successes than movements', { by_direction: [income(1000, { success_count: 4 })] }],
  [
    'amounts below zero that make up the total',
    { by_direction_channel: [through('qr', 1200), through('point', -200), through('transfer', 0)] },
  ],
  ['a sum that no number holds', { by_direction: [income(2 ** 60)], by_direction_channel: [through('qr', 2 ** 60)] }],
])('no sums are shown with %s', (_, changes) => {
  expect(directionModel({ ...summary, ...changes } as MPRecordsSnapshot, 'ARS', 'income')).toBeNull();
});

const collected = (channel: string, amount_minor: number, currency = 'ARS') =>
  ({ channel, amount_minor, currency }) as MPRecordsSnapshot['by_channel'][number];

// The USD row is left out before its -5 could spoil the total. A channel with 0 keeps its row, at
// the end of the ring: 50 + 25 + 25 = 100.
test('what was collected is divided among the channels of its currency', () => {
  const rows = [collected('qr', 250), collected('point', 250), collected('qr', 0), collected('qr', -5, 'USD')];
  const model = collectedModel([...rows, collected('pix', 0), collected('carrier_pigeon', 500)], 'ARS');
  expect(model?.total).toBe(1000);
  expect(model?.rows.map(({ name, spanish, percent, offset }) => [name, spanish, percent, offset])).toEqual([
    ['待确认', '', 50, 0],
    ['刷卡机', 'Point', 25, 50],
    ['二维码', 'Código QR', 25, 75],
    ['Pix', 'Pix', 0, 100],
  ]);
});

// 500 and -1 still leave a total above zero, and the `pesos` row does match the currency asked
// for, so neither case is refused merely for having nothing to divide.
test.each([
  ['nothing was collected', [collected('qr', 0)], 'ARS'],
  ['one amount is below zero', [collected('qr', 500), collected('pix', -1)], 'ARS'],
  ['the currency is none', [collected('qr', 500, 'pesos')], 'pesos'],
])('nothing is divided where %s', (_, rows, currency) => {
  expect(collectedModel(rows, currency)).toBeNull();
});
