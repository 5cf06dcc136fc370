/*
 * Checks that `esc` escapes the ampersand of an existing reference again, and that 0 and false
 * stay visible text.
 */
import { expect, test } from 'vitest';
import { esc } from './dom';

test('text from outside is safe as content and as an attribute', () => {
  expect(esc(`<b title="a" id='b'>&amp; 酱油</b>`)).toBe(
    '&lt;b title=&quot;a&quot; id=&#39;b&#39;&gt;&amp;amp; 酱油&lt;/b&gt;',
  );
  expect([null, undefined, 0, false].map(esc)).toEqual(['', '', '0', 'false']);
});
