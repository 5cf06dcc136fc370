/*
 * Plays through sorting a list that is loaded in pages: a click on a column head must ask for the
 * list anew from offset 0, and the next page must keep that order. Replies are queued first, then
 * the list is opened, sorted or scrolled, and the checks compare the requests made and the
 * products or messages shown. A reply of 51 rows stands for a page of 50 with more to follow.
 */
import { beforeEach, expect, it } from 'vitest';
import { inquiryPaths } from '../../../contract/inquiry';
import { services } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { later, type OpenInquiry, openInquiry, products, search, settled, shownBarcodes } from '../inquiry-under-test';

let page: OpenInquiry;
/**
 * `get` gives null for a missing name and `join` writes null as nothing, so an unsorted first page
 * reads as two spaces and `0`.
 */
const orders = () =>
  page.catalogue.asked.map(({ query }) => ['sort', 'direction', 'offset'].map((name) => query.get(name)).join(' '));

async function sortBy(key: string): Promise<void> {
  element(`th[data-sort-key="${key}"]`).click();
  await settled();
}

async function reachEnd(): Promise<void> {
  element('.market-table-wrap').dispatchEvent(new Event('scroll'));
  await settled();
}

beforeEach(() => {
  page = openInquiry();
  services.renderMarketSearchRows();
});

it.each([
  ['a search', inquiryPaths.search, () => search('leche', 'keyword')],
  ['the newest changes', inquiryPaths.recent, () => services.runInquirySearch()],
])('%s of several pages is put in order as a whole, page after page', async (_, path, list) => {
  page.catalogue.answer(path, products(51), products(51, 200), products(2, 300));
  await list();
  await sortBy('retail_price');
  expect(shownBarcodes()[0]).toBe('200');
  await reachEnd();
  expect(orders()).toEqual(['  0', 'retail_price asc 0', 'retail_price asc 50']);
  // 50 rows from 200 on and the two from 300 on; the 51st row of the sorted page only told that
  // more follow.
  expect(shownBarcodes()).toHaveLength(52);
  // All of it is there by now.
  await sortBy('name');
  expect(page.catalogue.asked).toHaveLength(3);
});

it('the next search isn’t bound to that order, nor disturbed by its answer', async () => {
  const slow = later();
  page.catalogue.answer(inquiryPaths.search, products(51), slow.promise, products(3));
  await search('leche', 'keyword');
  await sortBy('retail_price');
  await search('yerba');
  // This answer comes after `yerba` has been listed, and its 51 rows must leave those three alone.
  await slow.give(products(51, 200));
  expect(orders().at(-1)).toBe('  0');
  expect(shownBarcodes()).toEqual(['1', '2', '3']);
});

it('without an answer the products on screen are put in order, and the line below them says so', async () => {
  page.catalogue.answer(inquiryPaths.search, products(51), new Error('没有响应'), products(1, 60));
  await search('leche', 'keyword');
  await sortBy('barcode');
  expect(element('#marketRecentStatus').textContent).toContain('没有响应');
  await reachEnd();
  // The failed sort put back the former order, here none, so the next page continues the unsorted
  // list after its 50 rows.
  expect(orders().at(-1)).toBe('  50');
});

it('put in order before its first products are there, a list that fails says so', async () => {
  // The first read never answers. The sort takes its place and fails before there are rows to
  // keep, so the failure has to show in the table itself.
  page.catalogue.answer(inquiryPaths.recent, later().promise, new Error('没有响应'));
  void services.runInquirySearch();
  await settled();
  await sortBy('retail_price');
  expect(element('#marketSearchBody').textContent).toContain('商品没有读取成功');
});
