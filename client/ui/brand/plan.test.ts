/*
 * Checks the cutting of a picture and the flight of its particles by numbers alone, without a
 * canvas.
 */
import { expect, test } from 'vitest';
import { createPlan, pointAt } from './plan';

test('a picture of any size has at most about 47,000 particles', () => {
  expect(createPlan(430, 522)).toMatchObject({ cols: 196, rows: 238, count: 46_648, step: 2.6 });
  // Rounding up can pass 47,000: 290 columns by 163 rows make 47,270.
  const large = createPlan(1600, 900);
  expect(large.count).toBeGreaterThan(46_000);
  expect(large.count).toBeLessThan(47_500);
});

test('every particle starts at home as a whole square and is gone after 2.9 seconds', () => {
  const plan = createPlan(120, 80);
  for (let index = 0; index < plan.count; index += 1) {
    const home = [...plan.data.subarray(index * 12, index * 12 + 2)];
    expect(pointAt(plan, index, 0)).toEqual([...home, 2.6, 1, 0, 0]);
    // A delay stays below 1000 ms and a lifetime below 1900.
    expect(pointAt(plan, index, 2900)[3]).toBe(0);
  }
});

test('a particle drifts up and to the left, shrinks and becomes a disc before it fades', () => {
  const plan = createPlan(120, 80, () => 0.5);
  const given = new Float32Array(6);
  // With a fixed random the first particle is about 0.35 through its life: past 0.15, where the
  // disc is complete, and before 0.4, where fading begins.
  const [x = 0, y = 0, size = 0, opacity, , disc] = pointAt(plan, 0, 700, given);
  expect(given[0]).toBe(x);
  expect(x).toBeLessThan(0);
  expect(y).toBeLessThan(0);
  expect(size).toBeLessThan(2.6);
  expect([opacity, disc]).toEqual([1, 1]);
});
