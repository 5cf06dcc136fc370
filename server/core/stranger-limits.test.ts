import { expect, test } from 'vitest';
import { StrangerLimits } from './stranger-limits';

function timesUntilRefused(tryOnce: (attempt: number) => void): number {
  for (let attempt = 0; attempt < 1000; attempt += 1) {
    try {
      tryOnce(attempt);
    } catch {
      return attempt;
    }
  }
  return Number.POSITIVE_INFINITY;
}

/** How many accounts one can try a password with before he is stopped. */
const tries = (limits: StrangerLimits, addressOf: (attempt: number) => string): number =>
  timesUntilRefused((attempt) => limits.password(addressOf(attempt), `account-${attempt}`));

test.each<[string, (attempt: number) => string]>([
  ['one address', () => '203.0.113.9'],
  ['the many addresses of one IPv6 customer', (attempt) => `2001:db8:0:7::${(attempt + 1).toString(16)}`],
  ['the same in their other form', (attempt) => (attempt % 2 ? `2001:db8::7:0:0:0:${attempt}` : '2001:db8:0:7::1')],
])('from %s one password is tried with few accounts', (_title, addressOf) => {
  let now = 0;
  const limits = new StrangerLimits(() => now);
  expect(tries(limits, addressOf)).toBe(40);
  expect(tries(limits, () => '198.51.100.1')).toBe(40);
  now += 10 * 60_000;
  expect(tries(limits, addressOf)).toBe(40);
});

test('right passwords leave everybody as many attempts as before', () => {
  const limits = new StrangerLimits(() => 0);
  for (let signIn = 0; signIn < 100; signIn += 1) limits.password('203.0.113.9', 'demo')();
  expect(tries(limits, () => '203.0.113.9')).toBe(40);
});

test('a shop registers all its people in a day, and nobody hundreds of accounts', () => {
  let now = 0;
  const limits = new StrangerLimits(() => now);
  const registered = () => timesUntilRefused(() => limits.registration('203.0.113.9')());
  expect(registered()).toBe(20);
  now += 12 * 3_600_000;
  expect([registered(), tries(limits, () => '203.0.113.9')]).toEqual([0, 39]);
  now += 12 * 3_600_000;
  expect(registered()).toBe(20);
});
