/*
 * Checks where a menu stands and how large it gets for given rows, field and viewport. Each case
 * compares just the values it names.
 */
import { expect, test } from 'vitest';
import { placeMenu } from './menu-place';

const phone = { left: 0, top: 0, width: 360, height: 640 };
const field = (top: number, right = 340) => ({ top, bottom: top + 44, right });
const rows = (count: number, rowWidth = 100) => ({ rows: count, rowWidth, titleWidth: 120, hasSearch: false });

// Three rows need 3 × 44 + 52 = 184 pixels. Below a field ending at 144 the menu starts at 148;
// above one starting at 400 it starts at 400 − 184 − 4 = 212. Twenty rows count as eight: 404.
test.each([
  [
    'below its field, its right edge with the field’s',
    rows(3),
    field(100),
    phone,
    { left: 200, top: 148, height: 184 },
  ],
  ['with eight rows at most', rows(20), field(100), phone, { top: 148, height: 404 }],
  [
    'above the field, where there is more room',
    rows(3),
    field(400),
    { ...phone, height: 500 },
    { top: 212, height: 184 },
  ],
  ['below, where there is little room but still more', rows(3), field(50), { ...phone, height: 250 }, { height: 144 }],
  ['inside a narrow screen', rows(1, 400), field(100, 120), { ...phone, width: 150 }, { left: 12, width: 126 }],
  [
    'above the keyboard of a page that has been moved',
    rows(8),
    field(300),
    { ...phone, top: 200, height: 300 },
    { top: 344 },
  ],
])('a menu opens %s', (_, contents, anchor, viewport, place) => {
  expect(placeMenu(contents, anchor, viewport)).toMatchObject(place);
});
