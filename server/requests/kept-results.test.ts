/*
 * Keeps results under made-up times, passed in as `now`, and asks who can still find them.
 */
import { expect, test } from 'vitest';
import { KeptResults } from './kept-results';

const hour = 3_600_000;
const of = (accountId: string): { accountId: string; resourceId: string } => ({ accountId, resourceId: 'shop' });

test('results end after their time, and the oldest of an account when it has many', () => {
  const results = new KeptResults({ ms: 2 * hour, mostForAccount: 5 });
  results.keep('of lin', of('lin'), 0);
  // Before the sixth is kept, carlos has five: 5 + 1 - 5 = 1, so his oldest goes.
  for (let count = 1; count <= 6; count += 1) results.keep(`${count}`, of('carlos'), hour);
  const isKept = (id: string, account: string, now = hour) => results.find(id, of(account), now) !== undefined;
  expect([isKept('1', 'carlos'), isKept('2', 'carlos'), isKept('6', 'carlos')]).toEqual([false, true, true]);
  // Kept at 0 for two hours, it is still found at exactly that moment and gone a millisecond
  // later.
  expect([isKept('of lin', 'lin', 2 * hour), isKept('of lin', 'lin', 2 * hour + 1)]).toEqual([true, false]);
  expect(isKept('2', 'lin')).toBe(false);
});
