/*
 * Runs the tax routes over HTTP against a started test shop, as an owner of two shops. The
 * expected sums of sales and IVA are worked out from the shop's own SQLite rows, opened beside the
 * server. The tests share the shop and the current month, and a later save replaces an earlier
 * one, so an entered value can be relied on only within the test that saved it.
 */
import BetterSqlite3 from 'better-sqlite3';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { headers } from '../../../contract/core';
import { salesPaths, type TaxInput, type TaxInvoiceMonth, type TaxTrend } from '../../../contract/sales';
import { demoResource } from '../../demo';
import { startTestShop, type TestShop, type Visitor } from '../../shop-under-test';
import { storeDay } from '../../store/store-time';
import { testPaths } from '../../test-controls';

const otherResource = 'hongyun-avellaneda-3115';
let shop: TestShop;
let owner: Visitor;

/**
 * Closes its connection also when `work` throws, so a failed expectation leaves no file open.
 */
function inDatabase<Result>(name: string, work: (db: BetterSqlite3.Database) => Result): Result {
  const db = new BetterSqlite3(`${shop.dataDir}/${name}.db`);
  try {
    return work(db);
  } finally {
    db.close();
  }
}

beforeAll(async () => {
  vi.stubEnv('TEST_CONTROLS', '1');
  shop = await startTestShop({ demoProducts: 200 });
  owner = await shop.signedIn();
  // One owner, two shops.
  inDatabase('accounts', (db) =>
    db.exec(`UPDATE resources SET owner_id = (SELECT owner_id FROM resources WHERE id = '${demoResource}')`),
  );
});
afterAll(async () => {
  vi.unstubAllEnvs();
  await shop.close();
});

const today = storeDay(Date.now());
const month = today.slice(0, 7);
const inShop = (resourceId = demoResource) => ({ [headers.databaseResource]: resourceId });
const readMonth = async (resourceId?: string) =>
  (await owner.get<TaxInvoiceMonth>(`${salesPaths.taxMonths}${month}`, inShop(resourceId))).body;
/**
 * `body` is spread after the month so that a case can replace it, as the one with 2026-13 does.
 */
const save = (body: object, resourceId?: string) =>
  owner.send('PUT', salesPaths.saveTaxInput, { month, ...body }, inShop(resourceId));

test('a month’s IVA is that of its receipts, line by line, and stays when a category’s rate changes', async () => {
  // Gives each sale line the rate of its subcategory, else of its main category, else 2100 basis
  // points, which is 21 percent. It has to run before the UPDATE below, because the expectations
  // need the rates from before the change.
  const lines = inDatabase(`stores/${demoResource}`, (db) =>
    db
      .prepare<[string], { month: string; pesos: number; percent: number }>(
        `SELECT substr(s.sold_at, 1, 7) AS month, l.amount_cents / 100.0 AS pesos,
           coalesce(sub.tax_rate_bp, main.tax_rate_bp, 2100) / 100.0 AS percent
         FROM sales s JOIN sale_lines l ON l.sale_id = s.id LEFT JOIN products p ON p.gid = l.gid
         LEFT JOIN categories sub ON sub.id = p.subcategory_id LEFT JOIN categories main ON main.id = p.category_id
         WHERE s.sold_at <= ?`,
      )
      .all(`${today} 23:59:59`),
  );
  const sum = (month: string, worth: (line: (typeof lines)[number]) => number): number =>
    lines.filter((line) => line.month === month).reduce((total, line) => total + worth(line), 0);
  // The tax is contained in the price: 121 pesos at 21 percent give 121 - 121 / 1.21 = 21.
  const taxOf = (month: string) => sum(month, ({ pesos, percent }) => pesos - pesos / (1 + percent / 100));
  // With a single rate among the lines, a calculation that ignores the rate of each line would
  // pass as well.
  expect(new Set(lines.map(({ percent }) => percent)).size).toBeGreaterThan(1);
  // From here on a figure worked out with the categories' current rates would miss the expected
  // one.
  inDatabase(`stores/${demoResource}`, (db) => db.exec('UPDATE categories SET tax_rate_bp = 2700'));

  const { outbound, start_date, end_date } = await readMonth();
  expect([start_date, end_date]).toEqual([`${month}-01`, today]);
  expect(outbound.total_amount).toBeCloseTo(
    sum(month, ({ pesos }) => pesos),
    2,
  );
  // One decimal allows a difference below 0.05, since the reply is rounded to cents and the
  // expected sum isn't.
  expect(outbound.tax_amount).toBeCloseTo(taxOf(month), 1);

  const { points } = (await owner.get<TaxTrend>(salesPaths.taxTrend, inShop())).body;
  expect([points.length, points.at(-1)?.month]).toEqual([12, month]);
  for (const point of points) expect(point.tax_amount).toBeCloseTo(taxOf(point.month), 1);
});

