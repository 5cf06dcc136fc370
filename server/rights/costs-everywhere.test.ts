import { join } from 'node:path';
import BetterSqlite3 from 'better-sqlite3';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { backupPaths } from '../../contract/backup';
import { catalogPaths } from '../../contract/catalog';
import { corePaths } from '../../contract/core';
import { editorPaths } from '../../contract/editor';
import { inquiryPaths } from '../../contract/inquiry';
import { demoResource } from '../demo';
import { routes } from '../routes';
import { startTestShop, type TestShop, type Visitor } from '../shop-under-test';
import { storeDay } from '../store/store-time';

/** What each product costs the shop, what it and its category add to that, what comes out, and its suppliers' code for it. */
const secret = /61617|6161717|84500|37\.13|73\.91|CODIGO-SECRETO/;

const addresses = new Set<string>();
let shop: TestShop;
let owner: Visitor;
/** Has every right to read but the one to know the costs. */
let employee: Visitor;
let sold: { barcode: string; supplier: number };

function inDatabase<Result>(name: string, work: (db: BetterSqlite3.Database) => Result): Result {
  const db = new BetterSqlite3(join(shop.dataDir, name));
  try {
    return work(db);
  } finally {
    db.close();
  }
}

beforeAll(async () => {
  routes.unshift((app) => {
    app.addHook('onRoute', ({ method, url }) => {
      if ([method].flat().includes('GET') && url.startsWith('/api/')) addresses.add(url);
    });
  });
  shop = await startTestShop();
  [owner, employee] = await Promise.all([shop.signedIn(), shop.signedIn('CARLOS')]);
  await owner.get(inquiryPaths.recent);
  inDatabase('accounts.db', (db) =>
    db.exec(`UPDATE grants SET rights = json_set(rights, '$.remote_reports', json('true'))`),
  );
  sold = inDatabase(`stores/${demoResource}.db`, (db) => {
    db.exec(`
      UPDATE products SET cost_price = 61617.17, carton_price = 61617.17, total_fee_percent = 0, profit_percent = 37.13,
        purchase = json_object('currency', 'USD', 'cost_usd', '61617.17', 'rate', '1', 'cost_source', 'unit');
      UPDATE product_suppliers SET item_code = 'CODIGO-SECRETO';
      UPDATE sale_lines SET cost_cents = 6161717;
      UPDATE categories SET default_profit_percent = 73.91;
    `);
    const found = db.prepare<[], typeof sold>(
      'SELECT barcode, supplier_id AS supplier FROM product_suppliers JOIN sale_lines USING (gid) LIMIT 1',
    );
    return found.get() ?? { barcode: '', supplier: 0 };
  });
});
afterAll(() => shop.close());

/** As the pages ask, and with whatever else some route may want to know. */
function questionTo(route: string): string {
  const today = storeDay(Date.now());
  const path = route.replace(/:(\w+)/g, (_, name: string) => (/code$/.test(name) ? sold.barcode : demoResource));
  const query = new URLSearchParams({
    ...{ barcode: sold.barcode, barcodes: sold.barcode, codes: sold.barcode, code: 'X', item_code: 'X', q: 'a' },
    ...{ supplier_id: String(sold.supplier), source: 'LUMATRA', resource_id: demoResource, limit: '50', wait: '0' },
    ...{ start_date: today, end_date: today, range_key: '30', product_name: 'a' },
    ...{ start_at: '2000-01-01', end_exclusive: '2100-01-01' },
  });
  return `${path}?${query}`;
}

test('no address tells what the goods cost to an employee who may only look at them', async () => {
  const tells = async (visitor: Visitor, answer: (visitor: Visitor) => Promise<{ body: unknown }>) =>
    secret.test(JSON.stringify((await answer(visitor)).body));
  // An open stream, which names the barcodes of what has changed.
  addresses.delete(`${corePaths.resources}:id/events`);
  const questions = [...addresses].map((route) => ({
    route,
    ask: (visitor: Visitor) => visitor.get(questionTo(route)),
  }));
  questions.push({
    route: inquiryPaths.batchRead,
    ask: (visitor) => visitor.post(inquiryPaths.batchRead, { barcodes: [sold.barcode], include_detail_fields: true }),
  });
  const [toOwner, toEmployee]: string[][] = [[], []];
  for (const { route, ask } of questions) {
    if (await tells(owner, ask)) toOwner?.push(route);
    if (await tells(employee, ask)) toEmployee?.push(route);
  }
  expect(toOwner).toEqual(
    expect.arrayContaining([
      ...[backupPaths.feed, inquiryPaths.list, inquiryPaths.batchRead, '/api/label-print/products'],
      ...[editorPaths.metadata, catalogPaths.categories, catalogPaths.posCategories],
    ]),
  );
  expect(toEmployee).toEqual([]);
});
