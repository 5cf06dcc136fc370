/*
 * Plays the page's part towards the bridge: backup pages go in as JSON texts, and answers are read
 * back through `readBridgeRecord`. Calling `openPage` in the middle of a test drops whatever lay
 * only in memory, so expectations after it show what was really stored. The tests share one `app`
 * and one database id, and stay apart because storage is emptied before each of them.
 */
import { beforeEach, expect, test } from 'vitest';
import { type AndroidBridge, type ProductBackupStatus, readBridgeRecord } from '../client/core/host/bridges';
import type { PosProduct } from '../contract/editor';
import { openAndroidBridge } from './android-bridge';

const database = 'db-1';
/**
 * Replaced by each `openPage`, so a test must call methods through this variable; one taken out
 * before a reload would still belong to the old objects.
 */
let app: Required<AndroidBridge>;

/** As after a reload: the app's objects begin with nothing but what is stored. */
function openPage(): void {
  // The cast only spares checks for optional methods. Those that the bridge leaves out, such as
  // `setSunmiScanOptions` on an ordinary phone, are still undefined when the test runs.
  app = openAndroidBridge() as Required<AndroidBridge>;
}

beforeEach(() => {
  // Storage goes first, so that the new objects cannot find records of the test before.
  localStorage.clear();
  openPage();
});

const status = (): Partial<ProductBackupStatus> => readBridgeRecord(app.getProductBackupStatus(database));
/**
 * Barcode "2" alone has a supplier, so both a nested object and a null have to survive the
 * copying.
 */
const product = (barcode: string, name: string): Partial<PosProduct> => ({
  barcode,
  name,
  chinese_name: '',
  stock: 0,
  supplier: barcode === '2' ? { name: 'Don Zenón' } : null,
});
/**
 * Each product becomes one upsert event. With `has_more` true the run stays open and the earlier
 * copy goes on serving; false closes it. These pages say nothing about offers, so they alone don't
 * make a copy that tills can use.
 */
const page = (products: Partial<PosProduct>[], next_cursor: number, has_more: boolean): string =>
  JSON.stringify({
    events: products.map((changed) => ({ operation: 'upsert', barcode: changed.barcode, product: changed })),
    next_cursor,
    has_more,
  });

test('an interrupted backup goes on after a reload, and the earlier copy serves until it is done', () => {
  app.applyProductBackupPage(database, page([product('1', 'YERBA')], 10, false));
  // Opens a second run that still lacks its end, so 20 becomes the cursor to ask from while the
  // finished copy stays at 10.
  app.applyProductBackupPage(database, page([product('1', 'YERBA SUAVE')], 20, true));
  openPage();
  expect(status()).toMatchObject({ cursor: 10, request_cursor: 20, complete: true, item_count: 1 });
  expect(readBridgeRecord(app.readProductBackupDetails(database, '1'))).toMatchObject({ name: 'YERBA', found: 1 });

  // Closes the run begun before the reload. The new name of product 1 came with that run's first
  // page and must take effect now, together with product 2.
  app.applyProductBackupPage(database, page([product('2', 'Café Ñandú')], 30, false));
  openPage();
  expect(status()).toMatchObject({ cursor: 30, request_cursor: 30, item_count: 2 });
  // Lower case, no accents and the words in reverse order: the search has to find "Café Ñandú" all
  // the same.
  const { items } = readBridgeRecord<{ items: PosProduct[] }>(
    app.searchProductBackupProductsPage(database, 'nandu cafe', 0, 50),
  );
  expect(items).toMatchObject([product('2', 'Café Ñandú')]);
  expect(readBridgeRecord(app.readProductBackupDetails(database, '1'))).toMatchObject(product('1', 'YERBA SUAVE'));
});

