import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { page as screen } from 'vitest/browser';
import type { PurchaseResultRow, ResultRun } from '../../../contract/purchase';
import type { ScopedIdentity } from '../../core/identity';
import type { ApiOptions } from '../../core/requests/options';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import { element, nextFrame, pretendHost } from '../../ui/page-under-test';
import { startResultsWindow } from '../results-window/start';
import { purchaseState } from '../state';
import '../../ui/look/tokens.css';
import '../../ui/look/components.css';
import './panel.css';
import panel from './panel.html?raw';
import { startResults } from './start';

/** The analysis with a server whose answers the test gives when it likes. */

interface Asked {
  path: string;
  query: URLSearchParams;
  /** The device's own copy may not answer. */
  fromServer: boolean;
  answer(reply: unknown): void;
  fail(message: string): void;
}
let asked: Asked[] = [];

/**
 * Each id gives its own barcode, for instance 7790000000110 for 110, so a change event can be
 * aimed at one row.
 */
const row = (id: number, fields: Partial<PurchaseResultRow> = {}): PurchaseResultRow =>
  ({
    id,
    match_barcode: String(7790000000000 + id),
    database_name: `Yerba ${id}`,
    retail_price: 1300,
    product_profit_percent: 30,
    unit_price: 900,
    min_quantity: 1,
    price_tiers: [],
    ...fields,
  }) as PurchaseResultRow;
/**
 * The second argument is the first id: rows(998, 3) gives the ids 3 to 1000.
 */
const rows = (count: number, first = 1): PurchaseResultRow[] =>
  Array.from({ length: count }, (_, index) => row(first + index));
const run = (id: string, processed_count = 5000): ResultRun =>
  ({ id, supplier: 'vital', name: 'Vital', processed_count, started_at: '2026-08-04T15:00:00Z' }) as ResultRun;

const countLine = (): string => element('#purchaseResultsCount').textContent;
const names = (): string[] =>
  [...document.querySelectorAll('#resultsBody .pa-tier-product-name')].map(({ textContent }) => textContent);
const typeAndLoad = (text: string): Promise<boolean> => {
  element<HTMLInputElement>('#searchInput').value = text;
  return services.loadResults();
};
/**
 * Waits for exactly this many requests since the list was last emptied, so one too many fails the
 * test as well. The places in the list follow the order of asking.
 */
const requests = async (count: number): Promise<Asked[]> => {
  await vi.waitFor(() => expect(asked).toHaveLength(count));
  return asked;
};

beforeAll(async () => {
  await screen.viewport(1280, 800);
  // The filter bar is drawn only in certain hosts, and the preparation of each test writes to its
  // field.
  pretendHost('VarnoWindows/1.0');
  document.body.innerHTML = `<div class="page"><main><section class="tab-panel active" id="results">${panel}</section></main></div>`;
  provide({
    api: ((address: string, options: ApiOptions = {}) => {
      // The flag is set on requests that the device's own copy may not answer, which lets tests
      // check who was asked.
      const fromServer = options.connectionDetection === true;
      const { pathname: path, searchParams: query } = new URL(address, location.origin);
      return new Promise((answer, reject) => {
        asked.push({ path, query, fromServer, answer, fail: (message) => reject(new Error(message)) });
      });
    }) as never,
    // Loading compares this key before and after a request. As it stays the same here, a load is
    // overtaken only by what the test itself changes.
    posProductMetadataCacheKey: () => 'shop',
    currentScopedIdentity: () => ({ resource_id: '7' }) as ScopedIdentity,
    supplierLabel: () => 'Vital',
    notice: vi.fn(),
  });
  startResultsWindow();
  startResults();
});

beforeEach(() => {
  // A new array rather than an emptied one, so a list that an earlier test still holds stays as it
  // was.
  asked = [];
  Object.assign(state, purchaseState, { connectionGeneration: 1, selectedRun: 'a', purchaseResultsSort: undefined });
  element<HTMLInputElement>('#purchaseReferenceLimit').value = '15';
  element<HTMLInputElement>('#searchInput').value = '';
});

/**
 * Puts these rows into the table and forgets the request, so the test counts its own from one.
 * Fewer than 1000 rows are needed: a full page would make the load ask for another and wait.
 */
