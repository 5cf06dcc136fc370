/*
 * Checks how inReadingOrder splits fields into rows by height and sorts each row from the left.
 */
import { expect, test } from 'vitest';
import { inReadingOrder } from './focus-order-rows';

test('fields within 8 px of height are one row, read from left to right', () => {
  const field = (name: string, top: number, left: number) => ({ name, top, left });
  // Distance counts from the topmost field of a row. 108 is 8 below 100 and joins it; 109 is 9
  // below and starts a row, which 112 joins; 118 is 9 below 109 and stands alone, though only 6
  // below 112.
  const order = inReadingOrder([
    field('third', 109, 0),
    field('second', 100, 200),
    field('first', 108, 10),
    field('last', 118, 300),
    field('fourth', 112, 50),
  ]);
  expect(order.map(({ name }) => name)).toEqual(['first', 'second', 'third', 'fourth', 'last']);
});
