/*
 * Checks what people see of a run: how offers are matched, judged, filtered and sorted, which runs
 * still show results, and what bundles bring. Each test builds its own store in memory, so none
 * depends on another. Offers go in through the functions that a real crawl uses, and rowsOf asks
 * the two questions of a results page, first for positions and then for rows. The helpers fill in
 * one ordinary product and one ordinary offer, and a test names only what differs.
 */
import BetterSqlite3, { type Database } from 'better-sqlite3';
import { expect, test } from 'vitest';
import type { PurchaseResultRow } from '../../../contract/purchase';
import type { Id } from '../../../contract/values';
import { prepareStoreTables } from '../../store/schema';
import { dayMs } from '../../store/store-time';
import { promotionCombos } from './combos';
import { type ResultsSearch, resultRows, resultsFound } from './result-questions';
import { resultRuns, runHistory } from './run-records';
import { beginRun, endRun, recountMatches, type SupplierOffer, storeCombos, storeOffers } from './runs';
import type { StoreMetric } from './store-metrics';

/**
 * Fixed, so that the windows of sales and the seven days of results can be tested to the second;
 * today has to stay the day of this moment.
 */
const now = Date.parse('2026-03-12T18:00:00Z');
const today = '2026-03-12';
const yerba = '7790387113120';

interface Product {
  barcode?: string;
  retail?: number;
  profit?: number | null;
}

/**
 * Pass {} for one ordinary product, as no argument leaves the shop empty. Retail 130 at 30 percent
 * profit makes a reference cost of 100, so a price reads as its percentage of that. A profit of
 * null stays null, since defaults replace undefined alone.
 */
function storeWith(...products: Product[]): Database {
  const db = new BetterSqlite3(':memory:');
  prepareStoreTables(db);
  const insert = db.prepare(
    `INSERT INTO products (barcode, name, retail_price, profit_percent, updated_at) VALUES (?, ?, ?, ?, '')`,
  );
  for (const { barcode = yerba, retail = 130, profit = 30 } of products)
    insert.run(barcode, `马黛茶 Yerba ${barcode}`, retail, profit);
  return db;
}

const offer = (given: Partial<SupplierOffer> = {}): SupplierOffer => ({
  ...{ code: 'A1', ean: yerba, name: 'YERBA 500 G', price: 100, inStock: true },
  ...given,
});

/**
 * The supplier is the one that the bindings below name. Positions count from 1 in the order of the
 * offers, and come back as the ids of the rows.
 */
function read(db: Database, offers: readonly SupplierOffer[], { at = now, branch = 'Centro' } = {}): Id {
  const id = beginRun(db, { supplier: 'vital', branch, name: 'Vital' }, at);
  storeOffers(db, id, offers);
  endRun(db, id, { status: 'completed' }, at);
  return id;
}

/**
 * The metrics go to the second question alone; the first one loads a metric only to sort by it.
 */
function rowsOf(db: Database, search: Partial<ResultsSearch> & { runId: Id }, metrics: StoreMetric[] = []) {
  const positions = resultsFound(db, { today, ...search });
  const bytes = resultRows(db, { runId: search.runId, positions, metrics, today });
  return JSON.parse(Buffer.from(bytes).toString()) as PurchaseResultRow[];
}

// At 98 the markup is 32 / 98, about 0.33, which lies in the class from 0.3 on. 1200 is more than
// four times the reference cost of 100, so it is taken for another quantity. Unknown stock is not
// the same as none: null is judged by its price.
test.each<[what: string, status: string, offer: Partial<SupplierOffer>, product?: Product]>([
  ['sold for a third more than it costs', '好利润', { price: 98 }],
  ['dearer than the shop sells it', '普通', { price: 140 }],
  ['not there', '缺货', { inStock: false }],
  ['perhaps there', '好利润', { price: 98, inStock: null }],
  ['unknown to the shop', '未匹配', { ean: '7790000000000' }],
  ['without any code', '未匹配', { ean: '', code: '' }],
  ['the price of a carton', '价格异常', { price: 1200 }],
  ['without a price', '价格异常', { price: 0 }],
  ['written without the leading zero', '好利润', { ean: '12345678905', price: 98 }, { barcode: '012345678905' }],
  ['written with a leading zero', '好利润', { ean: '0012345678905', price: 98 }, { barcode: '12345678905' }],
])('an offer %s is %s', (_what, status, given, product = {}) => {
  const db = storeWith(product);
  expect(rowsOf(db, { runId: read(db, [offer(given)]) })).toMatchObject([{ result_status: status }]);
});

