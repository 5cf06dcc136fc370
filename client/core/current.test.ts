/*
 * Checks that `readFor` reads again when its source changed during a read, whether that read
 * answered or threw, and that it gives null to a caller who no longer waits.
 */
import { beforeEach, expect, test } from 'vitest';
import { readFor } from './current';

let shop = '';

beforeEach(() => {
  shop = '';
});

/** Learns its shop before the first answer comes. */
const readWhileStarting = (first: () => string, isWanted = true): Promise<string | null> => {
  const answers = [first, () => `prices of ${shop}`];
  const read = async (): Promise<string> => {
    // Picked before the wait, while the shop is still ''. By the time it is given the shop is '7',
    // so `readFor` drops it and takes the second one.
    const answer = answers.shift() ?? first;
    await null;
    shop = '7';
    return answer();
  };
  return readFor(
    () => shop,
    read,
    () => isWanted,
  );
};

const fail = (): string => {
  throw new Error('not yours');
};

test.each<[string, () => string]>([
  ['answered', () => 'prices of another shop'],
  ['refused', fail],
])('what was %s before the page knew its shop is asked again', async (_, first) => {
  expect(await readWhileStarting(first)).toBe('prices of 7');
});

test('nobody is told of what he no longer waits for', async () => {
  expect(await readWhileStarting(fail, false)).toBeNull();
});

test('what the present shop refuses fails', async () => {
  // The shop is the same before and after the read, so the refusal counts.
  shop = '7';
  await expect(readWhileStarting(fail)).rejects.toThrow('not yours');
});
