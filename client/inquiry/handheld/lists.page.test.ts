/*
 * These tests drive the terminal's inquiry through the page: a category or words are asked for,
 * and the rows, the status line and the requests sent are compared. The first groups answer from a
 * pretended catalogue, with delayed answers to change the question under a running read. The later
 * ones put a pretended phone copy in its place. A new terminal is opened before each test, and the
 * pretended host is taken away at the end.
 */
import { afterAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { type InquiryRow, inquiryPaths } from '../../../contract/inquiry';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import { element, pretendHost } from '../../ui/page-under-test';
import {
  later,
  type OpenInquiry,
  openInquiry,
  product,
  products,
  search,
  settled,
  shownBarcodes,
} from '../inquiry-under-test';
import { openTerminal, shop } from './handheld-under-test';

let page: OpenInquiry;
const drinks = { code: 'B', name: '饮料' };
const shownText = () => element('#marketSearchBody').textContent;
const status = () => element('#marketRecentStatus').textContent;
const isIdle = () => shownText()?.includes('扫条码，或输入名称查询');

/**
 * The store of the category is set along with it, and the mode must be keyword, or the question
 * would not count as current.
 */
function choose(category = drinks): Promise<unknown> {
  state.marketCategoryStoreId = '1';
  state.marketPrimaryCategory = category;
  services.setInquirySearchMode('keyword', { focus: false });
  return services.runSunmiHandheldCategoryQuery();
}

/** The phone's copy finds everything, whatever is asked. */
function useCopy(copy: readonly InquiryRow[]): ReturnType<typeof vi.fn> {
  shop.isCopyUsed = true;
  // Serves slices of the given rows and ignores the words, so whatever is filtered out was
  // filtered by the code under test.
  const find = vi.fn((_words: string, offset = 0, limit = 50) => {
    const items = copy.slice(offset, offset + limit);
    return { items, has_more: offset + limit < copy.length, next_offset: offset + items.length };
  });
  provide({
    searchOfflineProductBackup: find,
    androidProductBackupResource: () => JSON.parse('{"id":"7"}'),
    verifiedAndroidBackupStatus: () => JSON.parse('{}'),
  });
  return find;
}

beforeEach(() => {
  page = openTerminal();
});
// The host objects live on the window and would otherwise stay there after these tests.
afterAll(() => {
  openInquiry();
  pretendHost();
  delete window.VarnoAndroid;
  delete window.VarnoSunmiHandheld;
});

it('lists nothing until it is asked', async () => {
  await services.runInquirySearch();
  // Not just the idle message counts: no request may have gone out either.
  expect([isIdle(), page.catalogue.asked]).toEqual([true, []]);
});

describe('a category', () => {
  it.each([
    [50, 50, '找到 50 件商品'],
    [51, 50, '已显示 50 件，还有更多商品'],
  ])('of %i products shows %i of them', async (count, shown, text) => {
    page.catalogue.answer(inquiryPaths.recent, products(count));
    await choose();
    expect([shownBarcodes().length, status(), state.marketSearchHasMore]).toEqual([shown, text, count > shown]);
    // The limit is 51 for a page of 50, the extra row telling whether more products follow.
    expect(Object.fromEntries(page.catalogue.asked[0]?.query ?? [])).toEqual({
      store_id: '1',
      limit: '51',
      offset: '0',
      category: '饮料',
    });
  });

  it('goes on where its last page ended, also for words in it', async () => {
    page.catalogue.answer(inquiryPaths.search, products(51), products(2, 51));
    state.marketPrimaryCategory = drinks;
    state.marketCategoryStoreId = '1';
    await search('jugo', 'keyword');
    // The scroll asks for the next page. It starts at offset 50, not 51, because the extra row of
    // the first answer was not shown; 50 and 2 make the 52.
    element('.market-table-wrap').dispatchEvent(new Event('scroll'));
    await settled();
    expect([shownBarcodes().length, status()]).toEqual([52, '找到 52 件商品']);
    expect(page.catalogue.asked.map(({ query }) => [query.get('q'), query.get('offset')])).toEqual([
      ['jugo', '0'],
      ['jugo', '50'],
    ]);
  });

  it('that the user has left for another one never shows', async () => {
    const slow = later();
    page.catalogue.answer(inquiryPaths.recent, () => slow.promise, [product('2')]);
    const first = choose();
    // Lets the first question get as far as its request before the second one is put.
    await settled();
    await choose({ code: 'C', name: '日用' });
    await slow.give([product('1')]);
    // The late answer for the first category is dropped, and its run reports false.
    expect([await first, shownBarcodes()]).toEqual([false, ['2']]);
  });

  it('gives way to the words that were typed meanwhile', async () => {
    const slow = later();
    page.catalogue.answer(inquiryPaths.recent, () => slow.promise);
    const query = choose();
    await settled();
    // The words change without a new search, so no other inquiry takes over. The run has to notice
    // by itself, clear its reading message and raise no notice.
    element<HTMLInputElement>('#globalSearchInput').value = 'jugo';
    await slow.give([product('1')]);
    expect([await query, isIdle(), page.said]).toEqual([false, true, []]);
  });

  it('is read again when the terminal learns of its rights under the read', async () => {
    const slow = later();
    page.catalogue.answer(inquiryPaths.recent, () => slow.promise, [product('2')]);
    const query = choose();
    await settled();
    // The scope alone changes here, while words and request stay the same. The first answer is
    // thrown away and the question put once more, which brings product 2.
    shop.scope = 'shop, with its rights';
    await slow.give([product('1')]);
    expect([await query, shownBarcodes()]).toEqual([true, ['2']]);
  });

  it('that could not be read says why', async () => {
    page.catalogue.answer(inquiryPaths.recent, new Error('数据库电脑没有开机'));
    await choose();
    // A failure the user is still waiting on leaves the idle screen and gives the reason in a
    // notice.
    expect([isIdle(), page.said]).toEqual([true, ['分类商品没有读取成功：数据库电脑没有开机']]);
  });
});

it('nothing is left on screen for another account or another right', async () => {
  page.catalogue.answer(inquiryPaths.recent, products(2));
  await choose();
  shop.scope = 'another';
  // A mere redraw under another scope must empty the list, without any new question.
  services.renderMarketSearchRows();
  expect([isIdle(), state.marketSearchRows]).toEqual([true, []]);
});

describe('from the phone’s copy', () => {
  // Every third of the 400 products is a drink, which makes 134, and every product with an odd
  // index has the second category B1, whether it is a drink or not.
  const rows = products(400).map((row, index): InquiryRow => {
    const isDrink = index % 3 === 0;
    return { ...row, category_code: isDrink ? 'B' : 'C', ...(index % 2 ? { subcategory_code: 'B1' } : {}) };
  });
  const ofDrinks = rows.filter(({ category_code }) => category_code === 'B').map(({ barcode }) => barcode);

  it('a category is looked for product by product, and a later page goes on among its own', async () => {
    useCopy(rows);
    await choose();
    // The first 100 products hold 34 drinks, so a second pass is needed to fill the page.
    expect(shownBarcodes()).toEqual(ofDrinks.slice(0, 50));
    // The later page skips 50 drinks, not 50 products of the copy: it needs 101 drinks, which are
    // reached in the fourth pass.
    expect(await services.readSunmiHandheldPage(50, 51)).toEqual(
      rows.filter((row) => ofDrinks.slice(50, 101).includes(row.barcode)),
    );
  });

  it('a product without a second category belongs to none of them', async () => {
    useCopy(rows);
    // Drinks with an odd index are 3, 9, 15 and so on, 67 in all, enough for a full page of 50.
    // The even ones have no second category and must stay out.
    state.marketSecondaryCategory = { code: 'B1', name: '果汁' };
    await choose();
    expect(state.marketSearchRows.every(({ subcategory_code }) => subcategory_code === 'B1')).toBe(true);
    expect(shownBarcodes()).toHaveLength(50);
  });

  it('a copy that promises more and gives nothing ends the search', async () => {
    // An empty page that still promises more would keep the walk going without getting any
    // further.
    useCopy([]).mockReturnValue({ items: [], has_more: true, next_offset: 0 });
    await choose();
    expect([isIdle(), page.said]).toEqual([true, [expect.stringContaining('备份不完整')]]);
  });

  it.each([
    [50, true, '找到 50 个匹配商品'],
    [51, false, '已显示 50 件，还有更多商品'],
  ])('words that find %i products: all of them are shown is %s', (count, isAll, text) => {
    useCopy(products(count));
    // With 50 products the page holds them all and the answer is true; the 51st makes it false and
    // changes the status.
    expect([services.loadSunmiHandheldOfflineMatches('mate'), status()]).toEqual([isAll, text]);
  });

  it('the list is read anew once the database is back', async () => {
    useCopy(products(3));
    services.setInquirySearchMode('keyword', { focus: false });
    // The box must hold the same words as the list, or the fresh read would count as outdated and
    // be dropped.
    element<HTMLInputElement>('#globalSearchInput').value = 'mate';
    services.loadSunmiHandheldOfflineMatches('mate');
    provide({ markDatabaseBackupRecovered: () => Object.assign(shop, { isCopyUsed: false }) });
    page.catalogue.answer(inquiryPaths.search, [product('1', { retail_price: 99 })]);
    services.leaveSunmiHandheldCopy();
    // Checked before the answer arrives: the three rows from the copy stay on screen during the
    // read.
    expect(shownBarcodes()).toHaveLength(3);
    await settled();
    // The fresh answer replaces the whole list, so products 2 and 3 are gone and product 1 has its
    // new price.
    expect(state.marketSearchRows).toEqual([product('1', { retail_price: 99 })]);
  });
});
