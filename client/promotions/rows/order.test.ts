/*
 * Checks how promotion rules are put in order and searched, against a fixed day so that the
 * results don't depend on the clock. The sorting cases share one list whose ends lie before, on
 * and after that day, or are missing or unreadable. Orders are mostly compared as a string of ids,
 * so a failure shows the whole sequence at once.
 */
import { expect, test } from 'vitest';
import type { PromotionRule } from '../../../contract/promotions';
import { type ColumnKey, matchingRules, sortedRules } from './order';

const today = '2026-03-05';
const rule = (id: string, changes: Partial<PromotionRule>): PromotionRule => ({
  id,
  revision: 1,
  editable: true,
  type: 'quantity_discount',
  name: id,
  starts_on: null,
  ends_on: null,
  weekdays: [],
  ...changes,
});
const ids = (rules: readonly PromotionRule[]): string => rules.map(({ id }) => id).join(' ');

const rules = [
  rule('over', { ends_on: '2026-02-01', name: '活动 10', tiers: [{ quantity: 3, discount_percent: 20 }] }),
  rule('open', { name: '活动 9', tiers: [{ quantity: 10, discount_percent: 5 }] }),
  rule('today', { ends_on: '2026-03-05', name: '', tiers: [{ quantity: 3, discount_percent: 5 }] }),
  rule('yesterday', { ends_on: '2026-03-04T23:59:00', name: '活动 9' }),
  rule('unread', { ends_on: 'pronto', name: 'ñandú' }),
  rule('soon', { ends_at: '2026-03-20T23:59:00', name: 'Agua', tiers: [{ quantity: 3, discount_percent: 5 }] }),
];

// Rules that tie keep their place from the list in both directions: 'open' has no end and 'unread'
// has one that can't be read, so both count as endless, and 'open' stays ahead of 'unread' either
// way.
test.each<[ColumnKey, boolean, string]>([
  ['days', false, 'today soon open unread yesterday over'],
  ['days', true, 'open unread soon today yesterday over'],
  ['rule', false, 'yesterday unread today soon over open'],
])('by %s, descending %s', (column, isDescending, order) => {
  expect(ids(sortedRules(rules, { column, isDescending }, today))).toBe(order);
});

test('names are ordered by what their numbers are worth', () => {
  const named = sortedRules(rules, { column: 'name', isDescending: false }, today).map(({ name }) => name);
  // Compared as plain text, 10 would come before 9.
  expect(named.filter((name) => name.startsWith('活动'))).toEqual(['活动 9', '活动 9', '活动 10']);
});

test('a search looks at both products of a pair, and on the phone lists an activity whole', () => {
  const shop = [
    rule('a1', { group_key: 'g', barcode: '779111', product_name: 'Yerba' }),
    rule('pair', { type: 'bound', barcode: '1', related_name: 'Yerba Mate' }),
    rule('a2', { group_key: 'g', barcode: '779222', product_name: 'Azúcar' }),
    rule('b', { barcode: '779333' }),
    rule('mix', {
      type: 'mixed_quantity_price',
      products: [
        { barcode: '5', product_name: 'Té', retail_price: 1 },
        { barcode: '6', product_name: 'Yerba', retail_price: 1 },
      ],
    }),
  ];
  const found = (type: PromotionRule['type'], query: string, whole = false) =>
    ids(matchingRules(shop, type, query, { whole }));
  expect(found('bound', ' mate')).toBe('pair');
  expect(found('mixed_quantity_price', 'yerba')).toBe('mix');
  expect(found('quantity_discount', 'YERBA')).toBe('a1');
  // The query is part of the barcode of 'a2' alone; 'a1' comes along because both share a
  // `group_key`.
  expect(found('quantity_discount', '9222', true)).toBe('a1 a2');
  // A blank query filters by type and nothing else, so 'pair' and 'mix' stay out.
  expect(found('quantity_discount', ' ')).toBe('a1 a2 b');
});
