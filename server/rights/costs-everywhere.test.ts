import { join } from 'node:path';
import BetterSqlite3 from 'better-sqlite3';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { backupPaths } from '../../contract/backup';
import { catalogPaths } from '../../contract/catalog';
import { corePaths } from '../../contract/core';
import { editorPaths } from '../../contract/editor';
import { catalogSortFields, inquiryPaths } from '../../contract/inquiry';
import { type LabelLayout, productFields } from '../../contract/label-layout';
import { labelPrintPaths } from '../../contract/label-print';
import { peoplePaths } from '../../contract/people';
import { productRiskPaths } from '../../contract/product-risk';
import { purchasePaths } from '../../contract/purchase';
import { salesPaths } from '../../contract/sales';
import { staffPaths } from '../../contract/staff-page';
import { ratePaths } from '../../contract/tools';
import { demoResource } from '../demo';
import { changeStore, LabelPerson } from '../label-print/printing-under-test';
import { routes } from '../routes';
import { startTestShop, type TestShop, type Visitor } from '../shop-under-test';
import { signedInPhone } from '../staff/phone-under-test';
import { addDays, storeDay } from '../store/store-time';

const addresses = new Set<string>();
let shop: TestShop;
let owner: Visitor;
/** Has every right to read but the one to know the costs. */
let employee: Visitor;
let sold: { barcode: string; supplier: number };

beforeAll(async () => {
  routes.unshift((app) => {
    app.addHook('onRoute', ({ method, url }) => {
      if ([method].flat().includes('GET') && url.startsWith('/api/')) addresses.add(url);
    });
  });
  shop = await startTestShop();
  // The shop's computer answers all that the server does, and more.
  owner = (await shop.signedIn()).at(shop.hostUrl);
  employee = (await shop.signedIn('CARLOS')).at(shop.hostUrl);
  await owner.get(inquiryPaths.recent);
  const accounts = new BetterSqlite3(join(shop.dataDir, 'accounts.db'));
  accounts.exec(`UPDATE grants SET rights = json_set(rights, '$.lan_reports', json('true'))`);
  accounts.close();
  const store = new BetterSqlite3(join(shop.dataDir, 'stores', `${demoResource}.db`));
  const found = store.prepare<[], typeof sold>(
    'SELECT barcode, supplier_id AS supplier FROM product_suppliers JOIN sale_lines USING (gid) LIMIT 1',
  );
  sold = found.get() ?? { barcode: '', supplier: 0 };
  store.close();
});
afterAll(() => shop.close());

/** What each product costs the shop, what it and its category add to that, and its suppliers' code for it. */
const buyAt = {
  low: () => change('100 + gid', 10),
  /** The other way round, so that an order would tell. */
  high: () => change('900 - gid', 20),
};

const change = (cost: string, percent: number): void =>
  changeStore(
    shop,
    `UPDATE products SET cost_price = ${cost}, carton_price = ${cost}, total_fee_percent = ${percent}, profit_percent = ${cost},
       purchase = json_object('currency', 'USD', 'cost_usd', '${percent}', 'rate', '1', 'cost_source', 'unit');
     UPDATE product_suppliers SET item_code = 'CODIGO-${percent}-' || gid;
     UPDATE sale_lines SET cost_cents = ${cost};
     UPDATE categories SET default_profit_percent = ${percent} + id;`,
  );

/** As the pages ask, and with whatever else some route may want to know. */
function addressOf(route: string, more: Record<string, string> = {}): string {
  const today = storeDay(Date.now());
  const first = addDays(today, -300);
  const { barcode, supplier } = sold;
  const inPath: Record<string, string> = { code: barcode, barcode, month: today.slice(0, 7), year: today.slice(0, 4) };
  const path = route.replace(/:(\w+)/g, (_, name: string) => inPath[name] ?? demoResource);
  const query = new URLSearchParams({
    ...{ barcode, barcodes: barcode, codes: barcode, code: 'X', item_code: 'X', q: 'a', limit: '50', wait: '0' },
    ...{ supplier_id: String(supplier), resource_id: demoResource, resource: demoResource },
    ...{ source: 'LUMATRA', catalog_action: 'match', range_key: '30', product_name: 'a', period_count: '2' },
    ...{ start_date: first, end_date: today, start: first, end: today, end_exclusive: '2100-01-01' },
    ...{ start_at: `${first}T00:00`, end_at: `${today}T23:59` },
    ...more,
  });
  return `${path}?${query}`;
}

type Ask = (visitor: Visitor) => Promise<{ status: number; body: unknown }>;

