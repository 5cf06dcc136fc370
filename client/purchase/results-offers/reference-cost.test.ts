/*
 * Pins down the arithmetic behind the reference cost and the limit for offers. The tables send
 * numbers, texts and empty values through the functions as a caller might. metrics works in
 * floating point, so its percentage is compared approximately, while qualifies has to be right
 * exactly at the limit.
 */
import { describe, expect, it, test } from 'vitest';
import { initialThreshold, metrics, parseThreshold, qualifies } from './reference-cost';

describe('the reference cost', () => {
  // In the first row the cost is 130 / 1.3 = 100, and 115 × 130 / 130 − 100 = 15. A profit may be
  // negative as long as it is above −100, so −50 gives 130 / 0.5 = 260, but 0 gives no cost.
  it.each([
    [130, 30, 115, 100, 15],
    ['130', '30', '85', 100, -15],
    [130, 30, null, 100, null],
    [130, 30, -1, 100, null],
    [130, -50, 260, 260, 0],
    [130, 0, 115, null, null],
    [130, null, 115, null, null],
    [130, -100, 115, null, null],
    [0, 30, 115, null, null],
    ['', 30, 115, null, null],
    [true, 30, 115, null, null],
  ])('for retail %j at %j %% profit, with an offer of %j, is %j: %j %% apart', (retail, profit, unit, cost, change) => {
    const found = metrics(retail, profit, unit);
    expect(found.reference_cost).toBe(cost);
    if (change === null) expect(found.cost_change_percent).toBeNull();
    else expect(found.cost_change_percent).toBeCloseTo(change, 9);
  });
});

describe('an offer at a limit', () => {
  // Number would read '1e-400' as 0 and '0x10' as 16, but neither passes the exact reading. A
  // limit of −100 leaves room for a price of 0 alone.
  it.each<[retail: unknown, profit: unknown, unit: unknown, limit: unknown, isWanted: boolean]>([
    [130, 30, 115, 15, true],
    [130, 30, 115.01, 15, false],
    // In binary fractions these two lie a hair above the limit.
    [2.3, 15, 2.3, 15, true],
    [2.3, 25, 1.84, 0, true],
    ['1e2', 25, '80.00', 0, true],
    [100, 25, '1e-400', 50, false],
    [100, 25, '0x10', 50, false],
    [100, 25, 0, -100, true],
    [100, 25, 0.01, -100, false],
    [100, 25, 0, -101, false],
    [100, 0, 10, 50, false],
    [100, undefined, 10, 50, false],
    [100, -100, 10, 50, false],
    [100, 25, -1, 50, false],
    [100, 25, 10, null, false],
  ])('retail %j, profit %j, offer %j, limit %j: %j', (retail, profit, unit, limit, isWanted) => {
    expect(qualifies(retail, profit, unit, limit)).toBe(isWanted);
  });
});

test('a limit is a number or nothing; a device that has kept none, or an unreadable one, has 15', () => {
  expect(['-2.5', ' ', null].map(parseThreshold)).toEqual([-2.5, null, null]);
  expect(() => parseThreshold('diez')).toThrow('请填数字');
  expect([undefined, null, 'diez', '', '0', '-10'].map(initialThreshold)).toEqual([15, 15, 15, null, 0, -10]);
});
