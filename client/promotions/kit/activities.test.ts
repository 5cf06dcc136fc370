/*
 * Checks how rules are gathered into activities, counted and compared by name and barcode, and how
 * the average price of a buy-and-get offer is worked out. The functions read the shared
 * promotionLists.rules, so the same four rules are put there before each test and removed
 * afterwards.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { PromotionRule } from '../../../contract/promotions';
import { promotionLists } from '../lists';
import {
  duplicateRuleNameMessage,
  findPromotionConflict,
  promotionActivityKey,
  promotionSummaryCount,
} from './activities';
import { buyGetAveragePrice } from './average';

const rule = (id: string, changes: Partial<PromotionRule> = {}): PromotionRule => ({
  id,
  revision: 1,
  editable: true,
  type: 'buy_get',
  name: '',
  starts_on: null,
  ends_on: null,
  weekdays: [],
  ...changes,
});

// Rules 1 and 2 share a group key and so form one activity; 3 and 4 stand alone. Rule 4 keeps the
// empty name, which must not make a blank name count as taken.
beforeEach(() => {
  promotionLists.rules = [
    rule('1', { group_key: 'g', name: 'Café ', barcode: 'a', product_name: '咖啡' }),
    rule('2', { group_key: 'g', name: 'Café ', barcode: 'b' }),
    rule('3', { type: 'bound', name: '早餐', barcode: 'c', related_barcode: 'd', related_name: '牛奶' }),
    rule('4', {
      type: 'mixed_quantity_price',
      products: [{ barcode: 'e', product_name: '饼干', retail_price: 1 }],
    }),
  ];
});
afterEach(() => {
  promotionLists.rules = [];
});

// A blank group key falls back to the start of the id, "buy_get:7", and the type is put before it,
// hence the doubled prefix. An id of type "bound" isn't shortened, so it is used whole.
test.each<[Partial<PromotionRule>, string | null]>([
  [{ type: 'buy_get', id: 'buy_get:7:779', group_key: ' ' }, 'buy_get:buy_get:7'],
  [{ type: 'buy_get', id: 'buy_get:7:779', group_key: 'g' }, 'buy_get:g'],
  [{ type: 'bound', id: 'bound:7:779' }, 'bound:bound:7:779'],
  [{ type: 'bound' }, null],
])('%j is of the activity %j', (given, key) => {
  expect(promotionActivityKey(given)).toBe(key);
});

// The activities are g, 3, 4 and 5; the products are a, b, c, d and e, because " a " is trimmed
// and d occurs twice.
test('an activity is counted once, and so is a product, whichever side of an offer it is on', () => {
  const again = rule('5', { type: 'bound', barcode: 'd', related_barcode: ' a ' });
  expect(promotionSummaryCount([...promotionLists.rules, again])).toBe('共 4 个活动，5 款商品');
});

test('offers on the whole order are counted without products', () => {
  expect(promotionSummaryCount([rule('6', { type: 'order_total' })])).toBe('共 1 个活动');
});

// The first name has its accent as a separate character and still matches "Café ", since both are
// normalized, trimmed and lowercased. Editing rule 2 also leaves out rule 1 of the same group.
test.each([
  [' CAFE\u0301', undefined, true],
  ['café', '2', false],
  ['café', '3', true],
  ['  ', undefined, false],
])('the name %j is taken while %s is edited: %s', (name, edited, isTaken) => {
  expect(duplicateRuleNameMessage(name, edited) !== '').toBe(isTaken);
});

// The order of the rules decides, not that of the barcodes: "a" is found in rule 1 before "d" in
// rule 3. Empty barcodes are ignored.
test.each([
  [['', 'd', 'a'], undefined, { type: 'buy_get', name: 'Café ', code: 'a', product: '咖啡' }],
  [['b', 'd'], '1', { type: 'bound', name: '早餐', code: 'd', product: '牛奶' }],
  [['e'], '1', { type: 'mixed_quantity_price', name: '', code: 'e', product: '饼干' }],
  [['a', 'b', 'x'], '2', null],
])('of %j, while %s is edited, the first in another activity is %j', (barcodes, edited, conflict) => {
  expect(findPromotionConflict(barcodes, edited)).toEqual(conflict);
});

// Two paid at 300 and one given make 600 for three pieces, 200 each. An empty price is unknown,
// not zero.
test.each([
  [300, 2, 1, 200],
  ['300', 2, 1, 200],
  [300, 2, 0, null],
  ['', 2, 1, null],
  [-1, 2, 1, null],
])('at %j, with %j paid and %j given, a piece costs %j', (price, bought, given, average) => {
  expect(buyGetAveragePrice(price, bought, given)).toBe(average);
});
