/*
 * Checks the arithmetic of card layouts on plain numbers, without a page.
 */
import { expect, it } from 'vitest';
import { cardAt, cardWindow, estimatedCardHeight, estimatedLayout, measureCards } from './viewport';

it.each([
  [1, 96],
  [2, 96],
  [7, 136],
])('a card of %d columns is taken to be %d pixels high', (columns, height) => {
  expect(estimatedCardHeight(columns)).toBe(height);
});

it('cards move by what the ones above them measure', () => {
  const layout = estimatedLayout(100, 100);
  // Cards of 100 put 1000 in card 10 and 1400 in card 14; eight more on either side give 2 up to,
  // but not including, 23.
  expect(cardWindow(layout, 1000, 400)).toEqual([2, 23]);
  expect(measureCards(layout, 2, [100, 140, 100.3], 7)).toBe(true);
  expect([layout.offsets[3], layout.offsets[4], layout.offsets[100]]).toEqual([300, 440, 10_040]);
  expect([cardAt(layout, 439), cardAt(layout, 440), cardAt(layout, 99_999)]).toEqual([3, 4, 99]);
  expect(measureCards(layout, 2, [100, 140], 7)).toBe(false);
});

// A height no greater than the gap means a card without a box.
it('a card that isn’t laid out is not measured', () => {
  const layout = estimatedLayout(3, 100);
  expect(measureCards(layout, 0, [7, 0, 100], 7)).toBe(false);
});