test('tills sell from a copy once every product has come with its offers, and then after a reload too', () => {
  const offer = { id: '7', type: 'buy_get', starts_on: '2026-05-01' };
  // Reopens the page first, so each result comes from storage. The list begins with the number of
  // products that tills can use, followed by the offers of each product found; undefined means
  // that its offers never came.
  const copied = (): unknown => {
    openPage();
    const { items = [] } = readBridgeRecord<{ items: object[] }>(
      app.searchProductBackupProductsPage(database, '', 0, 9),
    );
    const { complete_item_count } = readBridgeRecord(app.getCheckoutBackupStatus(database));
    return [complete_item_count, ...items.map((item) => Reflect.get(item, 'promotion_rules'))];
  };
  // Each argument is the offer list of one product, numbered from 1: `events([offer], [])` gives
  // barcode "1" its offer, and barcode "2" no `promotion_rules` key at all.
  const events = (...offers: object[][]): object[] =>
    offers.map((promotion_rules, place) => {
      const changed = product(String(place + 1), 'A');
      // An empty list makes this false, which spreads to nothing.
      const own = promotion_rules.length > 0 && { promotion_rules };
      return { operation: 'upsert', barcode: changed.barcode, product: changed, ...own };
    });
  // With `offers_included` a product that names no offers has none, instead of having unknown
  // ones.
  const take = (changes: object[]): unknown =>
    app.applyProductBackupPage(
      database,
      JSON.stringify({ events: changes, next_cursor: 10, has_more: false, offers_included: true }),
    );

  app.applyProductBackupPage(database, page([product('1', 'A'), product('2', 'B')], 10, false));
  expect(copied()).toEqual([0, undefined, undefined]);
  // The product backup counts both products as complete although tills can't use either yet: the
  // two counts answer different questions.
  expect(status()).toMatchObject({ complete: true, complete_item_count: 2 });
  take(events([offer], []));
  expect(copied()).toEqual([2, [offer], []]);
  // Names product 1 alone and without offers, so its earlier offer must go, while product 2 stays
  // as it was.
  take(events([]));
  expect(copied()).toEqual([2, [], []]);
});

test('a rebuilt copy holds only what the new run names', () => {
  app.applyProductBackupPage(database, page([product('1', 'A'), product('2', 'B')], 10, false));
  app.rebuildProductBackup(database);
  // Asking begins again at 0, but both old products remain readable until the new run has ended.
  expect(status()).toMatchObject({ request_cursor: 0, item_count: 2 });
  // This single page is the whole run. Product 1 isn't named in it and therefore drops out,
  // without any event that deletes it.
  app.applyProductBackupPage(database, page([product('2', 'B')], 12, false));
  expect(status().item_count).toBe(1);
});

test('fifty thousand products, and what has changed since, outlive a reload', () => {
  const names = ['YERBA SUAVE', 'Café Ñandú', 'ACEITE DE GIRASOL', '酱油 SALSA DE SOJA'];
  // All figures follow from the place in the list, so they vary between products but are the same
  // in each run of the test. Place 40,000, for instance, is "YERBA SUAVE 435G" at a retail price
  // of 5000.
  const products = Array.from({ length: 50_000 }, (_, place) => ({
    ...product(String(7_790_000_000_000 + place * 7919), `${names[place % names.length]} ${(place * 37) % 995}G`),
    internal_code: String(place),
    retail_price: ((place * 7919) % 90_000) / 10,
    cost_price: ((place * 104_729) % 600_000) / 100,
    stock: (place * 31) % 240,
    source_updated_at: new Date(1_780_000_000_000 + place * 86_399_989).toISOString(),
  }));
  app.applyProductBackupPage(database, page(products, 10, false));
  const { barcode } = products[40_000] ?? {};
  // An upsert carries the whole product, here with its price changed from 5000 to 1. After the
  // reload this small change must lie over the large copy stored before it.
  app.applyProductBackupPage(database, page([{ ...products[40_000], retail_price: 1 }], 11, false));
  openPage();
  expect(status()).toMatchObject({ cursor: 11, item_count: 50_000 });
  const copied = (wanted = ''): unknown => readBridgeRecord(app.readProductBackupByBarcode(database, wanted)).product;
  expect(copied(barcode)).toEqual({ ...products[40_000], retail_price: 1 });
  // The last product shows that the stored copy wasn't cut off at its end.
  expect(copied(products[49_999]?.barcode)).toEqual(products[49_999]);
});

test('a copy for which the browser had no room is never half a copy later', () => {
  // Fills the browser's storage almost to its usual limit, so the copy that follows finds no room.
  localStorage.setItem('another page’s', 'x'.repeat(5_242_800));
  app.applyProductBackupPage(database, page([product('1', 'A'), product('2', 'B')], 10, false));
  // Without room the copy still serves from memory until the page is reloaded.
  expect(status().item_count).toBe(2);
  openPage();
  // Nothing usable was stored, so the backup has to begin at 0 rather than go on from 10.
  expect(status()).toMatchObject({ complete: false, request_cursor: 0 });

  app.applyProductBackupPage(database, page([product('1', 'A'), product('2', 'B')], 10, false));
  localStorage.removeItem('another page’s');
  // Brings product 3 alone, but now there is room: products 1 and 2, until here only in memory,
  // must be stored along with it.
  app.applyProductBackupPage(database, page([product('3', 'C')], 11, false));
  openPage();
  expect(status().item_count).toBe(3);
  expect(readBridgeRecord(app.readProductBackupDetails(database, '1'))).toMatchObject({ name: 'A', found: 1 });
});