async function show(...shown: PurchaseResultRow[]): Promise<void> {
  const loading = services.loadResults();
  (await requests(1))[0]?.answer(shown);
  expect(await loading).toBe(true);
  asked = [];
}

test('reads all pages of a run, and counts products but not their larger quantities', async () => {
  const loading = services.loadResults();
  const [first] = await requests(1);
  expect(Object.fromEntries(first?.query ?? [])).toEqual({
    include_store_metrics: 'true',
    store_metric_fields: 'store_stock,sales_30_days,sales_60_days,sales_180_days',
    limit: '1000',
    offset: '0',
    run_id: 'a',
    cost_change_limit: '15',
  });
  const tier = { unit_price: 800, minimum_quantity: 6, label: 'Bulto' };
  // One, one and 998 rows make a full page of 1000, so a second page is asked for although nothing
  // more follows.
  first?.answer([row(1, { price_tiers: [tier] }), row(2, { unit_price: 1200 }), ...rows(998, 3)]);
  const [, second] = await requests(2);
  expect(second?.query.get('offset')).toBe('1000');
  second?.answer([]);
  expect(await loading).toBe(true);
  // Row 2 costs 1200 and lies above the limit of 15 percent, which leaves 999 products. The larger
  // quantity of row 1 brings the table's own total back to 1000.
  expect(countLine()).toBe('共 999 件商品');
  expect(element('#resultsBody').dataset.total).toBe('1000');
  expect(names().slice(0, 2)).toEqual(['Yerba 1', 'Yerba 3']);
});

test('a line that is cut half-way leaves the former table', async () => {
  await show(row(7));
  const loading = services.loadResults();
  // A full page, so the load goes on to the second one. Its rows are held apart until the last
  // page is in, and the failure drops them.
  (await requests(1))[0]?.answer(rows(1000));
  (await requests(2))[1]?.fail('断了');
  await expect(loading).rejects.toThrow('断了');
  expect([countLine(), names()]).toEqual(['读取失败，请重新查询', ['Yerba 7']]);
});

test('prices that can’t be read leave no other wholesaler’s below their name', async () => {
  await show(row(7));
  // The table belongs to run a. The load empties it before asking, so the failure finds no rows to
  // keep and shows the notice instead.
  state.selectedRun = 'b';
  const loading = services.loadResults();
  (await requests(1))[0]?.fail('断了');
  await expect(loading).rejects.toThrow('断了');
  expect(names()).toEqual([]);
  await expect.element(screen.getByText('没有读到供应商的价格')).toBeVisible();
});

// The newer query moves the load counter; the other two change a value that the load holds on to.
// Afterwards a changed connection makes the page read again by itself, while another run doesn't.
// Those further requests stay unanswered here, so the former row must still stand.
test.each<[what: string, change: () => unknown]>([
  ['a newer query', () => void services.loadResults()],
  ['another run', () => (state.selectedRun = 'b')],
  ['another connection', () => (state.connectionGeneration = 2)],
])('an answer overtaken by %s is not shown', async (_what, change) => {
  await show(row(7));
  const loading = services.loadResults();
  const [late] = await requests(1);
  change();
  late?.answer([row(1)]);
  expect(await loading).toBe(false);
  expect(names()).toEqual(['Yerba 7']);
});

test('an empty table is filled over the new connection when the former one went meanwhile', async () => {
  // Another run than the one shown empties the table first, which is the case this test needs.
  state.selectedRun = 'b';
  const loading = services.loadResults();
  const [late] = await requests(1);
  // Changed before the failure, so the error counts as overtaken: the load ends with false instead
  // of throwing, and the page asks once more.
  state.connectionGeneration = 2;
  late?.fail('断了');
  expect(await loading).toBe(false);
  (await requests(2))[1]?.answer([row(1)]);
  await vi.waitFor(() => expect(names()).toEqual(['Yerba 1']));
});

