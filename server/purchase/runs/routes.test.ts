/*
 * Drives the purchase routes over HTTP against one shop that all tests share, with the owner
 * signed in once. A test usually sets how the crawls behave, starts one, waits for its end by
 * asking for its record again and again, and then looks at the rows, the dashboard or the
 * spreadsheet. Some tests open the shop's SQLite files beside the running server to change what it
 * will read next. Data and crawl settings outlive a test, so each test works with the run id that
 * it started itself and puts back what would disturb the next.
 */
import { join } from 'node:path';
import { read as readWorkbook, utils } from '@e965/xlsx';
import BetterSqlite3 from 'better-sqlite3';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { headers } from '../../../contract/core';
import { type Dashboard, databasePaths } from '../../../contract/database';
import {
  type CrawlStarted,
  type PurchaseResultRow,
  purchasePaths,
  type ResultRun,
  type ResultRunIndex,
} from '../../../contract/purchase';
import { demoResource } from '../../demo';
import { startTestShop, type TestShop, type Visitor } from '../../shop-under-test';
import { type CrawlSwitch, testPaths } from '../../test-controls';

let shop: TestShop;
let owner: Visitor;

beforeAll(async () => {
  // Stubbed before the shop starts, so that the server finds it whenever it looks.
  vi.stubEnv('TEST_CONTROLS', '1');
  // The first sixty are sold by weight, and no wholesaler has them.
  shop = await startTestShop({ demoProducts: 400 });
  owner = await shop.signedIn();
});
afterAll(async () => {
  vi.unstubAllEnvs();
  await shop.close();
});

const setCrawls = (given: CrawlSwitch) => owner.post(testPaths.crawls, given);
/**
 * Answers as soon as the crawl has begun. Once a later crawl of the same branch ends with offers,
 * the rows of this one are no longer shown, so an id shouldn't be carried over from one test to
 * another.
 */
const start = async (branch = 'AMBA'): Promise<string> =>
  (await owner.post<CrawlStarted>(purchasePaths.crawlerRuns, { supplier: 'luvik', branch })).body.run_id;

/**
 * The record has no `finished_at` while the run is open, so the expectation throws and `waitFor`
 * asks again. It waits for any end, a failed one too: the caller has to check the status.
 */
function ended(id: string): Promise<ResultRun> {
  return vi.waitFor(async () => {
    const { body } = await owner.get<ResultRun>(`${purchasePaths.crawlerRuns}/${id}`);
    expect(body.finished_at).toBeDefined();
    return body;
  });
}

const rows = async (query: string): Promise<PurchaseResultRow[]> =>
  (await owner.get<PurchaseResultRow[]>(`${purchasePaths.results}?${query}`)).body;

test('a crawl is followed to its end and says that its prices are a demonstration', async () => {
  const id = await start();
  const run = await ended(id);
  expect(run).toMatchObject({ status: 'completed', supplier: 'luvik', message: expect.stringContaining('演示数据') });
  expect(run.matched_count).toBeGreaterThan(5);
  // No limit is given, so the route's own limit of 1000 rows applies. The two numbers can only
  // agree while the demonstration has no more offers than that.
  expect(await rows(`run_id=${id}`)).toHaveLength(run.processed_count);
  const { latest_run, counts } = (await owner.get<Dashboard>(databasePaths.dashboard)).body;
  expect(latest_run).toMatchObject({ id });
  // The overview names as many as the analysis shows when it's opened.
  const shown = await rows(`run_id=${id}&cost_change_limit=15`);
  // The first of the pair keeps an empty list from passing: without it, no rows and a count of 0
  // would agree as well.
  expect([shown.length > 0, counts]).toEqual([true, { opportunities: shown.length }]);
});

test('of two shops the overview tells of the one that is named, under an account that stays the same', async () => {
  const db = new BetterSqlite3(join(shop.dataDir, 'accounts.db'));
  // Gives every resource except the one named to the account with that username. It is run twice:
  // to bring the second shop under the other account, and to undo that.
  const own = db.prepare('UPDATE resources SET owner_id = (SELECT id FROM accounts WHERE username = ?) WHERE id <> ?');
  const second = db.prepare('SELECT id FROM resources WHERE id <> ?').pluck().get(demoResource);
  own.run('demo', demoResource);
  const overviewOf = async (resource: unknown) =>
    (await owner.get<Dashboard>(databasePaths.dashboard, { [headers.databaseResource]: String(resource) })).body;
  const [first, other] = [await overviewOf(demoResource), await overviewOf(second)];
  // Put back before anything is expected, so that a failed expectation doesn't leave the changed
  // owner to the tests that follow.
  own.run('HONGYUN', demoResource);
  db.close();
  expect(first).toMatchObject({ resource_id: demoResource, counts: { opportunities: expect.any(Number) } });
  expect(first.counts.opportunities).toBeGreaterThan(0);
  expect(other).toMatchObject({ resource_id: second, counts: { opportunities: 0 }, latest_run: null });
  expect(other.own_pos_store_id).toBe(first.own_pos_store_id);
});

test('some rows are asked for by their ids, as they are now', async () => {
  await setCrawls({ pause_ms: 0 });
  const id = await start();
  await ended(id);
  const [first, , third] = await rows(`run_id=${id}&sort=unit_price`);
  // Asked for in the reverse of their sorted order: the answer has to follow the ids, not the
  // sort. With fewer than three rows the text would contain "undefined", which the route's pattern
  // doesn't let through.
  expect(await rows(`run_id=${id}&ids=${third?.id},${first?.id}`)).toEqual([third, first]);
});

