/*
 * Checks how many password tries and registrations StrangerLimits lets through before it refuses.
 * The limits read the time from a function, so a test moves its own clock instead of waiting for
 * minutes to pass. One helper repeats a try until it meets an error other than the shared wrong;
 * the other gives it a new account each time, so that the network's limit is met before that of
 * one account.
 */
import { expect, test } from 'vitest';
import { StrangerLimits } from './stranger-limits';

/** How often it fails before it is refused, one time after the other. */
async function timesUntilRefused(tryOnce: (attempt: number) => Promise<unknown>): Promise<number> {
  for (let attempt = 0; attempt < 1000; attempt += 1) {
    const error = await tryOnce(attempt).catch((reason: unknown) => reason);
    // Compared by identity: wrong is a counted failure and undefined a success, so anything else
    // is the refusal. With attempts 0 to 39 let through, it comes at attempt 40, and 40 is
    // returned.
    if (error !== wrong && error !== undefined) return attempt;
  }
  return Number.POSITIVE_INFINITY;
}

const wrong = new Error('wrong');
const fails = () => Promise.reject(wrong);
const succeeds = () => Promise.resolve();

/** How many accounts one can try a password with before he is stopped. */
const tries = (limits: StrangerLimits, addressOf: (attempt: number) => string): Promise<number> =>
  timesUntilRefused((attempt) =>
    limits.password({ address: addressOf(attempt), account: `account-${attempt}` }, fails),
  );

test.each<[string, (attempt: number) => string]>([
  ['one address', () => '203.0.113.9'],
  ['the many addresses of one IPv6 customer', (attempt) => `2001:db8:0:7::${(attempt + 1).toString(16)}`],
  ['the same in their other form', (attempt) => (attempt % 2 ? `2001:db8::7:0:0:0:${attempt}` : '2001:db8:0:7::1')],
])('from %s one password is tried with few accounts', async (_title, addressOf) => {
  let now = 0;
  const limits = new StrangerLimits(() => now);
  expect(await tries(limits, addressOf)).toBe(40);
  expect(await tries(limits, () => '198.51.100.1')).toBe(40);
  now += 10 * 60_000;
  expect(await tries(limits, addressOf)).toBe(40);
});

const shopAddress = '203.0.113.9';

test('however many know their passwords and arrive at once, all get in and leave everybody as many attempts', async () => {
  const limits = new StrangerLimits(() => 0);
  // Fifty of them share demo, more than its 12, and the hundred exceed the network's 40: this
  // passes only if successes use up nothing.
  const opening = Array.from({ length: 100 }, (_, person) =>
    limits.password({ address: shopAddress, account: person % 2 ? 'demo' : `account-${person}` }, succeeds),
  );
  await expect(Promise.all(opening)).resolves.toHaveLength(100);
  expect(await tries(limits, () => shopAddress)).toBe(40);
});

test('whoever guesses many at once has no more attempts than one after the other', async () => {
  const limits = new StrangerLimits(() => 0);
  let tried = 0;
  const guesses = Array.from({ length: 100 }, () =>
    limits.password({ address: shopAddress, account: 'demo' }, async () => {
      tried += 1;
      // Keeps a guess open while the others arrive.
      await new Promise((resolve) => setImmediate(resolve));
      throw wrong;
    }),
  );
  await Promise.allSettled(guesses);
  // The limit for one account in a network, met before the network's 40.
  expect(tried).toBe(12);
});

test('who never mistyped is told that others at his address have', async () => {
  const limits = new StrangerLimits(() => 0);
  await tries(limits, () => shopAddress);
  await expect(limits.password({ address: shopAddress, account: 'demo' }, succeeds)).rejects.toThrow('从这个网络');
});

test('a shop registers all its people in a day, and nobody hundreds of accounts', async () => {
  let now = 0;
  const limits = new StrangerLimits(() => now);
  const registered = () => timesUntilRefused(() => limits.registration(shopAddress, succeeds));
  expect(await registered()).toBe(20);
  now += 12 * 3_600_000;
  // After half a day the twenty still count, so the very first try is refused; that refusal takes
  // none of the 40 password tries.
  expect([await registered(), await tries(limits, () => shopAddress)]).toEqual([0, 40]);
  now += 12 * 3_600_000;
  expect(await registered()).toBe(20);
});
