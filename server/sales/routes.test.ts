/*
 * Asks for the sales reports over the shop's routes, as a signed-in visitor would, and checks that
 * they agree with each other, name their filters and refuse bad ranges. One test shop with
 * demonstration sales is started for the whole file and shared by the tests, so whatever a test
 * changes in it has to be put back. Most tests read the same seven days through `read`, which also
 * insists on status 200.
 */
import { join } from 'node:path';
import BetterSqlite3 from 'better-sqlite3';
import { afterAll, beforeAll, expect, test } from 'vitest';
import {
  type CategorySales,
  type SalesDetails,
  type SalesDocuments,
  type SalesTrend,
  salesPaths,
} from '../../contract/sales';
import { TestTill } from '../checkout/till-under-test';
import { startTestShop, type TestShop, type Visitor } from '../shop-under-test';
import { addDays, storeDay } from '../store/store-time';

let shop: TestShop;
let owner: Visitor;

beforeAll(async () => {
  shop = await startTestShop({ demoProducts: 200 });
  owner = await shop.signedIn();
});
afterAll(() => shop.close());

const today = storeDay(Date.now());
/**
 * Seven whole days that end yesterday, so sales made today, such as those of a running test, can't
 * shift the figures.
 */
const lastWeek = `start_date=${addDays(today, -7)}&end_date=${addDays(today, -1)}`;
/**
 * Amounts are compared as whole cents, because two sums of decimals may differ in their last
 * digits.
 */
const cents = (amount: number): number => Math.round(amount * 100);

async function read<Body>(path: string, query = lastWeek): Promise<Body> {
  const { status, body } = await owner.get<Body>(`${path}?${query}`);
  expect(status).toBe(200);
  return body;
}

test('every report of a range comes to the same amount', async () => {
  const documents = await read<SalesDocuments>(salesPaths.documents);
  const details = await read<SalesDetails>(salesPaths.details);
  const categories = await read<CategorySales>(salesPaths.categories);
  const trend = await read<SalesTrend>(salesPaths.dailyTrend);
  const amount = cents(documents.summary.sale_amount);
  // Without this, four empty reports would agree at 0 and the test would prove nothing.
  expect(amount).toBeGreaterThan(0);
  expect([details.totals.amount, categories.summary.amount, trend.sale_amount].map(cents)).toEqual([
    amount,
    amount,
    amount,
  ]);
  // One point for each day from seven days ago to yesterday.
  expect(trend.points).toHaveLength(7);
});

test('a receipt of the list opens with the lines that make its amount', async () => {
  const { items } = await read<SalesDocuments>(salesPaths.documents);
  const [document] = items;
  // The details of one receipt come from the same report as all lines; `receipt_no` narrows them.
  const lines = await read<SalesDetails>(salesPaths.receiptLines, `${lastWeek}&receipt_no=${document?.receipt_no}`);
  expect(lines.totals.quantity).toBe(document?.item_count);
  expect(cents(lines.totals.receipt_amount)).toBe(cents(document?.sale_amount ?? 0));
});

test('people and ways of paying can be chosen one or several, and are named in the reply', async () => {
  const one = async (filter: string) =>
    (await read<SalesDocuments>(salesPaths.documents, `${lastWeek}&${filter}`)).total;
  const both = encodeURIComponent('["1","2"]');
  // The totals add up because a receipt has just one register. The same sum wouldn't hold for ways
  // of paying, as one receipt may have several.
  expect(await one(`register=${both}`)).toBe((await one('register=1')) + (await one('register=2')));
  const cash = await read<SalesDocuments>(salesPaths.documents, `${lastWeek}&payment_method=pesos&page_size=100`);
  expect(cash.applied_filters).toEqual({ register: '', operator: '', payment_method: 'pesos' });
  // Collects the receipts that break the rule, so a failure shows them instead of only saying
  // false.
  expect(cash.items.filter(({ cash_amount }) => cash_amount === 0)).toEqual([]);
});

test('the registers to choose are those that sold, with the devices that may still take cash', async () => {
  const till = await TestTill.open(shop, 'LINMEI');
  await till.enter({ openingCash: 0 });
  const options = async () => (await read<SalesDocuments>(salesPaths.documents)).register_options;
  const own = { code: '98', name: '收银台 98 · Equipo de LINMEI' };
  expect(await options()).toEqual([
    ...['1', '2', '3'].map((code) => expect.objectContaining({ code, selectable: true, checkout_permitted: true })),
    expect.objectContaining({ ...own, selectable: true, checkout_permitted: true }),
    expect.objectContaining({ code: null, name: '理货手持机', selectable: false, checkout_permitted: true }),
  ]);
  // Opens the accounts beside the running shop and changes them underneath it, to see that the
  // next request already goes by the new state.
  const accounts = new BetterSqlite3(join(shop.dataDir, 'accounts.db'));
  accounts.exec(`UPDATE grants SET status = 'revoked'`);
  // All five options were permitted before; with the grants revoked three are left.
  expect((await options()).filter(({ checkout_permitted }) => checkout_permitted)).toHaveLength(3);
  // The later tests use the same shop, so the grants are made active again.
  accounts.exec(`UPDATE grants SET status = 'active'`);
  accounts.close();
});

test('who may read products sees no reports', async () => {
  const reader = await shop.signedIn('CARLOS');
  expect((await reader.get(`${salesPaths.documents}?${lastWeek}`)).status).toBe(403);
});

const reports = [salesPaths.documents, salesPaths.details, salesPaths.categories, salesPaths.dailyTrend];

// Each row is a range that can't be answered: too long, not a date, backwards, incomplete, or with
// a minute that doesn't fit its day.
test.each([
  { days: 'start_date=2026-12-01&end_date=9999-12-31', why: 'reach into the year 9999' },
  { days: 'start_date=0001-01-01&end_date=2026-12-01', why: 'begin with the calendar' },
  { days: 'start_date=abc&end_date=2026-12-01', why: 'are none' },
  { days: 'start_date=2026-02-30&end_date=2026-12-01', why: 'are in no calendar' },
  { days: 'start_date=2026-12-02&end_date=2026-12-01', why: 'run backwards' },
  { days: 'end_date=2026-12-01', why: 'are missing' },
  { days: `${lastWeek}&start_at=ayer`, why: 'begin at no minute' },
  { days: `${lastWeek}&start_at=${today}T10:30`, why: 'begin at a minute of another day' },
])('days that $why are refused in plain words by every report', async ({ days }) => {
  // Every report is asked, since each is a path of its own and could miss the check.
  for (const path of reports)
    expect(await owner.get(`${path}?${days}`)).toMatchObject({
      status: 400,
      body: { detail: expect.stringMatching(/日期|时间|start_date/) },
    });
});

test('ten years are shown month by month', async () => {
  const [year, month] = today.split('-').map(Number) as [number, number];
  const trend = await read<SalesTrend>(salesPaths.dailyTrend, `start_date=${year - 10}-01-15&end_date=${today}`);
  // Ten full years of 12 months and the months begun this year: in March that is 120 + 3 = 123.
  // January of the first year counts although the range starts on the 15th.
  expect(trend.points).toHaveLength(120 + month);
});
