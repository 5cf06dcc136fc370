/*
 * Drives the till's catalogue from the shop's answer to the device's store and back into memory,
 * then through announced changes and a phone's copy. A test sets what the shop sells, lets the
 * mocked api answer from it, and looks at the products in use, the message on the page or the
 * number of requests. The shop, the scope and the checkout state are shared and changed along the
 * way, so beforeEach restores them and reads two products at 100 before each test.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { CheckoutCatalog, CheckoutCatalogProduct } from '../../../contract/checkout';
import type { PromotionRule } from '../../../contract/promotions';
import { databaseChangeEvent, streamConnectionEvent } from '../../core/host/change-stream';
import { provide } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { resetStateForCurrentScope } from '../session/scope';
import { checkout } from '../state';
import { openTillPage, scopeNow } from '../till-under-test';
import { persistCatalog } from './kept';
import { reloadCatalog } from './loading';
import { makeUpForMissedCatalog, refreshCatalog } from './refresh';
import { startCatalogue } from './start';
import { checkLiveDatabase, renderCatalogStatus } from './status';

/**
 * Has everything that the phone's copy is checked for, a list of offers and the mark of
 * completeness, so a test spoils just the field it is about.
 */
const product = (barcode: string, retail_price = 100): CheckoutCatalogProduct => ({
  barcode,
  name: `Producto ${barcode}`,
  specification: '1',
  unit: 'kg',
  retail_price,
  promotion_rules: [],
  source_updated_at: '2026-05-07T12:00:00Z',
  checkout_details_complete: true,
});
const catalog = (...products: CheckoutCatalogProduct[]): CheckoutCatalog => ({
  store_id: 'store-1',
  product_count: products.length,
  source: 'server',
  products,
  purchase_rules: [],
});

/** The shop's own products, which the server answers with. */
let shop: CheckoutCatalogProduct[] = [];
/**
 * Answers like the server: with barcodes in the query it sends just those products, without them
 * all. The product_count stays that of the whole shop either way, because takeOver copies the
 * header of a partial answer into the catalogue in use.
 */
const api = vi.fn(async (path: string): Promise<unknown> => {
  const asked = new URL(path, 'http://shop').searchParams.get('barcodes')?.split(',');
  return { ...catalog(...shop.filter(({ barcode }) => !asked || asked.includes(barcode))), product_count: shop.length };
});
/**
 * A request for single products ends in its barcodes and not in the path, so it isn't counted
 * here. Failed requests are.
 */
const readWhole = (): number => api.mock.calls.filter(([path]) => path.endsWith('/catalog')).length;
const prices = (): Record<string, number> =>
  Object.fromEntries([...checkout.products].map(([barcode, { retail_price }]) => [barcode, retail_price]));
const message = (): string => element('#outageCheckoutMessage').textContent ?? '';

/**
 * The connection is announced on the window, the changes themselves on the document;
 * followAnnouncedChanges listens to each in its own place.
 */
const hear = (connected: boolean): unknown =>
  window.dispatchEvent(new CustomEvent(streamConnectionEvent, { detail: { resourceId: 'shop-1', connected } }));
const announce = (detail: object): unknown => document.dispatchEvent(new CustomEvent(databaseChangeEvent, { detail }));

beforeAll(() => {
  openTillPage({ api: api as never });
  startCatalogue();
});
afterEach(() => void vi.unstubAllGlobals());
// The stream is closed before the reading, so the catalogue starts out as one whose later changes
// the page may not have heard. The mocks are cleared last: readWhole then counts from zero,
// without the reading done here.
beforeEach(async () => {
  Object.assign(scopeNow, { account_key: 'ana', lease_id: 'lease-1' });
  hear(false);
  shop = [product('1'), product('2')];
  checkout.activeScopeKey = '';
  resetStateForCurrentScope();
  await refreshCatalog({ quiet: false });
  checkout.activated = true;
  vi.clearAllMocks();
});

