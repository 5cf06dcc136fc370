/*
 * Checks that a list whose end marker stays in view goes on to its next page by itself, after a
 * new search as well as after a page that failed. Each test queues the catalogue's replies before
 * it searches. With a page size of 2, a reply of three rows shows two and tells that another page
 * follows.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { inquiryPaths } from '../../../contract/inquiry';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { element } from '../../ui/page-under-test';
import { openInquiry, products, type ScriptedCatalogue, shownBarcodes } from '../inquiry-under-test';

let catalogue: ScriptedCatalogue;

beforeEach(() => {
  catalogue = openInquiry().catalogue;
  state.marketRecentPageSize = 2;
  element('#marketRecentSentinel').style.cssText = 'position: fixed; top: 0';
});
afterEach(() => {
  vi.useRealTimers();
});

it('a list is read on while its end is in view, also where it was in view before', async () => {
  catalogue.answer(inquiryPaths.recent, products(3), new Error('没有响应'), products(3, 11), products(2, 13));
  await services.runInquirySearch();
  await vi.waitFor(() => expect(element('#marketRecentStatus').textContent).toContain('没有响应'));
  await services.runInquirySearch();
  await vi.waitFor(() => expect(shownBarcodes()).toEqual(['11', '12', '13', '14']));
});

it('a page that got lost is asked for again without scrolling', async () => {
  // At each check `waitFor` moves the faked clock on by 500 ms, towards the 5000 ms after which a
  // lost page is tried again.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  catalogue.answer(inquiryPaths.recent, products(3), new Error('没有响应'), products(2, 3));
  await services.runInquirySearch();
  await vi.waitFor(() => expect(shownBarcodes()).toEqual(['1', '2', '3', '4']), { interval: 500 });
});
