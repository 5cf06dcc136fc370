/*
 * Checks a search on the phone that is answered first from its own copy of the shop and then put
 * right by the database. openPhone sets up the bridge, the services and a copy of four products; a
 * test lays down the database's replies by path, searches, and compares the rows, the table and
 * the status line. Replies made with later stay open until the test gives them, which shows the
 * time in between. The bridge, the host and the visibility of the page are global and are put back
 * after each test.
 */
import { afterEach, expect, test } from 'vitest';
import { type InquiryRow, inquiryPaths } from '../../../../contract/inquiry';
import { startFreshMatches } from '../../../backup/fresh-matches/start';
import { type Services, services } from '../../../core/services';
import { state } from '../../../core/state';
import {
  later,
  type OpenInquiry,
  openInquiry,
  search,
  settled,
  shownBarcodes,
} from '../../../inquiry/inquiry-under-test';
import { element, pretendHidden, pretendHost } from '../../../ui/page-under-test';

/**
 * The time of change decides between two versions of a product, so each row has one; changes come
 * last and win over the defaults.
 */
const yerba = (barcode: string, changes: Partial<InquiryRow> = {}): InquiryRow => ({
  barcode,
  name: `YERBA ${barcode}`,
  retail_price: 1000,
  source_updated_at: '2026-03-12T10:00:00Z',
  ...changes,
});
const answer = (...items: InquiryRow[]) => ({ items, snapshot_id: 'a', has_more: false });

/** The phone app, connected, with a copy of the shop that is a little old. */
function openPhone(answers: Partial<Services> = {}): OpenInquiry {
  // Stands before the page is opened, so that the page finds a bridge to the phone when it starts.
  window.VarnoAndroid = { searchProductBackupProductsPage: () => '{}' };
  const page = openInquiry({
    host: 'VarnoAndroid/1.0',
    androidCatalogScope: () => 'scope',
    androidCatalogIdentity: () => '7',
    androidCatalogAvailable: () => true,
    canPreviewAndroidCatalogBackup: () => true,
    refreshAndroidCatalog: async () => {
      services.applyAndroidCatalogQuery();
      return true;
    },
    ...answers,
  });
  startFreshMatches();
  Object.assign(state, {
    databaseConnection: { mode: 'lan' },
    androidCatalogOffline: true,
    androidCatalogPreview: true,
    androidCatalogRows: [yerba('1'), yerba('2'), yerba('3'), { barcode: '9', name: 'PAN' }],
  });
  return page;
}
afterEach(() => {
  delete window.VarnoAndroid;
  pretendHost();
  pretendHidden(false);
});

/**
 * Reads the price from the rows in the state and not from the text of the table.
 */
const price = (barcode: string) => state.marketSearchRows.find((row) => row.barcode === barcode)?.retail_price;
const table = () => element('#marketSearchBody').textContent;
const line = () => element('#globalSearchStatus').textContent;

test('a word is answered from the phone, then by the database', async () => {
  const page = openPhone();
  const database = later();
  page.catalogue.answer(inquiryPaths.matches, database.promise);
  await search('yerba', 'keyword');
  // The database is still silent here; PAN is in the copy but does not fit the word.
  expect(shownBarcodes()).toEqual(['1', '2', '3']);

  // One was changed, one is gone, one is new; and the user has just saved another.
  const saved = yerba('3', { retail_price: 3000, source_updated_at: '2026-03-12T12:00:00Z' });
  // The saved price is from 12:00, while the database answers below with product 3 as of 10:00.
  // The later one wins, so 3000 stays and not 1000.
  window.VarnoAndroidCatalogWrites?.remember('scope', saved);
  const changed = yerba('1', { retail_price: 1500, source_updated_at: '2026-03-12T11:00:00Z' });
  await database.give(answer(changed, yerba('3'), yerba('4')));
  // Product 2 is missing from the answer and goes, 4 is new and comes. Sorted, because the order
  // is not what is tested.
  expect(shownBarcodes().toSorted()).toEqual(['1', '3', '4']);
  expect([price('1'), price('3')]).toEqual([1500, 3000]);
});

test('nothing counts as missing before the database has answered', async () => {
  const page = openPhone();
  const database = later();
  // The first question gets the open promise and the next one the error.
  page.catalogue.answer(inquiryPaths.matches, database.promise, new Error('offline'));
  await search('mate', 'keyword');
  expect(table()).toContain('正在查商品数据库');
  await database.give(answer());
  // Just an empty answer from the database allows the words that nothing was found. When it fails,
  // as for "cafe", the table says that no answer came.
  expect(table()).toMatch(/^没有找到商品/);

  await search('cafe', 'keyword');
  expect(table()).toContain('也没有答复');
  await search('yerba', 'keyword');
  // The phone knows these products, so its three rows stay in spite of the error, and the line
  // says that the newest were not to be had.
  expect(line()).toContain('最新商品没有查到');
  expect(shownBarcodes()).toHaveLength(3);
});

test.each([
  ['the database agrees', [yerba('2')], ['2']],
  ['the database is silent', new Error('offline'), []],
])('the only product opens once %s', async (_name, reply, opened) => {
  const page = openPhone();
  // The two paths answer in different shapes: the matches as a page of items, the search as the
  // bare list.
  page.catalogue.answer(inquiryPaths.matches, Array.isArray(reply) ? answer(...reply) : reply);
  page.catalogue.answer(inquiryPaths.search, reply);
  // Fits one product of the copy. Opening it on the phone's word alone could show an old price, so
  // with a silent database nothing is opened.
  await search('yerba 2', 'keyword');
  expect(page.opened).toEqual(opened);
});

test('a question that was broken off is asked again when the page is seen', async () => {
  const page = openPhone();
  page.catalogue.answer(inquiryPaths.matches, later().promise, answer(yerba('1')));
  await search('yerba', 'keyword');
  pretendHidden(true);
  state.androidFreshAbort?.abort();
  await settled();
  services.resumeAndroidFreshQuery();
  // While the page is hidden the resuming asks nothing, and the count stays at one.
  expect(page.catalogue.to(inquiryPaths.matches)).toHaveLength(1);
  pretendHidden(false);
  services.resumeAndroidFreshQuery();
  await settled();
  expect(shownBarcodes()).toEqual(['1']);
  // The question has been answered by now, so a further call asks nothing and the count stays at
  // two.
  services.resumeAndroidFreshQuery();
  expect(page.catalogue.to(inquiryPaths.matches)).toHaveLength(2);
});

test('a barcode that was not found stays on offer while the list is read anew', async () => {
  openPhone({ showNewProductPrompt: () => {} });
  await search('555', 'barcode');
  const status = element('#globalSearchStatus');
  services.rememberAndroidMissingProductPrompt('555');
  // Written by hand, since the service that would show the prompt does nothing in this test.
  status.innerHTML = '<button data-new-product="555">新建商品</button>';
  status.classList.remove('hidden');
  expect(services.hasActiveAndroidMissingProductPrompt()).toBe(true);
  // Applying the query normally writes the status line anew; while the prompt for 555 is active it
  // must leave the button there.
  services.applyAndroidCatalogQuery();
  expect(status.textContent).toBe('新建商品');

  // The prompt holds for the barcode in the field. With 5556 typed it no longer applies, and the
  // next run clears the line.
  element<HTMLInputElement>('#globalSearchInput').value = '5556';
  expect(services.hasActiveAndroidMissingProductPrompt()).toBe(false);
  services.applyAndroidCatalogQuery();
  expect(status.textContent).toBe('');
});
