/*
 * Tests the receipt cards in a real page through the functions published on `window`, as other
 * scripts would call them. Single cards are checked as text or by selector; the last test renders
 * a whole receipt into the panel and then switches back to the table.
 */
import { beforeEach, expect, test } from 'vitest';
import type { SalesDetailLine, SalesDetails } from '../../../contract/sales';
import '../../ui/look/base.css';
import { element } from '../../ui/page-under-test';
import { startReceiptCards } from './start';

/**
 * A scanned single piece by default, so each case names only the values it is about.
 */
const line = (values: Partial<SalesDetailLine>): SalesDetailLine =>
  ({ entry_source: 'scan', barcode: '77912', quantity: 1, is_gift: false, ...values }) as SalesDetailLine;

// Once is enough for all tests: it only assigns to `window`, which `beforeEach` leaves alone.
startReceiptCards();
const receipts = () => {
  if (!window.VarnoReceiptItemCards) throw new Error('Nothing shows receipts.');
  return window.VarnoReceiptItemCards;
};
/**
 * Puts the markup in place of the whole body. `\s` also matches the non-breaking space after the
 * currency sign, so expectations for this text can use a plain space.
 */
const textOf = (markup: string): string => {
  document.body.innerHTML = markup;
  return document.body.textContent.replace(/\s+/g, ' ');
};

// The table needs a parent of its own inside the panel, because the card container is inserted
// after that parent.
beforeEach(() => {
  document.body.innerHTML =
    '<section id="salesDetails"><div id="salesDetailsStats"></div><div><table id="salesDetailsTable"></table></div></section>';
});

// 100 for 3 can't be split into whole cents, 99 for 3 can. The quantity offer has the same numbers
// as the exact average but must not be called one, and a quantity of 0 falls back to `unit_price`.
test.each([
  ['an average that can’t be paid', { quantity: 3, amount: 100, discount_amount: 5 }, '平均约 $ 33,33'],
  ['an exact average', { quantity: 3, amount: 99, discount_amount: 5 }, '平均 $ 33,00'],
  [
    'a price for the quantity',
    { quantity: 3, amount: 99, discount_amount: 5, promotion_snapshot: { type: 'quantity_discount', description: '' } },
    '3 × $ 33,00',
  ],
  ['no amount and no quantity', { quantity: 0, unit_price: 12 }, '0 × $ 12,00'],
])('a line with %s says so', (_, values, expected) => {
  expect(textOf(receipts().card(line(values)))).toContain(expected);
});

// With a quantity of 1 the amount is also the unit price, so the differences are 0.004 and 0.51,
// on either side of the half-cent limit.
test.each([
  [12, 12.004, false],
  [12.5, 11.99, true],
])('an original price of %d beside %d is shown: %s', (original_price, amount, isShown) => {
  textOf(receipts().card(line({ original_price, amount })));
  expect(document.querySelector('.receipt-original') !== null).toBe(isShown);
});

test('a page without cards shows a receipt with its gifts behind what earned them', () => {
  const items = [
    line({ full_product_name: 'Regalo', promotion_group_id: 'a', is_gift: true, gift_of_line_id: '2', line_id: '1' }),
    line({ full_product_name: 'Otro', line_id: '3' }),
    line({ full_product_name: 'Leche', promotion_group_id: 'a', line_id: '2' }),
  ];
  const details = { items, totals: { product_count: 3, quantity: 3, receipt_amount: 90 } } as SalesDetails;
  expect(receipts().render(details, true)).toBe(true);
  const names = [...document.querySelectorAll('.receipt-product-copy > b')].map((name) => name.textContent);
  expect(names).toEqual(['Leche', 'Regalo', 'Otro']);
  // No line has a discount, so the sum is 0. This text is read directly, without `textOf`, and
  // therefore keeps its non-breaking space.
  expect(element('.receipt-group-saving').textContent).toBe('本组共省 $\u00a00,00');
  expect(element('#salesDetailsStats').textContent).toContain('$\u00a090,00');
  expect(receipts().render(details, false)).toBe(false);
  expect(element('#receiptProductCards').hidden).toBe(true);
});