test('thousands of products outlive a reload, and belong to those for whom they were read', async () => {
  // Enough for several pieces: at 100 a piece, 1234 products take thirteen, the last with 34. A
  // slip where one piece ends and the next begins would change the count.
  shop = Array.from({ length: 1234 }, (_, place) => product(String(place), place + 0.5));
  expect(await refreshCatalog()).toBe(true);
  expect(message()).toBe('商品资料已更新，共 1.234 件商品。');
  // Emptied so that what is found afterwards can only have come from what was kept. Product 1233
  // must come back without the fields that say whose it is.
  checkout.products.clear();
  await reloadCatalog();
  expect([checkout.products.size, checkout.products.get('1233')]).toEqual([1234, product('1233', 1233.5)]);
  // The header that was kept names ana, so isOf refuses it for luis, and without a phone there is
  // no copy to fall back on.
  scopeNow.account_key = 'luis';
  await reloadCatalog();
  expect([checkout.products.size, checkout.catalog]).toEqual([0, null]);
});

test('a catalogue that can’t be kept whole leaves the last one in use', async () => {
  // A function can't be cloned into IndexedDB, so the put fails after the store was cleared and
  // product 4 was written. Products 1 and 2 are still there afterwards only if the whole
  // transaction is undone.
  const unkeepable = { ...product('3'), name: (() => {}) as never };
  await expect(persistCatalog(catalog(product('4'), unkeepable))).rejects.toThrow();
  await expect(persistCatalog({ ...catalog(), products: null as never })).rejects.toThrow();
  // The scope passed in isn't the present one: persistCatalog answers false before it opens a
  // transaction.
  expect(await persistCatalog(catalog(product('4')), { ...scopeNow, account_key: 'luis' })).toBe(false);
  await reloadCatalog();
  expect(prices()).toEqual({ 1: 100, 2: 100 });

  api.mockRejectedValueOnce(new Error('没有网络'));
  expect([await refreshCatalog(), message()]).toEqual([false, '没有更新成功，继续使用这台设备上的 2 件商品。']);
});

test('authorizations renewed one after the other don’t leave the till without products', async () => {
  checkout.products.clear();
  for (const lease_id of ['lease-2', 'lease-3']) {
    // The lease changes while the answer is on its way, twice in a row, and both answers are
    // empty. A till that settled for one of them would end with 0 products and not 2.
    api.mockImplementationOnce(async () => {
      scopeNow.lease_id = lease_id;
      return catalog();
    });
  }
  expect([await refreshCatalog({ quiet: true }), checkout.products.size]).toEqual([true, 2]);
});

test('a till that couldn’t read the new prices reads them once the shop answers, and then no more', async () => {
  shop = [product('1', 250)];
  api.mockRejectedValueOnce(new TypeError('Failed to fetch'));
  expect([await refreshCatalog({ quiet: true }), prices()]).toEqual([false, { 1: 100, 2: 100 }]);
  await makeUpForMissedCatalog();
  await makeUpForMissedCatalog();
  // Two whole readings: the one that failed and the first to make up for it; the second call finds
  // nothing missed. Product 2 is gone because a whole reading replaces everything.
  expect([readWhole(), prices()]).toEqual([2, { 1: 250 }]);
});

test('in the background one reading serves all, and none is needed while the page hears of every change', async () => {
  hear(true);
  // The stream was closed when beforeEach read the catalogue, so one more reading is needed
  // although the page hears changes now. The three calls share it, and the fourth needs none.
  await Promise.all([1, 2, 3].map(() => refreshCatalog({ quiet: true })));
  expect([await refreshCatalog({ quiet: true }), readWhole()]).toEqual([true, 1]);
  hear(false);
  await refreshCatalog({ quiet: true });
  expect(readWhole()).toBe(2);
});

test('a price, an offer, and a product that is gone reach an open till by themselves', async () => {
  hear(true);
  await refreshCatalog({ quiet: true });
  shop = [product('2', 250), product('3')];
  // Product 1 is asked for but missing from the answer, which is how takeOver knows that it is
  // gone. The sales announcement below is ignored by note.
  for (const barcode of ['1', '2', '3']) announce({ kind: 'product', barcode });
  announce({ kind: 'sales' });
  await vi.waitFor(() => expect(prices()).toEqual({ 2: 250, 3: 100 }));
  expect(readWhole()).toBe(1);
  // and stay after a reload
  await vi.waitFor(async () => {
    // The products in memory change before they are written to the device, so an early reload may
    // still bring the old prices; it is repeated until the new ones are kept.
    await reloadCatalog();
    expect(prices()).toEqual({ 2: 250, 3: 100 });
  });

  // A shop whose products were replaced as a whole names none.
  shop = [product('9')];
  // Without a barcode note can only mark the catalogue as outdated; readChanges then asks for
  // nothing, and the whole catalogue is read instead.
  announce({ kind: 'product' });
  await vi.waitFor(() => expect(prices()).toEqual({ 9: 100 }));
});

