/*
 * Draws product rows without a cost price and checks which products are then read one by one and
 * what ends up in the rows. Answers are queued by path, so a second answer serves a second read of
 * the same product. The tests cover the cache, its key, the limit on simultaneous reads and what
 * happens when the access or the database changes under a read.
 */
import { afterAll, beforeEach, expect, it } from 'vitest';
import { editorPaths } from '../../../contract/editor';
import type { InquiryRow } from '../../../contract/inquiry';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { later, type OpenInquiry, product, settled } from '../inquiry-under-test';
import { openPhoneInquiry } from './phone-under-test';

let page: OpenInquiry;
const read = () => page.catalogue.asked.map(({ path }) => path.replace(editorPaths.product, ''));
const costs = () => state.marketDisplayRows.map(({ cost_price }) => cost_price);

async function show(...rows: InquiryRow[]): Promise<void> {
  state.marketSearchRows = rows;
  services.renderMarketSearchRows();
  await settled();
}

beforeEach(() => {
  page = openPhoneInquiry({ androidCatalogAvailable: () => false });
  state.inquiryTablePreferences = services.readInquiryTablePreferences();
  // Only fields whose column is visible are read, so without this no product would be asked for.
  for (const column of state.inquiryTablePreferences.columns) if (column.key === 'cost_price') column.visible = true;
});
afterAll(() => {
  delete window.VarnoAndroid;
});

it('the cards’ missing prices are read once, and what the list says stays', async () => {
  page.catalogue.answer(`${editorPaths.product}1`, { barcode: '1', cost_price: 70 });
  page.catalogue.answer(`${editorPaths.product}3`, new Error('没有权限'));
  await show(product('1'), product('2', { cost_price: 50 }), product('3'));
  // The new rows find 1 in the cache with its 70, and 3 with the empty entry that its failed read
  // left, so neither is asked for again. Product 2 had its own price and was never read.
  await show(product('1'), product('3'));
  expect(read()).toEqual(['1', '3']);
  expect(costs()).toEqual([70, undefined]);
});

it('a product that was changed since is read anew', async () => {
  page.catalogue.answer(`${editorPaths.product}1`, { barcode: '1', cost_price: 70 }, { barcode: '1', cost_price: 80 });
  await show(product('1'));
  await show(product('1', { source_updated_at: '2026-04-01T10:00:00Z' }));
  expect(costs()).toEqual([80]);
});

it('are read once more when the access is renewed under the read', async () => {
  const slow = later();
  page.catalogue.answer(`${editorPaths.product}1`, slow.promise, { barcode: '1', cost_price: 70 });
  await show(product('1'));
  // Another expiry changes the cache's scope but not the database, so the slow answer is dropped
  // and the second one is read.
  Object.assign(state, { databaseAccessSession: { expires_at: '2027-01-01T12:00:00Z' } });
  await slow.give({ barcode: '1', cost_price: 70 });
  expect(costs()).toEqual([70]);
});

it('four are read at a time, however often the list is drawn; none for another database', async () => {
  const answers = Array.from({ length: 6 }, later);
  for (const [index, { promise }] of answers.entries()) {
    page.catalogue.answer(`${editorPaths.product}${index + 1}`, promise);
  }
  const rows = answers.map((_, index) => product(String(index + 1)));
  await show(...rows);
  // All four readers are still busy, so drawing again starts no more.
  await show(...rows);
  expect(read()).toEqual(['1', '2', '3', '4']);
  await answers[0]?.give({ barcode: '1', cost_price: 70 });
  // The reader that finished 1 goes straight on to 5.
  expect(read()).toEqual(['1', '2', '3', '4', '5']);
  // With another database the pending answers are dropped and nothing is read again: 6 is never
  // asked for, and only the 70 filled in before remains.
  services.posProductMetadataCacheKey = () => '8|lan||1';
  for (const [index, answer] of answers.entries()) await answer.give({ barcode: String(index + 1), cost_price: 9 });
  expect(costs()).toEqual([70, undefined, undefined, undefined, undefined, undefined]);
  expect(read()).toHaveLength(5);
});
