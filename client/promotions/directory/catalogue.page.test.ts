/*
 * Tests how the products of a shop are read, against a pretended `api` whose answers each test
 * lines up in order. The module under test remembers its last read between tests; a new shop
 * number before each makes that read count for nothing, so every test begins with a whole read.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { provide } from '../../core/services';
import { pretendHidden } from '../../ui/page-under-test';
import { promotionLists } from '../lists';
import { loadPromotionCatalogProducts, publishPromotionCatalog } from './catalogue';

/** Each test has a shop of its own, so that none finds the products of another. */
let shop = 0;
const api = vi.fn<(path: string) => Promise<unknown>>();

const rows = (count: number) => Array.from({ length: count }, (_, place) => ({ barcode: place, name: 'Té' }));
const stoppedInBackground = () => Object.assign(new Error('后台'), { databaseReadReason: 'background' });
/**
 * Tells from the requested addresses which pages were asked for.
 */
const offsets = () => api.mock.calls.map(([path]) => new URLSearchParams(path.split('?')[1]).get('offset'));

beforeEach(() => {
  shop += 1;
  api.mockReset();
  // Both look at their variable when called, so a test can change `shop` in the middle of a read.
  provide({ api: (path) => api(path) as never, posProductMetadataCacheKey: () => String(shop) });
  publishPromotionCatalog();
});

test('a shop is read page by page, once for all who need it', async () => {
  api.mockResolvedValueOnce(rows(1000)).mockResolvedValueOnce([]);
  const [products] = await Promise.all([window.VarnoPromotionCatalog?.(), loadPromotionCatalogProducts()]);
  // A full page of 1000 leaves open whether more follow, hence the second read at offset 1000,
  // whose empty answer ends it. Two callers, but no more than two requests.
  expect([products?.length, offsets()]).toEqual([1000, ['0', '1000']]);
  expect(products?.[3]).toMatchObject({ barcode: '3', product_name: 'Té', internal_code: '', supplier_codes: [] });
});

test('whoever asks later gets what has changed since, in one short read', async () => {
  const row = (barcode: string, updated_at: string, retail_price = 1) => ({ barcode, updated_at, retail_price });
  api.mockResolvedValueOnce([row('1', 'a'), row('2', 'b')]);
  await loadPromotionCatalogProducts();
  // Row 2 still has its stamp "b", so the changes end there. The new 3 and the changed 1 move to
  // the front, and 2 follows.
  api.mockResolvedValueOnce([row('3', 'd'), row('1', 'c', 5), row('2', 'b')]);
  const prices = (await window.VarnoPromotionCatalog?.())?.map(({ barcode, retail_price }) => [barcode, retail_price]);
  expect(prices).toEqual([
    ['3', 1],
    ['1', 5],
    ['2', 1],
  ]);
  // Failing to read changes isn't passed on: the three known products remain.
  api.mockRejectedValueOnce(new Error('连接中断'));
  await expect(window.VarnoPromotionCatalog?.()).resolves.toHaveLength(3);
});

// A failed whole read is forgotten, otherwise the next caller would ask only for changes to
// products that never came.
test('after a failure the next one tries again', async () => {
  api.mockRejectedValueOnce(new Error('连接中断')).mockResolvedValueOnce(rows(2));
  await expect(window.VarnoPromotionCatalog?.()).rejects.toThrow('连接中断');
  await expect(window.VarnoPromotionCatalog?.()).resolves.toHaveLength(2);
});

test.each([
  ['an answer', () => Promise.resolve(rows(2))],
  ['a refusal', () => Promise.reject(new Error('连接已切换'))],
])(
  'whoever waits while the page finds its shop gets that one’s products, also after %s for no shop',
  async (_, first) => {
    api.mockImplementationOnce(first).mockResolvedValueOnce(rows(3));
    const read = loadPromotionCatalogProducts();
    // The shop changes while the first request is under way. Its answer or error then no longer
    // matters, and the same promise goes on to the new shop's three products.
    shop += 1;
    await read;
    expect(promotionLists.products).toHaveLength(3);
    api.mockResolvedValueOnce([]);
    await loadPromotionCatalogProducts();
    // The second shop's read counts as finished and known, so only changes are asked for.
    expect(api.mock.lastCall?.[0]).toContain('/recent');
  },
);

test('a phone that was put away goes on where it stopped; in full view it gives up after a second time', async () => {
  api.mockRejectedValueOnce(stoppedInBackground()).mockResolvedValueOnce(rows(1));
  pretendHidden(true);
  const read = loadPromotionCatalogProducts();
  // Lets the refusal arrive; while the page is hidden, no second request may follow.
  await new Promise((later) => setTimeout(later));
  expect(api).toHaveBeenCalledOnce();
  pretendHidden(false);
  await read;
  expect(promotionLists.products).toHaveLength(1);

  shop += 1;
  api.mockImplementation(() => Promise.reject(stoppedInBackground()));
  await expect(loadPromotionCatalogProducts()).rejects.toThrow('后台');
  // Two calls from the first half and two from this one: in view a stopped read is repeated once,
  // then its error comes through.
  expect(api).toHaveBeenCalledTimes(4);
});
