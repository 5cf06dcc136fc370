/*
 * Pins down the three outcomes of parse: a sale, null for text that is no price with a key, and an
 * error for text that was meant as one but can't be used.
 */
import { expect, test } from 'vitest';
import { parse } from './parse';

/**
 * B stands twice and C has no category, so both are refused once a price precedes them.
 */
const entries = [
  { key: 'A', category_id: 4, name: '蔬菜' },
  { key: '/', category_id: 5, name: '面包' },
  { key: 'B', category_id: 6, name: '肉' },
  { key: 'B', category_id: 7, name: '鱼' },
  { key: 'C', category_id: null, name: '?' },
];

test.each<[string, number, number, string]>([
  ['150A', 1, 15_000, '蔬菜'],
  [' 150a ', 1, 15_000, '蔬菜'],
  ['3+150,5A', 3, 15_050, '蔬菜'],
  ['007+1.25/', 7, 125, '面包'],
  ['9999999,99A', 1, 999_999_999, '蔬菜'],
])('"%s" is %d pieces at %d cents of %s', (text, quantity, unit_price_cents, name) => {
  expect(parse(text, entries)).toMatchObject({ quantity, unit_price_cents, name });
});

// COCA ends in the key A but doesn't begin like a number; 150Q does, but no entry has Q. Without
// entries even 150A is null.
test.each(['A', 'COCA', '7790000000011', '150Q', '150-', '', undefined])('"%s" is a code or a name', (text) => {
  expect(parse(text, entries)).toBeNull();
  expect(parse('150A')).toBeNull();
});

test.each([
  ['-5A', '金额'],
  ['.5A', '金额'],
  ['5+A', '金额'],
  ['1.234,56A', '金额'],
  ['5,555A', '金额'],
  ['+5A', '数量'],
  ['0+5A', '数量'],
  ['10000+5A', '数量'],
  ['1+2+3A', '数量+单价+快捷键'],
  ['0A', '请输入有效单价'],
  ['10000000A', '请输入有效单价'],
  ['5B', '设置有误'],
  ['5C', '设置有误'],
])('"%s" is refused with what is wrong: %s', (text, reason) => {
  expect(() => parse(text, entries)).toThrow(reason);
});