test('a run that is no longer listed gives way to the newest one', async () => {
  const loading = services.loadResultRuns();
  // Run a is selected but missing from this answer, so the first of the list takes its place.
  (await requests(1))[0]?.answer([run('b'), run('c')]);
  await loading;
  expect([state.selectedRun, element<HTMLSelectElement>('#resultRunSelect').value]).toEqual(['b', 'b']);
  // The 7 comes from the identity provided at the start.
  expect(element<HTMLAnchorElement>('#exportButton').search).toBe('?run_id=b&resource_id=7');
});

test('without the list of runs nothing is read, and the table says so', async () => {
  const loading = services.loadResultRuns();
  (await requests(1))[0]?.fail('Sin red');
  await expect(loading).rejects.toThrow('Sin red');
  expect(countLine()).toBe('读取失败，请重新查询');
});

test('who asks again without a run gets the one that there is by now', async () => {
  state.selectedRun = null;
  element('#purchaseResultsRefresh').click();
  // Without a run the list is asked for first; the offers follow as the second request, for the
  // run found in it.
  (await requests(1))[0]?.answer([run('b')]);
  expect((await requests(2))[1]?.query.get('run_id')).toBe('b');
});

test('typing sends one query, for what stands there in the end; no limit is kept as such', async () => {
  vi.useFakeTimers();
  const field = element<HTMLInputElement>('#purchaseReferenceLimit');
  // The keys come 100 ms apart, less than the pause of 300 ms, so each one restarts the wait. Only
  // the last gets its full pause and sends 120.
  for (const typed of ['1', '12', '120']) {
    field.value = typed;
    field.dispatchEvent(new Event('input'));
    vi.advanceTimersByTime(100);
  }
  vi.advanceTimersByTime(300);
  vi.useRealTimers();
  expect((await requests(1)).map(({ query }) => query.get('cost_change_limit'))).toEqual(['120']);
  element('[data-reference-clear]').click();
  expect((await requests(2))[1]?.query.has('cost_change_limit')).toBe(false);
  // The empty text means "no limit"; a missing key would mean that nothing was ever chosen.
  expect(localStorage.getItem('varno.purchase-reference-limit.v1')).toBe('');
});

test('changed products get their new figures where they stand, also when they would no longer be found', async () => {
  await show(...rows(400));
  const box = element('.pa-table-wrap');
  box.scrollTop = 4000;
  await nextFrame();
  // Read back instead of assuming 4000, since the browser may limit or round a scroll position.
  const scrolled = box.scrollTop;
  // The first event starts a read with 110 alone. The other three arrive while it runs and gather
  // for the next round, where 9999 drops out because the table has no such product.
  for (const id of [110, 111, 112, 9999]) {
    const detail = { barcode: row(id).match_barcode };
    document.dispatchEvent(new CustomEvent('lumatra-database-change', { detail }));
  }
  const [again] = await requests(1);
  expect(again?.query.get('ids')).toBe('110');
  // Should the limit reject the new figures, the row is grouped again without it and so keeps its
  // place.
  again?.answer([row(110, { retail_price: 1000 })]);
  const [, others] = await requests(2);
  expect(others?.query.get('ids')).toBe('111,112');
  // Products missing from the answer keep their former figures, so the count stays at 400.
  others?.answer([]);
  // Formatted amounts may contain spaces that don't break; they are made plain before comparing.
  const price = () => element('[data-purchase-row-id="110"] .price-cell-store').textContent.replace(/\s/g, ' ');
  await vi.waitFor(() => expect(price()).toBe('$ 1.000,00'));
  expect([box.scrollTop, countLine()]).toEqual([scrolled, '共 400 件商品']);
});

test('whoever has answered the first page answers all of them', async () => {
  await show(row(7));
  const offline = { isOffline: true };
  window.LumatraOffline = offline as never;
  const answered = services.loadResults();
  // The network returns before the first answer is handled. The load looks at the connection only
  // then, so it takes the answer as the server's and insists on the server for the second page.
  offline.isOffline = false;
  (await requests(1))[0]?.answer(rows(1000));
  const [first, second] = await requests(2);
  expect([first?.fromServer, second?.fromServer]).toEqual([false, true]);
  second?.answer([]);
  expect(await answered).toBe(true);

  // Now the first answer comes while still offline, so the copy has to supply the rest. The return
  // of the network before the second page ends the load with an error instead of mixing both.
  offline.isOffline = true;
  const kept = services.loadResults();
  (await requests(3))[2]?.answer(rows(1000));
  const [, , , further] = await requests(4);
  offline.isOffline = false;
  further?.answer(rows(5, 1001));
  await expect(kept).rejects.toThrow('网络恢复了');
  // These are the 1000 rows of the load that succeeded above; the failed one has added nothing.
  expect(element('#resultsBody').dataset.total).toBe('1000');
  // The preparation of each test doesn't reset this, so later tests would otherwise run offline.
  delete window.LumatraOffline;
});