test('an offer stands beside what the product may cost, and the figures that were asked for', () => {
  const db = storeWith({ retail: 130, profit: 30 });
  // Two entries of sold goods share one gid, as after a change of name; the sales of both must
  // count for the product.
  db.exec(`UPDATE products SET stock = 7, cost_price = 80, total_fee_percent = 21;
    INSERT INTO sold_goods (gid, barcode, name) SELECT gid, barcode, name FROM products;
    INSERT INTO sold_goods (gid, barcode, name) SELECT gid, barcode, 'former name' FROM products;
    INSERT INTO cashiers (number, name) VALUES ('1', 'Ana');
    INSERT INTO sales (receipt_no, register, cashier_id, sold_at, item_count, amount_cents) VALUES ('1', '1', 1, '', 1, 1)`);
  const sell = db.prepare(
    `INSERT INTO sale_lines (sale_id, goods_id, sold_at, barcode, name, quantity, unit_price_cents, original_price_cents, amount_cents)
     VALUES (1, ?, ?, '', '', ?, 1, 1, 1)`,
  );
  // Thirty days up to and with 12 March begin on 11 February. The first sale falls on that
  // midnight and the second a second earlier, so 30 days hold 2 and 60 days hold 2 + 5 = 7. The
  // 100 are older than both.
  sell.run(1, '2026-02-11 00:00:00', 2);
  sell.run(2, '2026-02-10 23:59:59', 5);
  sell.run(1, '2025-09-13 23:59:59', 100);

  const runId = read(db, [offer({ price: 115 })]);
  const [row] = rowsOf(db, { runId }, ['store_stock', 'sales_30_days', 'sales_60_days', 'after_tax_price']);
  // 130 / 1.3 is 100, and 115 lies 15 percent above it. The after-tax price comes from the cost:
  // 80 × 1.21 = 96.8.
  expect(row).toMatchObject({ reference_cost: 100, cost_change_percent: 15, profit: 15, match_barcode: yerba });
  expect(row).toMatchObject({ store_stock: 7, sales_30_days: 2, sales_60_days: 7, after_tax_price: 96.8 });
  expect(row).not.toHaveProperty('sales_180_days');
  expect(row).not.toHaveProperty('cost_price');
});

test.each<[limit: number, price: number, product: Product, isShown: boolean]>([
  [15, 115, { retail: 130, profit: 30 }, true],
  [15, 115.01, { retail: 130, profit: 30 }, false],
  // Binary fractions put these a little above the limit.
  [15, 2.3, { retail: 2.3, profit: 15 }, true],
  [0, 1.84, { retail: 2.3, profit: 25 }, true],
  [1000, 1, { profit: 0 }, false],
  [1000, 1, { profit: null }, false],
])('within %d percent: %d for %j is %s', (limit, price, product, isShown) => {
  const db = storeWith(product);
  expect(rowsOf(db, { runId: read(db, [offer({ price })]), limit })).toHaveLength(Number(isShown));
});

test('an offer is shown if only its cartons are cheap enough', () => {
  const db = storeWith({});
  const tiers = [{ unit_price: 90, minimum_quantity: 12, label: '整箱' }];
  const runId = read(db, [offer({ price: 120, tiers }), offer({ price: 120 })]);
  // The tier at 90 lies 10 percent below the reference cost, the single price 20 above it. The
  // second offer has the same price and no tier, so it drops out.
  expect(rowsOf(db, { runId, limit: 0 })).toMatchObject([{ id: 1, price_tiers: tiers }]);
});

test('a code that somebody has bound stands for its product; one that a program has bound waits for somebody', () => {
  const db = storeWith({ barcode: '111' }, { barcode: '222' }, {});
  const bind = db.prepare(
    'INSERT INTO sku_bindings (supplier, sku, barcode, is_primary, origin) VALUES (?, ?, ?, ?, ?)',
  );
  const runId = read(db, [
    offer({ code: 'A1', ean: yerba }),
    offer({ code: 'B2', ean: '' }),
    offer({ code: 'C3', ean: '' }),
  ]);
  // The binding of A1 to 111 wins over its EAN, and its second one isn't primary, so it is passed
  // over. B2 was bound by a program and waits. C3 is bound for another supplier, which says
  // nothing about this one.
  bind.run('vital', 'A1', '111', 1, 'manual');
  bind.run('vital', 'A1', '222', 0, 'manual');
  bind.run('vital', 'B2', '222', 1, 'automatic');
  bind.run('nini', 'C3', '222', 1, 'manual');
  expect(rowsOf(db, { runId, sort: 'ean' })).toMatchObject([
    { match_barcode: '111', result_status: '好利润' },
    { match_barcode: '222', result_status: '待复核' },
    { match_barcode: '', result_status: '未匹配' },
  ]);
  // The codes were bound after the run had ended, so its counts are worked out again before they
  // are compared.
  recountMatches(db, 'vital');
  expect(resultRuns(db, now)).toMatchObject([{ matched_count: 2, review_count: 1, unmatched_count: 1 }]);

  // A binding whose product is gone no longer counts, and the offer falls back to its EAN. The
  // search finds it by its code, in small letters too.
  db.exec(`DELETE FROM products WHERE barcode = '111'`);
  expect(rowsOf(db, { runId, text: 'a1' })).toMatchObject([{ match_barcode: yerba }]);
});