test('what was entered stays with its shop and month, and is compared with what was sold', async () => {
  const entered = { inbound_total: 1210.5, inbound_tax: 210.09, bank_deposit_total: 900 };
  const platforms = { mercado_pago: 600, cuenta_dni: 300, other_platform: 0 };
  await save({ ...entered, ...platforms });
  // The same month in the other shop gets quite different amounts, so a mix-up of the two would
  // show in the read that follows.
  await save({ inbound_total: 1, inbound_tax: 1, bank_deposit_total: 500_000 }, otherResource);
  const { inbound, comparison, outbound } = await readMonth();
  expect(inbound).toEqual({ ...entered, ...platforms, updated_at: expect.any(String) });
  // How far the tax sold lies above the tax entered: 420.18 against 210.09 would be 100 percent.
  expect(comparison.tax_difference_percent).toBeCloseTo((outbound.tax_amount / 210.09 - 1) * 100, 9);
  expect(comparison.bank_deposit_percent).toBeCloseTo((outbound.invoice_total / 900 - 1) * 100, 9);
  const noPlatforms = { mercado_pago: null, cuenta_dni: null, other_platform: null };
  // The platforms weren't sent for this shop and come back as null, whereas the 0 sent for the
  // first shop comes back as 0.
  expect((await readMonth(otherResource)).inbound).toMatchObject({ bank_deposit_total: 500_000, ...noPlatforms });
  const earlier = await owner.get<TaxInput>(`${salesPaths.taxInput}2026-01`, inShop());
  expect(earlier.body).toMatchObject({ start_date: '2026-01-01', end_date: '2026-01-31', inbound: null });
});

test('entries are kept also while the store’s computer is away', async () => {
  await owner.post(testPaths.host, { online: false });
  const { status } = await save({ inbound_total: 50, inbound_tax: 5, bank_deposit_total: 0 });
  const kept = await owner.get<TaxInput>(`${salesPaths.taxInput}${month}`, inShop());
  // Comes before the expectations, because a failing one throws and would leave the store offline
  // for the tests after it.
  await owner.post(testPaths.host, { online: true });
  expect([status, kept.body.inbound?.inbound_total]).toEqual([200, 50]);
});

test.each([
  ['more tax than the invoices come to', { inbound_tax: 101 }, 'inbound_tax'],
  ['less than nothing', { bank_deposit_total: -1 }, 'bank_deposit_total'],
  ['a platform that is no number', { mercado_pago: '12-3' }, 'mercado_pago'],
  ['no month', { month: '2026-13' }, 'month'],
])('refuses %s', async (_, wrong, field) => {
  // Each case spoils one field of a body that is otherwise accepted. Tax equal to the total still
  // passes; 101 of 100 is the first whole peso too many.
  const { status, body } = await save({ inbound_total: 100, inbound_tax: 100, bank_deposit_total: 0, ...wrong });
  expect([status, body.field]).toEqual([400, field]);
});