test.each<[what: string, () => Promise<unknown>]>([
  ['all offers', () => services.loadResults()],
  ['one product', () => typeAndLoad('yerba')],
  ['what is cheaper together', () => services.loadPromotionCombos()],
])('without a network a run that this device never kept is not an empty one: %s', async (_what, ask) => {
  await show(row(7));
  window.LumatraOffline = { isOffline: true } as never;
  const asking = ask();
  (await requests(1))[0]?.answer([]);
  // The empty answer leads to a question for the kept runs. Run a is selected and only b is
  // listed, so the load is refused and the former row stays.
  (await requests(2))[1]?.answer([run('b')]);
  await expect(asking).rejects.toThrow('没有保存这份结果');
  expect(names()).toEqual(['Yerba 7']);
  delete window.LumatraOffline;
});

test('without a network a search finds nothing in a run that this device has kept', async () => {
  window.LumatraOffline = { isOffline: true } as never;
  const loading = typeAndLoad('yerba');
  (await requests(1))[0]?.answer([]);
  // Here the kept runs include a, so the empty answer is believed and the table shows zero
  // products.
  (await requests(2))[1]?.answer([run('a')]);
  await loading;
  expect(countLine()).toBe('共 0 件商品');
  delete window.LumatraOffline;
});

test('a search that a change of line took away is made again', async () => {
  await show(row(7));
  void typeAndLoad('yerba');
  const [late] = await requests(1);
  // The search is overtaken although the run is the same, so the page asks again. The text is read
  // from the field once more and is therefore still part of the query.
  state.connectionGeneration = 2;
  late?.answer([]);
  const [, again] = await requests(2);
  expect(again?.query.get('q')).toBe('yerba');
  again?.answer([row(1)]);
  await vi.waitFor(() => expect(names()).toEqual(['Yerba 1']));
});

test('what is cheaper together waits for the list of runs', async () => {
  state.selectedRun = null;
  const loading = services.loadPromotionCombos();
  // The combos can't be asked for without a run, so the first request is the list and its run goes
  // into the second.
  (await requests(1))[0]?.answer([run('b')]);
  const [, combos] = await requests(2);
  expect(combos?.query.get('run_id')).toBe('b');
  combos?.answer([]);
  await loading;
});

test('an older list of runs does not take the newest one away', async () => {
  const older = services.loadResultRuns();
  const newer = services.loadResultRuns();
  const [first, second] = await requests(2);
  // Answered in reverse order: the later list with two runs comes first, and the older one with a
  // single run must not replace it.
  second?.answer([run('b'), run('a')]);
  first?.answer([run('a')]);
  await Promise.all([older, newer]);
  expect(element<HTMLSelectElement>('#resultRunSelect').options).toHaveLength(2);
});

test('the new figures of a product come also when the line was gone for a moment', async () => {
  await show(row(7));
  // Only these two are replaced, so that the page's other timing, such as its frames, goes on as
  // usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  document.dispatchEvent(new CustomEvent('lumatra-database-change', { detail: { barcode: row(7).match_barcode } }));
  // An error without a status from the server puts the barcode back and sets a timer for another
  // try after 10 000 ms.
  (await requests(1))[0]?.fail('断了');
  // The async form lets waiting promises run in between, so the failure can be handled and its
  // timer set while the clock moves.
  await vi.advanceTimersByTimeAsync(10_000);
  vi.useRealTimers();
  const [, again] = await requests(2);
  again?.answer([row(7, { database_name: 'Yerba nueva' })]);
  await vi.waitFor(() => expect(names()).toEqual(['Yerba nueva']));
});