test('the cashier sees how old the products are, and whether the shop answers', async () => {
  const shown = (): string => element('#outageSettingsDataStatus').className;
  const seen = [];
  checkout.liveAvailable = null;
  renderCatalogStatus();
  seen.push(shown());
  // The database's own flag decides: the till counts as live though connection_online is false.
  api.mockResolvedValueOnce({ connection_online: false, database_online: true });
  seen.push(await checkLiveDatabase(), shown());
  api.mockRejectedValueOnce(new Error('没有网络'));
  seen.push(await checkLiveDatabase(), shown());
  checkout.catalog = null;
  renderCatalogStatus();
  seen.push(shown());
  expect(seen).toEqual(
    ['checking', true, 'live', false, 'backup', 'unavailable'].map((kind) =>
      typeof kind === 'string' ? `outage-data-status ${kind}` : kind,
    ),
  );
});

/**
 * Both status calls report the same counts, and each call for a page takes the next one off the
 * list, whatever offset it is given. The phone is removed again by unstubAllGlobals in afterEach.
 */
function openPhone(item_count: number, pages: object[], offers: PromotionRule[] | null = []): void {
  const counts = JSON.stringify({ ready: true, item_count, complete_item_count: item_count });
  provide({ copiedPurchaseOffers: () => offers });
  vi.stubGlobal('VarnoAndroid', {
    getProductBackupStatus: () => counts,
    getCheckoutBackupStatus: () => counts,
    searchProductBackupProductsPage: () => JSON.stringify(pages.shift()),
  });
}

test('a till that never had any products sells those of the phone’s copy, under all offers', async () => {
  const offer = { id: '7', type: 'order_total' } as PromotionRule;
  // The phone gives the specification as the number 1; the till gets the string '1'.
  const copied = { ...product('5'), specification: 1, cost_price: 60, promotion_rules: [{ id: '8' }] };
  const { readPhoneBackupCatalog } = await import('./phone-backup');
  openPhone(1, [{ items: [copied] }], [offer]);
  expect(await readPhoneBackupCatalog()).toMatchObject({
    purchase_rules: [offer],
    products: [{ ...product('5'), promotion_rules: [{ id: '8' }] }],
  });
  // Null offers make the whole copy unusable, even with its products complete; an empty list would
  // do.
  openPhone(1, [{ items: [copied] }], null);
  expect(await readPhoneBackupCatalog()).toBeNull();
});

const complete = { ...product('5'), checkout_details_complete: true };
// In the first case barcode 5 comes twice and counts once, so three rows make the two products
// that the status promises. In the last, next_offset 0 doesn't get beyond the present offset 0.
test.each<[string, object[], number, string | null]>([
  ['whole', [{ items: [complete, complete], has_more: true, next_offset: 2 }, { items: [product('6')] }], 2, '5,6'],
  ['smaller than it says', [{ items: [complete] }], 2, '数量不一致'],
  ['without its offers', [{ items: [{ ...complete, promotion_rules: undefined }] }], 1, '优惠资料不完整'],
  ['that leads in a circle', [{ items: [complete], has_more: true, next_offset: 0 }], 1, '分页无效'],
])('a phone’s copy %s', async (_, pages, item_count, outcome) => {
  const { readPhoneBackupCatalog } = await import('./phone-backup');
  openPhone(item_count, pages);
  // Success and failure both become a string, so one expectation serves barcodes and error
  // messages alike.
  const read = readPhoneBackupCatalog().then(
    (copy) => copy?.products.map(({ barcode }) => barcode).join(),
    (error: Error) => error.message,
  );
  expect(await read).toContain(outcome);
});
