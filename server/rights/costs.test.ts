import { join } from 'node:path';
import BetterSqlite3 from 'better-sqlite3';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { editorPaths } from '../../contract/editor';
import { type InquiryRow, inquiryPaths } from '../../contract/inquiry';
import { type SalesDetails, salesPaths } from '../../contract/sales';
import { startTestShop, type TestShop, type Visitor } from '../shop-under-test';
import { addDays, storeDay } from '../store/store-time';

let shop: TestShop;
/** May change prices. */
let manager: Visitor;
/** May look at products. */
let employee: Visitor;
let barcode: string;
beforeAll(async () => {
  shop = await startTestShop();
  [manager, employee] = await Promise.all([shop.signedIn('LINMEI'), shop.signedIn('CARLOS')]);
  barcode = (await manager.get<InquiryRow[]>(`${inquiryPaths.recent}?limit=1`)).body[0]?.barcode ?? '';
});
afterAll(() => shop.close());

const costs = /"(cost_price|carton_price|after_tax_price|total_fee_percent|profit_percent|suggested_retail_price)":\d/;
const retail = /"retail_price":\d/;

test.each<[string, (visitor: Visitor) => Promise<{ body: unknown }>]>([
  ['a search', (visitor) => visitor.get(`${inquiryPaths.search}?q=&limit=20`)],
  ['the latest changes', (visitor) => visitor.get(`${inquiryPaths.recent}?limit=20`)],
  ['the whole list', (visitor) => visitor.get(`${inquiryPaths.list}?limit=50000`)],
  ['a scan', (visitor) => visitor.get(inquiryPaths.barcodeResolution + barcode)],
  ['several products', (visitor) => visitor.post(inquiryPaths.batchRead, { barcodes: [barcode] })],
  ['the editor', (visitor) => visitor.get(`${editorPaths.product}${barcode}/editor-context`)],
])('%s tells costs only to those who may know them', async (_title, ask) => {
  const [known, hidden] = await Promise.all(
    [manager, employee].map(async (who) => JSON.stringify((await ask(who)).body)),
  );
  expect(known).toMatch(costs);
  expect(hidden).toMatch(retail);
  expect(hidden).not.toMatch(costs);
});

test('nor does the order of a list', async () => {
  const order = async (visitor: Visitor, direction: string) => {
    const path = `${inquiryPaths.recent}?sort=cost_price&direction=${direction}`;
    return (await visitor.get<InquiryRow[]>(path)).body.map((row) => row.barcode);
  };
  expect(await order(manager, 'asc')).not.toEqual(await order(manager, 'desc'));
  expect(await order(employee, 'asc')).toEqual(await order(employee, 'desc'));
});

test('nor do the sales, whose profit would tell them', async () => {
  const accounts = new BetterSqlite3(join(shop.dataDir, 'accounts.db'));
  accounts.exec(`UPDATE grants SET rights = json_set(rights, '$.remote_reports', json('true'))`);
  accounts.close();
  const today = storeDay(Date.now());
  const path = `${salesPaths.details}?start_date=${addDays(today, -30)}&end_date=${today}&product_name=a`;
  const profits = async (visitor: Visitor) =>
    (await visitor.get<SalesDetails>(path)).body.items.map(({ profit_amount }) => profit_amount);
  expect(await profits(manager)).toContainEqual(expect.any(Number));
  expect(new Set(await profits(employee))).toEqual(new Set([null]));
});
