/*
 * Clicks the exchange-rate toggle in a page before the product counts as loaded, then sends the
 * event that says it does.
 */
import { expect, test } from 'vitest';
import { element } from '../../ui/page-under-test';
import { barcode, openPanels, text } from '../panels-under-test';

// The early click leaves the panel expanded, which is why the event alone starts the read.
test('the exchange rate that was asked for too early is read once the phone’s copy has been checked', () => {
  const { requests } = openPanels();
  const form = element('#posProductEditForm');
  form.dataset.productLoaded = 'false';
  element('#togglePosSecondRetail').click();
  expect([requests.length, text('#posSecondRetailStatus')]).toEqual([0, expect.stringContaining('核对完')]);
  form.dataset.productLoaded = 'true';
  form.dispatchEvent(new CustomEvent('posproductverified', { bubbles: true }));
  expect(requests.map(({ path }) => path)).toEqual([`/api/pos-products/${barcode}/exchange-rate-price`]);
});
