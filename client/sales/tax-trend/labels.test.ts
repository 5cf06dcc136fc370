/*
 * Checks how tax amounts are shortened, and that the labels of a trend chart keep apart and inside
 * it. The amounts in the table lie around the steps where the unit or the rounding changes.
 */
import { expect, test } from 'vitest';
import { taxTrendCompact, taxTrendPointAmount, taxTrendPointLabelLayout } from './labels';

const point = (x: number, y: number, amount = 1_234_567) => ({ month: '2026-03', amount, x, y });

test.each([
  [0.25, '0', '0万'],
  [0.5, '1', '0万'],
  [9999, '9999', '1万'],
  [1_234_567, '123.5万', '123万'],
  [99_994_999, '9,999.5万', '9999万'],
  [250_000_000, '2.5亿', '25000万'],
])('%d is %s beside the chart, and %s beside its point', (amount, compact, atPoint) => {
  expect([taxTrendCompact(amount), taxTrendPointAmount(amount)]).toEqual([compact, atPoint]);
});

test('amounts of neighbouring months don’t cover each other, nor leave the chart', () => {
  // Each label reads "123万" and is 78.08 wide, so x stays between 101.04 and 542.96. The second
  // would stand at y 80, too close to the first at 76, and goes below its point: 104 + 34 = 138.
  const labels = taxTrendPointLabelLayout([point(62, 100), point(109, 104), point(582, 48)]);
  expect(labels.map(({ x, y }) => [Math.round(x), y])).toEqual([
    [101, 76],
    [109, 138],
    [543, 24],
  ]);
  const year = Array.from({ length: 12 }, (_, month) => point(62 + (month * 520) / 11, 120 + (month % 3)));
  const placed = taxTrendPointLabelLayout(year);
  const covered = placed.filter((one, index) =>
    placed.slice(index + 1).some((other) => Math.abs(one.x - other.x) < one.width && Math.abs(one.y - other.y) < 24),
  );
  expect(covered).toEqual([]);
});
