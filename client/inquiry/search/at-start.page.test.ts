/*
 * Checks what the inquiry page lists while its connection is still being made, and after the store
 * or the question changes meanwhile. The tests hold an answer back with later, act on the page as
 * a user would, then release the answer and look at the requests made and the barcodes shown. The
 * starting numbers given to products keep the answers apart: 1 and 2 are the recent list, 11 to 13
 * a search result.
 */
import { expect, it } from 'vitest';
import { inquiryPaths } from '../../../contract/inquiry';
import { services } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { later, openInquiry, products, search, settled, shownBarcodes } from '../inquiry-under-test';

/** The page takes its time to find the way to the products. */
function openOnSlowLine() {
  const connection = later();
  const page = openInquiry({
    ensureInquiryDatabaseAccess: async () => {
      await connection.promise;
    },
  });
  // Both answers are laid out beforehand, so a wrongly started search would show 11 to 13 instead
  // of failing for want of an answer.
  page.catalogue.answer(inquiryPaths.recent, products(2));
  page.catalogue.answer(inquiryPaths.search, products(3, 11));
  return { ...page, connection };
}

const type = (text: string): void => {
  element<HTMLInputElement>('#globalSearchInput').value = text;
};

it('a half-typed code is not looked up when the connection is there, and the products are listed', async () => {
  const { catalogue, connection } = openOnSlowLine();
  void services.runInquirySearch();
  type('779');
  await connection.give(null);
  // One request, for the recent list, proves that the typed 779 was never sent.
  expect(catalogue.asked.map(({ path }) => path)).toEqual([inquiryPaths.recent]);
  expect(shownBarcodes()).toEqual(['1', '2']);
});

it('who has only typed while the page started sees the products, who has asked the answer', async () => {
  const { connection } = openOnSlowLine();
  type('lec');
  void services.showProductsAtStart();
  await connection.give(null);
  expect(shownBarcodes()).toEqual(['1', '2']);

  // Once a question has really been asked, showing the products at the start must leave its answer
  // in place.
  await search('leche', 'keyword');
  await services.showProductsAtStart();
  expect(shownBarcodes()).toEqual(['11', '12', '13']);
});

it('who asks for the next product is no longer offered to create the one before', async () => {
  openOnSlowLine();
  const line = element('#globalSearchStatus');
  line.classList.remove('hidden');
  type('7791');
  void services.runInquirySearch();
  expect(line.classList.contains('hidden')).toBe(true);
});

it('the products are listed although the connection leads to another store than the one first asked', async () => {
  const { catalogue } = openInquiry();
  const slow = later();
  // The first request waits on slow, the second gets 5 and 6. The late answer for the first store
  // must not end up in the table.
  catalogue.answer(inquiryPaths.recent, slow.promise, products(2, 5));
  void services.runInquirySearch();
  await settled();
  element<HTMLSelectElement>('#priceStoreSelect').value = '2';
  await slow.give(products(3));
  expect(catalogue.asked[1]?.query.get('store_id')).toBe('2');
  expect(shownBarcodes()).toEqual(['5', '6']);
});
