/*
 * Checks where `placeMenu` puts a menu, from plain numbers for the field and the viewport, so no
 * page has to be laid out.
 */
import { expect, test } from 'vitest';
import { placeMenu } from './menu-place';

const phone = { left: 0, top: 0, width: 360, height: 640 };
/** What the keyboard leaves of it. */
const besideKeyboard = { ...phone, height: 340 };
const field = (top: number, left = 12, width = 160): Pick<DOMRect, 'left' | 'top' | 'bottom' | 'width'> => ({
  left,
  top,
  bottom: top + 44,
  width,
});

// The numbers leave 4 between field and menu and 8 at the viewport's end: 340 - 148 - 8 = 184
// beside the keyboard. In the last case that sum gives only 74, and 120 is expected instead.
test.each([
  { why: 'under its field', anchor: field(100), viewport: phone, edge: { side: 'top', at: 148 }, maxHeight: 310 },
  {
    why: 'above it near the end',
    anchor: field(500),
    viewport: phone,
    edge: { side: 'bottom', at: 496 },
    maxHeight: 310,
  },
  {
    why: 'no further than the keyboard',
    anchor: field(100),
    viewport: besideKeyboard,
    edge: { side: 'top', at: 148 },
    maxHeight: 184,
  },
  {
    why: 'never too low to read',
    anchor: field(30),
    viewport: { ...phone, height: 160 },
    edge: { side: 'top', at: 78 },
    maxHeight: 120,
  },
])('a menu opens $why', ({ anchor, viewport, edge, maxHeight }) => {
  expect(placeMenu(anchor, viewport)).toMatchObject({ edge, maxHeight });
});

test('a field at the right edge has its menu within the page', () => {
  // The menu is wider than its field of 160. From 188 it would reach 418, beyond 360, so it moves
  // left to 118 and ends at 348.
  expect(placeMenu(field(100, 188), phone)).toMatchObject({ left: 118, width: 230 });
});
