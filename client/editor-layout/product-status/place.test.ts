/*
 * Checks where placeStatusMenu puts the menu on a screen of 390 by 700, one row for each limit. A
 * row names only the figures that it is about, as toMatchObject passes over the others.
 */
import { expect, test } from 'vitest';
import { placeStatusMenu } from './place';

const screen = { left: 0, top: 0, width: 390, height: 700 };
const field = (top: number, left = 200, width = 180) => ({ top, bottom: top + 44, left, width });

// The long list, for example: 900 is cut to 280, and the top is the field's bottom at 144 plus a
// gap of 4.
test.each([
  ['narrow screens', field(100, 20, 100), 200, { ...screen, width: 250 }, { left: 12, width: 226 }],
  ['wide fields', field(100, 20, 300), 200, screen, { left: 20, width: 300 }],
  ['little room below', field(600), 200, screen, { top: 396, height: 200 }],
  ['long lists', field(100), 900, screen, { top: 148, height: 280 }],
  ['a screen that the keyboard has almost taken', field(10), 200, { ...screen, height: 60 }, { height: 44 }],
])('the states find their place with %s', (_, anchor, height, viewport, place) => {
  expect(placeStatusMenu(anchor, height, viewport)).toMatchObject(place);
});
