/*
 * Checks, for pairs of scope keys, whether a choice made under the first survives under the
 * second, and whether answers read under it do.
 */
import { expect, test } from 'vitest';
import { state } from '../state';
import { answersHold, isSamePlace } from './product-place';

const onTheServer = '|server|https://shop|7';
const inTheShop = '4820|lan|http://localhost:3001|7';

// With two shops, an empty database that becomes 4820 keeps the choice but not the answers, which
// may have come from the other shop.
test.each([
  ['another way leads there', inTheShop, '4820|remote|https://shop|7', 2, true, true],
  ['the page has only found it', onTheServer, inTheShop, 1, true, true],
  ['it could have been the first of several', onTheServer, inTheShop, 2, true, false],
  ['the way is lost for a moment', inTheShop, onTheServer, 2, true, true],
  ['another is chosen', inTheShop, '4821|lan|http://localhost:3001|7', 1, false, false],
  ['another account has signed in', inTheShop, '4820|lan|http://localhost:3001|8', 1, false, false],
] as const)('what was chosen stays, and what was read, or not, when %s', (_, before, after, shops, stays, holds) => {
  // Only the number of shops is read, so empty objects will do.
  state.databaseAccess = { resources: Array(shops).fill({}) } as never;
  expect([isSamePlace(before, after), answersHold(before, after)]).toEqual([stays, holds]);
});