/** By what is asked. */
async function questions(): Promise<Map<string, Ask>> {
  // An open stream, which names the barcodes of what has changed.
  addresses.delete(`${corePaths.resources}:id/events`);
  const asked = new Map<string, Ask>();
  const read = (name: string, address: string) => asked.set(name, (visitor) => visitor.get(address));
  for (const route of addresses) read(route, addressOf(route));
  read(salesPaths.periodComparison, addressOf(salesPaths.periodComparison, { start_at: '', end_at: '' }));
  for (const sort of catalogSortFields)
    read(`in the order of ${sort}`, addressOf(inquiryPaths.search, { sort, direction: 'asc' }));
  const barcodes = { barcodes: [sold.barcode], include_detail_fields: true };
  asked.set(inquiryPaths.batchRead, (visitor) => visitor.post(inquiryPaths.batchRead, barcodes));
  const items = await new LabelPerson(employee).select([sold.barcode]);
  const { body: profile } = await new LabelPerson(employee).saveProfile({ design_layout: labelOfAllFields });
  asked.set(
    labelPrintPaths.preview,
    async (visitor) => (await new LabelPerson(visitor).preview(profile, items)).answer,
  );
  const phone = await signedInPhone(shop, buyer);
  for (const [path, body] of [
    [staffPaths.lookup, { barcode: sold.barcode }],
    [staffPaths.search, { query: 'queso' }],
    [staffPaths.labels, { operation: 'immediate_context', payload: { barcode: sold.barcode } }],
    [staffPaths.app, { method: 'GET', path: salesPaths.documents }],
  ] as const)
    asked.set(path, () => phone.ask(path, body));
  return asked;
}

/** Of the shop's own people, who have no account: she buys, and reads the sales. */
const buyer = '8001000001';

const labelOfAllFields: LabelLayout = {
  schema: 1,
  paper: { width_mm: 60, height_mm: 40, margin_mm: 1, orientation: 'portrait' },
  label: { width_mm: 58, height_mm: 38 },
  grid: { rows: 1, columns: 1 },
  objects: Object.keys(productFields).map((field, line) => ({
    ...{ type: 'field', id: field, field, font_size_pt: 5, x_mm: 0, y_mm: line * 2, width_mm: 50, height_mm: 2 },
  })),
};

/** Whether something in the answers goes up and down with the costs. What else changes meanwhile never comes back. */
function follows(answers: readonly unknown[]): boolean {
  const [names = '', ...others] = answers.map((answer) => (isRecord(answer) ? Object.keys(answer).join() : ''));
  if (answers.every(isRecord) && others.every((other) => other === names))
    return Object.keys(answers[0] ?? {}).some(
      // Some tenths of a millisecond, which may come back.
      (name) => name !== 'server_timing' && follows(answers.map((answer) => answer[name])),
    );
  const [low, high, lowAgain, highAgain] = answers.map((answer) => JSON.stringify(answer));
  return low !== high && low === lowAgain && high === highAgain;
}

const isRecord = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null;

test('whatever the goods cost, who may not know it gets the same answers', async () => {
  const asked = [...(await questions())];
  const answers = { owner: asked.map((): unknown[] => []), employee: asked.map((): unknown[] => []) };
  const misunderstood = new Set<string>();
  for (const costs of ['low', 'high', 'low', 'high'] as const) {
    buyAt[costs]();
    for (const [place, [name, ask]] of asked.entries()) {
      answers.owner[place]?.push((await ask(owner)).body);
      const { status, body } = await ask(employee);
      if (status === 400) misunderstood.add(name);
      answers.employee[place]?.push(body);
    }
  }
  const told = (person: keyof typeof answers): string[] =>
    asked.flatMap(([name], place) => (follows(answers[person][place] ?? []) ? [name] : []));
  expect(told('owner')).toEqual(
    expect.arrayContaining([
      ...[backupPaths.feed, inquiryPaths.list, inquiryPaths.batchRead, labelPrintPaths.preview, salesPaths.details],
      ...[editorPaths.metadata, catalogPaths.categories, catalogPaths.posCategories, purchasePaths.suppliers],
    ]),
  );
  expect(told('employee')).toEqual([]);
  // What a new route wants to know has to stand in the address. These four have nothing of the shop's goods.
  const foreign = [purchasePaths.publishedCatalog, peoplePaths.profiles, ratePaths.yuanRate, productRiskPaths.products];
  expect([...misunderstood].filter((name) => !foreign.some((path) => name.startsWith(path)))).toEqual([]);
});
