import { afterAll, beforeAll, expect, test } from 'vitest';
import type { CategorySales, SalesDetails, SalesDocuments, SalesTrend } from '../../contract/sales';
import { salesPaths } from '../../contract/sales';
import { addDays, storeDay } from '../store/store-time';
import { startTestShop, type TestShop, type Visitor } from '../test-shop';

let shop: TestShop;
let owner: Visitor;

beforeAll(async () => {
  shop = await startTestShop({ demoProducts: 200 });
  owner = await shop.signedIn();
});
afterAll(() => shop.close());

const today = storeDay(Date.now());
const lastWeek = `start_date=${addDays(today, -7)}&end_date=${addDays(today, -1)}`;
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
  expect(amount).toBeGreaterThan(0);
  expect([details.totals.amount, categories.summary.amount, trend.sale_amount].map(cents)).toEqual([
    amount,
    amount,
    amount,
  ]);
  expect(trend.points).toHaveLength(7);
});

test('a receipt of the list opens with the lines that make its amount', async () => {
  const { items } = await read<SalesDocuments>(salesPaths.documents);
  const [document] = items;
  const lines = await read<SalesDetails>(salesPaths.receiptLines, `${lastWeek}&receipt_no=${document?.receipt_no}`);
  expect(lines.items).toHaveLength(document?.item_count ?? 0);
  expect(cents(lines.totals.receipt_amount)).toBe(cents(document?.sale_amount ?? 0));
});

test('people and ways of paying can be chosen one or several, and are named in the reply', async () => {
  const one = async (filter: string) =>
    (await read<SalesDocuments>(salesPaths.documents, `${lastWeek}&${filter}`)).total;
  const both = encodeURIComponent('["1","2"]');
  expect(await one(`register=${both}`)).toBe((await one('register=1')) + (await one('register=2')));
  const cash = await read<SalesDocuments>(salesPaths.documents, `${lastWeek}&payment_method=pesos&page_size=100`);
  expect(cash.applied_filters).toEqual({ register: '', operator: '', payment_method: 'pesos' });
  expect(cash.items.filter(({ cash_amount }) => cash_amount === 0)).toEqual([]);
});

test('who may read products sees no reports', async () => {
  const reader = await shop.signedIn('CARLOS');
  expect((await reader.get(`${salesPaths.documents}?${lastWeek}`)).status).toBe(403);
});
