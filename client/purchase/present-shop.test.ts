/*
 * Checks how answers are treated that arrive around the moment the page learns its shop. The
 * shared `shop` feeds the stubbed identity, and `askWhileStarting` changes it from empty to "7" in
 * the middle of the first request.
 */
import { beforeEach, expect, test } from 'vitest';
import { provide, type ScopedIdentity } from '../core/services';
import { askPresentShop } from './present-shop';

let shop = '';

beforeEach(() => {
  shop = '';
  provide({ currentScopedIdentity: () => ({ resource_id: shop }) as ScopedIdentity });
});

/** Learns its shop before the first answer comes. */
const askWhileStarting = (first: () => string, isWanted = true): Promise<string | null> => {
  // The first request takes `first`, the second tells the prices of the shop known by then,
  // "prices of 7"; later ones would fall back on `first`.
  const answers = [first, () => `prices of ${shop}`];
  const ask = async (): Promise<string> => {
    const answer = answers.shift() ?? first;
    await null;
    // Set after the request has begun but before its answer is made, whether that returns or
    // throws.
    shop = '7';
    return answer();
  };
  return askPresentShop(ask, () => isWanted);
};

const fail = (): string => {
  throw new Error('not yours');
};

test.each<[string, () => string]>([
  ['answered', () => 'prices of another shop'],
  ['refused', fail],
])('what was %s before the page knew its shop is asked again', async (_, first) => {
  expect(await askWhileStarting(first)).toBe('prices of 7');
});

test('nobody is told of what he no longer waits for', async () => {
  expect(await askWhileStarting(fail, false)).toBeNull();
});

test('what the present shop refuses fails', async () => {
  // Known from the start, so the refusal belongs to this shop and is to reach the caller.
  shop = '7';
  await expect(
    askPresentShop(
      async () => fail(),
      () => true,
    ),
  ).rejects.toThrow('not yours');
});
