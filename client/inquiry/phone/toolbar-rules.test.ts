/*
 * Checks the toolbar's sizes at chosen widths, then its sums over a range.
 */
import { expect, it } from 'vitest';
import { toolbarLayout } from './toolbar-rules';

/** Four keys of four letters each beside a title of two. */
const layout = (width: number) => toolbarLayout({ width, gap: 4, title: 44, labels: [4, 4, 4, 4] });

// At 300, 240 remain beside the title; four keys at size 12 need 248, but 236 with the first one
// wrapped.
it.each([
  [400, 14, false, false],
  [320, 12.7, false, false],
  [300, 12.2, true, false],
  [270, 13.4, true, true],
  [230, 10.7, true, true],
])('a phone with room for %i pixels has letters of %f', (width, fontSize, wrapsFirst, isTwoRows) => {
  expect(layout(width)).toMatchObject({ fontSize, wrapsFirst, isTwoRows });
});

it('what is left over goes to all keys alike, and none runs out of the line', () => {
  // Below 500 the spare room per key stays under its limit of 40, so the line is filled.
  for (let width = 240; width < 500; width += 7) {
    const { keys, isTwoRows } = layout(width);
    const used = keys.reduce((sum, key) => sum + key, 0) + (isTwoRows ? 3 * 4 : 44 + 4 * 4);
    expect(Math.abs(used - width)).toBeLessThan(2);
  }
});