test('pages fit together although a price is changed meanwhile', async () => {
  await setCrawls({ pause_ms: 0 });
  const id = await start();
  await ended(id);
  const query = `run_id=${id}&limit=5&sort=retail_price&offset=`;
  // The whole order as it was before the price changes; both pages are measured against it.
  const before = await rows(`run_id=${id}&sort=retail_price`);
  const first = await rows(`${query}0`);
  const store = new BetterSqlite3(join(shop.dataDir, 'stores', `${demoResource}.db`));
  // The product of the very first row becomes the dearest. Were the second page sorted afresh in
  // ascending order, every row would move up by one: offset 5 would begin with the former seventh
  // row, and the sixth would be on neither page.
  store.prepare('UPDATE products SET retail_price = 9999999 WHERE barcode = ?').run(first[0]?.match_barcode);
  store.close();
  const second = await rows(`${query}5`);
  expect([...first, ...second].map((row) => row.id)).toEqual(before.slice(0, 10).map((row) => row.id));
});

// What is partial is kept and shown like a completed run if it has offers. A failed run gets no
// expiry date, which leaves it out of the list of results, though its record can still be read by
// its id.
test.each<[given: CrawlSwitch, isShown: boolean]>([
  [{ status: 'partial', error: 'Faltan páginas' }, true],
  [{ status: 'failed', error: 'Sin conexión' }, false],
])('a crawl that ends with %j has results: %s', async (given, isShown) => {
  await setCrawls(given);
  const run = await ended(await start('Interior'));
  // Comes before the expectations, so that later crawls don't end in the same way when one of
  // these fails.
  await setCrawls({ status: 'completed' });
  expect(run).toMatchObject(given);
  const shown = (await owner.get<ResultRun[]>(purchasePaths.resultRuns)).body;
  expect(shown.some(({ id }) => id === run.id)).toBe(isShown);
});

test('the spreadsheet has numbers as numbers, and texts that begin with = as texts', async () => {
  const id = await start();
  await ended(id);
  const store = new BetterSqlite3(join(shop.dataDir, 'stores', `${demoResource}.db`));
  // Changes the offers of every run, so it doesn't matter which of them comes first in the sheet.
  store.prepare(`UPDATE price_offers SET name = '=1+1'`).run();
  store.close();
  const reply = await owner.request('GET', `${purchasePaths.resultExport}?run_id=${id}`);
  const sheet = readWorkbook(await reply.arrayBuffer()).Sheets.采购分析 ?? {};
  // With `header: 1` each row is a plain array. The first is the note, the second the titles, the
  // third the first offer. Cells are then found by their title, so that columns may change places;
  // a missing title gives -1, hence undefined, and the test fails.
  const [note, head, first] = utils.sheet_to_json<unknown[]>(sheet, { header: 1 });
  expect(note).toEqual([expect.stringContaining('演示数据')]);
  expect(first?.[head?.indexOf('供方商品名') ?? -1]).toBe('=1+1');
  expect(first?.[head?.indexOf('供货单价') ?? -1]).toBeTypeOf('number');
  // A cell with `f` holds a formula. Entries such as `!ref` pass through the filter too, but have
  // no `f`.
  expect(Object.values(sheet).filter((cell) => cell.f)).toEqual([]);
});

test('staff get nothing of it, and have no pages for it', async () => {
  const manager = await shop.signedIn('LINMEI');
  const refused = [
    purchasePaths.resultRuns,
    purchasePaths.results,
    purchasePaths.resultExport,
    purchasePaths.crawlerRuns,
  ];
  // The path is given as the message, so that a failure tells which route let the manager in.
  for (const path of refused) expect((await manager.get(path)).status, path).toBe(403);
  expect((await manager.post(purchasePaths.crawlerRuns, { supplier: 'luvik' })).status).toBe(403);
  // Asked for by every device before it works without a network.
  expect((await manager.get<ResultRunIndex>(purchasePaths.resultRunIndex)).body.runs).toEqual([]);
  const featuresOf = async (visitor: Visitor) => (await visitor.get<Dashboard>(databasePaths.dashboard)).body.features;
  const pages = (isOn: boolean) => ({ purchase_analysis: isOn, purchase_management: isOn, supplier_management: isOn });
  expect(await featuresOf(manager)).toMatchObject(pages(false));
  expect(await featuresOf(owner)).toMatchObject(pages(true));
});

test('a crawl whose record is gone, as after the shop was restored, leaves room for the next one', async () => {
  // It must not end before its record is gone.
  await setCrawls({ pause_ms: 2000 });
  const id = await start('Interior');
  const store = new BetterSqlite3(join(shop.dataDir, 'stores', `${demoResource}.db`));
  store.prepare('DELETE FROM price_runs WHERE id = ?').run(id);
  // Reopens what earlier crawls of this branch have left, so that the next one also meets records
  // that look as if somebody were still reading.
  store.prepare(`UPDATE price_runs SET finished_at = NULL, status = 'running' WHERE branch = 'Interior'`).run();
  store.close();
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  // Storing offers and ending a run both look up its number, and that throws once the record is
  // gone. The next crawl starts only after both errors were logged.
  await vi.waitFor(() => expect(log).toHaveBeenCalledTimes(2));
  log.mockRestore();
  await setCrawls({ pause_ms: 0 });
  expect(await ended(await start('Interior'))).toMatchObject({ status: 'completed' });
});

test('who asks for prices while they are being read gets that reading', async () => {
  // Long enough that the first crawl is surely open when the second is asked for. Nobody waits for
  // its end, so a test added after this one would be given the same reading for this branch.
  await setCrawls({ pause_ms: 60_000 });
  const id = await start();
  expect(await start()).toBe(id);
});
