/*
 * Checks how names and gallery times of exported pictures are built, with fixed inputs and exact
 * results.
 */
import { expect, test } from 'vitest';
import { exportName, galleryTimeOf, pageFileName } from './names';

test.each([
  [2, 3, 'list-02-03.jpeg'],
  [3, 12, 'list-03-12.jpeg'],
  [7, 100, 'list-007-100.jpeg'],
])('page %i of %i is named so that files sort by page', (page, count, fileName) => {
  // A count of 3 still pads to two digits; 100 pads each number to three, so page 7 becomes 007.
  expect(pageFileName('list', page - 1, count)).toBe(fileName);
});

test('the name has the time in a form that every system takes, and the gallery shows the first page first', () => {
  const time = new Date('2026-05-07T14:05:09.875Z');
  expect(exportName(time)).toMatch(/^[a-z]+-2026-05-07T14-05-09-875Z$/);
  // The 875 milliseconds are dropped first, then each index takes off one second.
  const times = [0, 1, 2].map((index) => new Date(galleryTimeOf(time.getTime(), index)).toISOString());
  expect(times).toEqual(['2026-05-07T14:05:09.000Z', '2026-05-07T14:05:08.000Z', '2026-05-07T14:05:07.000Z']);
});
