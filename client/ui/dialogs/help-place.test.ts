/*
 * Checks placeHelp with plain numbers and no page: below the sign, above it, right-aligned, held
 * at the edge and centred in a narrow window.
 */
import { expect, test } from 'vitest';
import { placeHelp } from './help-place';

const viewport = { left: 0, top: 0, width: 1280, height: 800 };
const card = { width: 360, height: 200, rightAligned: false };
const anchorAt = (left: number, top: number) => ({ left, top, right: left + 24, bottom: top + 24 });

// Traced: below is 100 + 24 + 8 = 132. At 700 the card would end at 932, past 788, so it goes to
// 700 - 8 - 200 = 492. Right-aligned is 924 - 360 = 564, and the edge allows 1280 - 360 - 12 =
// 908.
test.each([
  ['8 px below its sign', card, anchorAt(100, 100), viewport, false, { left: 100, top: 132 }],
  ['above it without room below', card, anchorAt(100, 700), viewport, false, { left: 100, top: 492 }],
  [
    'right-aligned in table heads',
    { ...card, rightAligned: true },
    anchorAt(900, 100),
    viewport,
    false,
    { left: 564, top: 132 },
  ],
  ['never nearer than 12 px to the edge', card, anchorAt(1250, 100), viewport, false, { left: 908, top: 132 }],
  [
    'in the middle of what a phone shows above its keyboard',
    card,
    anchorAt(10, 600),
    { left: 0, top: 50, width: 390, height: 400 },
    true,
    { left: 15, top: 150 },
  ],
])('stands %s', (_, help, anchor, seen, narrow, place) => {
  expect(placeHelp(help, anchor, seen, narrow)).toEqual(place);
});