test('the best bargain comes first, and what nobody can buy comes last', () => {
  const db = storeWith({});
  const prices = [
    offer({ price: 110 }),
    offer({ price: 0 }),
    offer({ price: 70, inStock: false }),
    offer({ price: 90 }),
  ];
  const runId = read(db, prices);
  // By default the change in cost decides: -10 percent for the fourth, 10 for the first. The one
  // without a price and the one out of stock have no weight and keep their own order. Sorted by a
  // column, they are ranked by their price like the others.
  expect(rowsOf(db, { runId }).map(({ id }) => id)).toEqual([4, 1, 2, 3]);
  expect(rowsOf(db, { runId, sort: 'unit_price', direction: 'desc' }).map(({ id }) => id)).toEqual([1, 4, 3, 2]);
});

test('a search finds all words, in any order and without accents', () => {
  const db = storeWith({ barcode: '1' }, { barcode: '2' });
  const runId = read(db, [
    offer({ name: 'AZÚCAR LEDESMA 1 KG', ean: '1' }),
    offer({ name: 'AZUCAR CHANGO', ean: '2' }),
  ]);
  expect(rowsOf(db, { runId, text: 'ledesma azucar' }).map(({ id }) => id)).toEqual([1]);
});

test('new results replace the former ones of the same branch alone, and leave after seven days', () => {
  const db = storeWith({});
  const former = read(db, [offer()]);
  const elsewhere = read(db, [offer()], { branch: 'Norte' });
  const newest = read(db, [offer()], { at: now + dayMs });
  const shown = (at: number): Id[] => resultRuns(db, at).map(({ id }) => id);
  // The ages decide at the boundary: after seven days the run of Norte is exactly seven days old
  // and gone, while the newest is six. The history keeps all three.
  expect(shown(now + dayMs)).toEqual([newest, elsewhere]);
  expect(shown(now + 7 * dayMs)).toEqual([newest]);
  expect(shown(now + 8 * dayMs)).toEqual([]);
  expect(runHistory(db, now).map(({ id }) => id)).toEqual([newest, elsewhere, former]);
  // A page that is still reading the former ones must not take what it has for the whole list.
  expect(() => resultRows(db, { runId: former, positions: [1], metrics: [], today })).toThrow('已被新结果覆盖');
});

test.each(['failed', 'needs_attention'] as const)('a run that %s leaves the former results', (status) => {
  const db = storeWith({});
  const former = read(db, [offer()]);
  const id = beginRun(db, { supplier: 'vital', branch: 'Centro', name: 'Vital' }, now);
  // The offers were stored before the run ended badly; they count as processed, yet the results
  // shown stay those of the former run.
  storeOffers(db, id, [offer()]);
  endRun(db, id, { status, error: 'Sin conexión' }, now);
  expect(resultRuns(db, now).map((run) => run.id)).toEqual([former]);
  expect(runHistory(db, now)[0]).toMatchObject({ status, error: 'Sin conexión', processed_count: 1 });
});

test('a bundle brings what its articles are sold for, if the shop sells them all', () => {
  const db = storeWith({ barcode: '1', retail: 100 }, { barcode: '2', retail: 50 });
  // The run is left open, as bundles are read by the run's id whatever its status.
  const id = beginRun(db, { supplier: 'vital', branch: null, name: 'Vital' }, now);
  storeOffers(db, id, [offer({ code: 'A', ean: '1' }), offer({ code: 'B', ean: '2' }), offer({ code: 'C', ean: '3' })]);
  const items = (...codes: string[]) => codes.map((code) => ({ code, quantity: 2 }));
  storeCombos(db, id, [
    { name: 'A + B', description: '', price: 240, items: items('A', 'B') },
    { name: 'A + C', description: '', price: 240, items: items('A', 'C') },
  ]);
  // Two of each make 2 × 100 + 2 × 50 = 300. C has no product, so its bundle gets no total, though
  // A alone would bring 200.
  expect(promotionCombos(db, id)).toMatchObject([
    { status: '利润机会', sales_total: 300, profit: 60, markup: 0.25 },
    { status: '未匹配', sales_total: null, profit: null, markup: null },
  ]);
});
