/*
 * Pins down how money, percent and esc write ordinary, missing and falsy values.
 */
import { expect, test } from 'vitest';
import { esc } from './dom';
import { money, percent } from './page-helpers';

test('amounts are written the Argentine way, and a missing one is told from zero', () => {
  // The currency sign is followed by a blank that never breaks.
  expect([1234.5, 0, '12', null, undefined].map((value) => money(value).replace(/\s/g, ' '))).toEqual([
    '$ 1.234,50',
    '$ 0,00',
    '$ 12,00',
    '—',
    '—',
  ]);
});

test('percentages take a fraction', () => {
  // percent relies on toFixed, so it keeps a decimal point where money writes a comma.
  expect([0.125, 0, -0.05, 1.5, null].map(percent)).toEqual(['12.50%', '0.00%', '-5.00%', '150.00%', '—']);
});

test('text from outside is safe as content and as an attribute', () => {
  expect(esc(`<b title="a" id='b'>&amp; 酱油</b>`)).toBe(
    '&lt;b title=&quot;a&quot; id=&#39;b&#39;&gt;&amp;amp; 酱油&lt;/b&gt;',
  );
  // 0 and false keep their text; a plain check for falsy values would lose them.
  expect([null, undefined, 0, false].map(esc)).toEqual(['', '', '0', 'false']);
});
