/*
 * Checks how the columns share the window's width while they have their default widths; a single
 * dragged column returns them all as stored.
 */
import { expect, it } from 'vitest';
import { defaultTablePreferences } from './columns';
import { shownColumnWidths, visibleWidth } from './widths';

const columns = () => defaultTablePreferences(false).columns;

// The names take 500 and the others 525, so 950 leaves the names 425, and 700 stops them at 400.
// At 1728 the names stop at 800 and the others share the remaining 403.
it.each([
  ['shorten the names in a small window', 950, { name: 425, unit: 55 }, 950],
  ['keep names that can be told apart', 700, { name: 400, unit: 55 }, 925],
  ['leave the names what is left over', 1200, { name: 675, unit: 55 }, 1200],
  ['share what the names can not use', 1728, { name: 800, unit: 136 }, 1728],
])('columns that nobody has arranged %s', (_, available, expected, total) => {
  const widths = shownColumnWidths(columns(), available);
  expect(Object.fromEntries(widths)).toMatchObject(expected);
  expect(visibleWidth(columns(), widths)).toBe(total);
});

it('a column that was dragged ends the filling', () => {
  const arranged = columns().map((column) => (column.key === 'unit' ? { ...column, width: 90 } : column));
  expect(Object.fromEntries(shownColumnWidths(arranged, 1900))).toMatchObject({ name: 500, unit: 90 });
});
