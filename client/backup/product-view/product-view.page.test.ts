/*
 * Tests the product dialog in its real markup, through the registered service and by clicks. The
 * markup must be in the page before `startProductView` runs, because that attaches its click
 * listener to the dialog it finds then.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { services } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { startProductView } from './product-view';
import markup from './product-view.html?raw';

beforeEach(() => {
  document.body.innerHTML = markup;
  startProductView();
});
afterEach(() => document.body.replaceChildren());

/**
 * Turns each kind of white space into a plain space, so that a non-breaking one in a price doesn't
 * fail the comparison.
 */
const lines = () =>
  [...document.querySelectorAll('dl > div')].map((line) =>
    [...line.children].map((part) => part.textContent.replace(/\s/g, ' ')),
  );

test('a product of a backup is shown with what is known of it, and no more', () => {
  // The name must appear as text, not as markup; the blank Chinese name and the promotion price 0
  // must be missing, but the stock 0 must stay.
  const product = {
    barcode: '1',
    name: '<b>茶</b>',
    chinese_name: ' ',
    retail_price: 1234.5,
    stock: 0,
    promotion_price: 0,
  };
  expect(services.showOfflineProductBackup(product)).toBe(true);
  expect(lines()).toEqual([
    ['商品名称', '<b>茶</b>'],
    ['零售价', '$ 1.234,50'],
    ['条码', '1'],
    ['库存', '0'],
  ]);
  expect(element('#offlineProductBackupNote').textContent).toContain('基本资料');
  element('#closeOfflineProductBackup').click();
  expect(element<HTMLDialogElement>('dialog').open).toBe(false);
});

test('a page without the dialog says so', () => {
  document.body.replaceChildren();
  expect(services.showOfflineProductBackup({ barcode: '1' })).toBe(false);
});
