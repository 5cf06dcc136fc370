/*
 * Checks how a sale's time is split for display and when a list is complete enough to be summed
 * into the two figures.
 */
import { expect, test } from 'vitest';
import type { RecentSale, RecentSales } from '../../../contract/editor';
import { posRecentSaleParts, quantitiesOfCompleteList } from './recent-rules';

test.each([
  ['2024-03-05 10:11:12', '03/05', '10:11:12'],
  ['2024-03-05T10:11:12.5', '03/05', '10:11:12'],
  ['2024-03', '2024-03', '—'],
  ['', '—', '—'],
])('the sale of "%s" shows %s and %s', (soldAt, date, time) => {
  expect(posRecentSaleParts(soldAt)).toEqual({ date, time });
});

const sale = (day: string, quantity: number): RecentSale =>
  JSON.parse(JSON.stringify({ sold_at: `${day}T10:00:00`, quantity }));
/**
 * Counted back from 2024-03-30, the thirty days begin on 2024-03-01. So today is 2 + 1 = 3, the
 * thirty days are 3 + 4 = 7, and the 8 of February 29 stays out.
 */
const items = [sale('2024-03-30', 2), sale('2024-03-30', 1), sale('2024-03-01', 4), sale('2024-02-29', 8)];
const list = (changes: Partial<RecentSales> = {}): RecentSales => ({
  barcode: '1',
  limit: 5,
  end_date: '2024-03-30',
  items,
  ...changes,
});

// Four sales under a limit of four may have been cut off, so that case gives null.
test.each([
  ['every sale of the sixty days', list(), { today: 3, last30Days: 7 }],
  ['no sale at all', list({ items: [] }), { today: 0, last30Days: 0 }],
  ['as many sales as it may hold', list({ limit: 4 }), null],
  ['a sale without a day', list({ items: [...items.slice(1), sale('', 1)] }), null],
  ['no last day', list({ end_date: '' }), null],
])('a list with %s', (_, reply, quantities) => {
  expect(quantitiesOfCompleteList(reply)).toEqual(quantities);
});
