/*
 * Covers what the inquiry shows after the product editor closes, how a saved product enters the
 * lists in memory, and sorting by a column header. Each test starts with a fresh page whose
 * catalogue answers the recent list with barcodes 20 and 21 and a search with other products, so
 * the barcodes on show tell which list was read.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { inquiryPaths } from '../../../contract/inquiry';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { element } from '../../ui/page-under-test';
import { type OpenInquiry, openInquiry, product, products, search, shownBarcodes } from '../inquiry-under-test';

let page: OpenInquiry;
const box = () => element<HTMLInputElement>('#globalSearchInput');

beforeEach(() => {
  page = openInquiry();
  page.catalogue.answer(inquiryPaths.recent, products(2, 20));
  page.catalogue.answer(inquiryPaths.search, products(3));
});

describe('after the product editor', () => {
  // A barcode lookup is put back with an empty query and no categories, which turns the restored
  // list into the recent one: hence 20 and 21, although category B was chosen before.
  it('a barcode makes room for the next one, and the whole shop is listed', async () => {
    page.catalogue.answer(`${inquiryPaths.barcodeResolution}77`, { found: true, product: product('77') });
    state.marketCategoryStoreId = '1';
    state.marketPrimaryCategory = { code: 'B', name: '饮料' };
    await search('77');
    await services.restoreInquiryAfterProductEditor();
    expect(box().value).toBe('');
    expect(state.marketPrimaryCategory).toBeNull();
    expect(shownBarcodes()).toEqual(['20', '21']);
  });

  it('a search stands where it stood when the first product was opened', async () => {
    await search('leche', 'keyword');
    services.captureInquiryEditorReturn();
    element('#posProductEditor').setAttribute('open', '');
    state.marketSearchQuery = 'other';
    // The editor counts as open and a place is already held, so this second capture returns early
    // and "leche" is kept instead of "other".
    services.captureInquiryEditorReturn();
    element('#posProductEditor').removeAttribute('open');
    await services.restoreInquiryAfterProductEditor();
    expect(page.catalogue.asked.at(-1)?.query.get('q')).toBe('leche');
    expect(box().value).toBe('leche');
  });

  it('nothing is brought back when the page works on another database', async () => {
    await search('leche', 'keyword');
    services.captureInquiryEditorReturn();
    // The key differs from the one captured, so restoring returns before it reads anything; the
    // one request counted is the first search.
    services.posProductMetadataCacheKey = () => '8|lan||1';
    await services.restoreInquiryAfterProductEditor();
    expect(page.catalogue.asked).toHaveLength(1);
  });
});

describe('a saved product', () => {
  // Saved fields are laid over the row already held, so the stock of 5 survives. Barcode 3 is in
  // no list yet: it joins the whole catalogue but not the search result.
  it('changes where it is listed, and is not added to a search', async () => {
    page = openInquiry({ host: 'VarnoWindows/1.0' });
    state.marketAllRows = [product('1', { stock: 5 }), product('2')];
    state.marketSearchRows = [...state.marketAllRows];
    services.clearInquiryAfterProductSave('1', { name: '新名字', updated_at: '2026-09-07T12:00:00Z' });
    services.clearInquiryAfterProductSave('3', { name: '新商品' });
    expect(state.marketAllRows.map(({ name }) => name)).toEqual(['新名字', '商品2', '新商品']);
    expect(state.marketSearchRows[0]).toMatchObject({ stock: 5, source_updated_at: '2026-09-07T12:00:00Z' });
    expect(shownBarcodes()).toEqual(['1', '2']);
  });

  it('stands among the newest changes, however the save and the reading of the list cross', async () => {
    const save = (): void =>
      services.clearInquiryAfterProductSave('7', { name: '新商品', updated_at: '2026-09-07T12:00:00Z' }, '1');
    await search('');
    save();
    services.renderMarketSearchRows();
    expect(state.marketDisplayRows.map(({ barcode }) => barcode)).toEqual(['7', '20', '21']);
    // The reading is left unfinished while the save happens. Its answer knows only 20 and 21, so 7
    // must be kept apart from the answer to stay on top.
    const reading = search('');
    save();
    await reading;
    expect(state.marketDisplayRows.map(({ barcode }) => barcode)).toEqual(['7', '20', '21']);
    await search('leche', 'keyword');
    expect(shownBarcodes()).not.toContain('7');
  });

  it('stays among linked prices only as long as it has their code', () => {
    const rows = [product('1', { similar_code: 'AGUA' }), product('2', { similar_code: 'AGUA' })];
    state.inquirySimilarProducts = { scope: services.posProductMetadataCacheKey(), query: 'agua', rows };
    // The trailing blank and the capitals don't matter when the code is compared with "agua", so
    // product 1 stays; product 2 loses its code and leaves.
    services.clearInquiryAfterProductSave('1', { similar_code: 'AGUA ', retail_price: 9 });
    services.clearInquiryAfterProductSave('2', { similar_code: '' });
    expect(state.inquirySimilarProducts.rows).toEqual([expect.objectContaining({ barcode: '1', retail_price: 9 })]);
  });
});

it('sorts by a column up, down and up again, but leaves best sellers alone', () => {
  const header = element('th[data-sort-key="retail_price"]');
  const directions = [1, 2, 3].map(() => {
    header.click();
    return state.marketSort?.direction;
  });
  expect(directions).toEqual(['asc', 'desc', 'asc']);
  // Another click would otherwise turn "asc" into "desc", so an unchanged direction shows that the
  // click was ignored.
  state.marketSearchMode = 'sales';
  header.click();
  expect(state.marketSort?.direction).toBe('asc');
});
