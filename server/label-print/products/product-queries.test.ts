/*
 * Checks product search and selection through the HTTP routes of one test shop, which both tests
 * share and which is closed at the end. The first test pages through a kept search while saving
 * products between the pages, then chooses from it. The second compares searches with and without
 * a text under a date range that no product falls in.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { LabelProductPage } from '../../../contract/label-print';
import { startTestShop, type TestShop } from '../../shop-under-test';
import { LabelPerson } from '../printing-under-test';

let shop: TestShop;
let owner: LabelPerson;
beforeAll(async () => {
  shop = await startTestShop();
  owner = new LabelPerson(await shop.signedIn());
});
afterAll(() => shop.close());

test('a list stays whole while others save, and its products can be chosen at their present version', async () => {
  const first = (await owner.products({ limit: '20' })).body;
  const last = first.items.at(-1)?.barcode ?? '';
  const read = [...first.items];
  // With 20 products read the first pass saves a price of 200, with 40 the next saves 400. Each
  // save makes `last` the newest product, so a search run again for each page would shift the
  // rows.
  for (let page: LabelProductPage = first; page.next_cursor; read.push(...page.items)) {
    await owner.change(last, { retail_price: read.length * 10 });
    page = (await owner.products({ limit: '20', cursor: page.next_cursor })).body;
    expect(page).toMatchObject({ query_id: first.query_id, total: first.total });
  }
  // Repeated rows would shrink the set below the total, and so would skipped ones.
  expect(new Set(read.map(({ barcode }) => barcode)).size).toBe(first.total);

  const all = { query_id: first.query_id, selected: [], select_all: true };
  expect((await owner.post<{ items: unknown[] }>('selection', all)).body.items).toHaveLength(first.total);
  // Asked after the saves, because the version in `first` is outdated by now.
  const present = (await owner.products({ query: last, search_mode: 'barcode' })).body.items[0]?.updated_at;
  expect(await owner.select([last])).toMatchObject([{ barcode: last, expected_version: present }]);
});

test('a search finds what was not changed lately; without a text the days count', async () => {
  const found = (await owner.products()).body.items;
  const oldest = found.at(-1);
  const tomorrow = { start_at: '2099-01-01T00:00:00-03:00' };
  expect((await owner.products(tomorrow)).body.total).toBe(0);
  const searches: Record<string, string>[] = [
    { query: oldest?.barcode ?? '', search_mode: 'barcode' },
    { query: oldest?.name ?? '' },
    // So a narrow page asks for a barcode, and for a category.
    { query: oldest?.barcode ?? '' },
    { query: oldest?.category_code ?? '' },
    { query: oldest?.category_code ?? '', search_mode: 'category' },
  ];
  // The start in 2099 stays in each search, so a hit proves that a text sets the dates aside.
  for (const search of searches) {
    const { items } = (await owner.products({ ...tomorrow, ...search })).body;
    expect(items.map(({ barcode }) => barcode)).toContain(oldest?.barcode);
  }
});