test('a full phone has its earlier copy at the next start, and catches up once there is room', () => {
  const name = (): unknown => Reflect.get(readBridgeRecord(app.readProductBackupDetails(database, '1')), 'name');
  app.applyProductBackupPage(database, page([product('1', 'A')], 100, false));
  app.applyProductBackupPage(database, page([product('1', 'AZÚCAR')], 200, true));
  // From here on new pages reach only the copy in memory, as the reload below shows.
  localStorage.setItem('stand-in:full', 'yes');
  app.applyProductBackupPage(database, page([product('2', 'B')], 300, false));
  app.applyProductBackupPage(database, page([product('3', 'C')], 400, true));
  // The page at 300 closed the run begun at 200, so both its products count. The page at 400
  // opened another run, and product 3 waits for its end.
  expect([status().cursor, status().item_count, name()]).toEqual([300, 2, 'AZÚCAR']);
  openPage();
  // The stored copy is the one finished at 100. The half run at 200 is given up as well: asking
  // begins at 0, not at 200.
  expect(status()).toMatchObject({ cursor: 100, request_cursor: 0, complete: true, item_count: 1 });
  expect(name()).toBe('A');

  localStorage.removeItem('stand-in:full');
  app.applyProductBackupPage(database, page([product('1', 'AZÚCAR'), product('2', 'B')], 300, false));
  openPage();
  expect([status().cursor, status().item_count, name()]).toEqual([300, 2, 'AZÚCAR']);
});

test('a draft written anew is not removed under its old request id', () => {
  app.applyProductBackupPage(database, page([product('1', 'A')], 10, false));
  // Each saving gives the draft a new request id, even for the same product, user and device.
  // Deleting under the first id would throw away the second text unseen, so it is refused.
  const first = readBridgeRecord(app.saveProductDraft(database, 'u', 'd', '1', '{"name":"B"}'));
  const second = readBridgeRecord(app.saveProductDraft(database, 'u', 'd', '1', '{"name":"C"}'));
  expect(() => readBridgeRecord(app.deleteProductDraft(database, 'u', 'd', '1', String(first.request_id)))).toThrow(
    '暂存的修改已变化，请重新核对',
  );
  app.deleteProductDraft(database, 'u', 'd', '1', String(second.request_id));
  expect(readBridgeRecord(app.listProductDrafts(database, 'u', 'd'))).toEqual({ drafts: [] });
});

test('a saved job survives a reload and moves only from a state that the page named', () => {
  // The job comes without state or progress; saving it fills in "queued" and an empty object.
  app.saveProductSaveJob('me', '{"id":"job-1","barcode":"1"}');
  openPage();
  expect(readBridgeRecord(app.readProductSaveJob('me', 'job-1'))).toMatchObject({ state: 'queued', progress: {} });
  // The third argument lists the states from which the page allows the move, parted by commas. The
  // job is queued, which is neither of these, so it must not move.
  expect(() =>
    readBridgeRecord(app.transitionProductSaveJob('me', 'job-1', 'failed,unknown', 'editing', '')),
  ).toThrow();
  const sent = readBridgeRecord(app.transitionProductSaveJob('me', 'job-1', 'queued', 'failed', '已拒绝'));
  expect(sent).toMatchObject({ state: 'failed', error: '已拒绝' });
});

test('the price keyboard opens for the field that has the cursor, and goes with it', () => {
  // One field has a name and the other an id, since the keyboard is asked for by either.
  document.body.innerHTML = '<input name="cost_price"><input id="category"><button>保存</button>';
  const [price, category, key] = [...document.querySelectorAll<HTMLElement>('input, button')];
  // The methods are called apart from their object, so they must not depend on `this`.
  const { showProductPriceKeyboard, isProductKeyboardVisible, hideKeyboard } = openAndroidBridge();
  showProductPriceKeyboard?.('cost_price');
  // The field exists but doesn't have the cursor yet, so the call opens nothing.
  expect(isProductKeyboardVisible?.()).toBe(false);
  price?.focus();
  showProductPriceKeyboard?.('cost_price');
  category?.focus();
  // Moving on to another field keeps the keyboard open; only the button, which takes no text,
  // closes it below.
  expect(isProductKeyboardVisible?.()).toBe(true);
  key?.focus();
  expect(isProductKeyboardVisible?.()).toBe(false);
  category?.focus();
  showProductPriceKeyboard?.('category');
  hideKeyboard?.();
  expect(isProductKeyboardVisible?.()).toBe(false);
});
