/*
 * Exercises the period comparison chart in a real browser page, with taps, drags and pinches at
 * measured places. Three made-up days are drawn anew into the panel before each test, and the
 * helpers read back what the page then shows. The tests follow the choice of a period, the lists
 * along the time axis, the tooltip along the amounts, zooming, and the chart without periods.
 * Expected texts are sums of the made-up amounts, so changing an amount means changing them too.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { PeriodComparison, SalesPeriod, SalesPoint } from '../../../contract/sales';
import '../../ui/look/components.css';
import '../../ui/look/tokens.css';
import { centreOf, element, nextFrame, touch } from '../../ui/page-under-test';
import '../charts/panel.css';
import { startCharts } from '../charts/start';
import { renderSalesPeriodComparison } from './chart';
import panel from './panel.html?raw';
import './panel.css';

// Set up once for all tests; only the panel and the curves are made again for each.
startCharts();

/**
 * One receipt stands for each 100.000 sold, so the count figures follow from the amounts. Position
 * 0 is 10:00, position 4 is 14:00.
 */
const hour = (position: number, sale_amount: number, is_future = false): SalesPoint => ({
  ...{ position, sale_amount, receipt_count: sale_amount / 100_000, is_future },
  ...{ is_boundary: false, is_loaded: true, is_excluded: false },
  ...{ hour_label: `${position + 10}:00`, axis_label: `${position + 10}:00` },
});
/**
 * A null amount becomes an hour still to come, with 0 sold, so it adds nothing to the day's total.
 */
function day(date: string, label: string, amounts: readonly (number | null)[]): SalesPeriod {
  const points = amounts.map((amount, position) => hour(position, amount ?? 0, amount === null));
  return {
    ...{ is_current: label === '今天', label, detail_label: '星期一', start_date: date, end_date: date },
    ...{ sale_amount: points.reduce((sum, point) => sum + point.sale_amount, 0), holidays: [] },
    points: points.map((point) => ({ ...point, date })),
  };
}
/**
 * The days come to 1.900.000, 2.300.000 and 1.200.000, or 19, 23 and 12 receipts.
 */
const comparison: PeriodComparison = {
  ...{ unit: 'day', granularity: 'hour' },
  periods: [
    day('2026-03-07', '前2天', [200_000, 300_000, 900_000, 100_000, 400_000]),
    day('2026-03-08', '昨天', [500_000, 100_000, 300_000, 800_000, 600_000]),
    day('2026-03-09', '今天', [300_000, 700_000, 200_000, null, null]),
  ],
};

/**
 * Non-breaking spaces become plain ones, so that expected texts can be typed normally.
 */
const texts = (selector: string): string[] =>
  [...document.querySelectorAll(selector)].map(({ textContent }) => textContent.replaceAll('\u00a0', ' '));
const entries = (): HTMLElement[] => [...document.querySelectorAll<HTMLElement>('.sales-comparison-entry')];
const tooltip = (): string => texts('#salesComparisonTooltip:not(.hidden)').join();
const rows = (): string[] => texts('.sales-comparison-rank:not(.hidden) p');
/**
 * Dots of the selected curve only: 3 for today, whose last two hours are still to come, and 5 for
 * the other days.
 */
const dots = (): Element[] => [...document.querySelectorAll('.selected .sales-comparison-dot')];
const dot = (index: number): Element => dots()[index] ?? document.body;

// The card must be open and in view before a test measures it, because the touches go to
// coordinates on the screen.
beforeEach(async () => {
  await page.viewport(390, 844);
  document.body.innerHTML = panel;
  element<HTMLDetailsElement>('#salesComparisonDetails').open = true;
  renderSalesPeriodComparison(comparison);
  element('#salesPeriodComparison').scrollIntoView({ block: 'center' });
  await nextFrame();
});
// Puts the real timers back and lifts any finger a failed test left down, so the next one starts
// without either.
afterEach(async () => {
  vi.useRealTimers();
  await touch();
});

test('the present period stands out until another one is chosen, also in the other measure', async () => {
  expect(entries().map(({ ariaPressed }) => ariaPressed)).toEqual(['false', 'false', 'true']);
  expect(dots()).toHaveLength(3);
  await userEvent.click(entries()[1] ?? document.body);
  expect(dots()).toHaveLength(5);
  // The group itself also carries data-metric, hence the exclusion. The switch draws a new chart,
  // which must keep yesterday selected.
  await userEvent.click(element('[data-metric="count"]:not(#salesComparisonMetric)'));
  expect(entries().map(({ ariaPressed }) => ariaPressed)).toEqual(['false', 'true', 'false']);
  expect(texts('.sales-comparison-entry b')).toEqual(['19 张', '23 张', '12 张']);
  expect(texts('.is-amounts text')).toEqual(['0', '5', '10']);
});

test('a tap on the hours lists the days, a finger along them what each had sold by then', async () => {
  const strip = element('[data-sales-comparison-time-axis]').getBoundingClientRect();
  const at = (index: number) => ({ x: centreOf(dot(index)).x, y: strip.top + strip.height / 2 });
  // The finger lands without moving, so whole days are listed, in the order of the periods and not
  // by amount.
  await touch(at(0));
  expect(rows()).toEqual(['1前2天 · 星期一$ 1.900.000', '2昨天 · 星期一$ 2.300.000', '3今天 · 星期一$ 1.200.000']);
  // Moving on to the second dot makes it a drag, and the list now tells of one hour.
  await touch(at(1));
  await nextFrame();
  expect(rows()[0]).toContain('2026-03-07 11:00–11:59$ 300.000');
  await touch({ x: strip.right - 2, y: strip.top + 5 });
  await nextFrame();
  // At 14:00 today has no sales yet, so only two days are left.
  expect(rows()).toHaveLength(2);
  await touch();
  await userEvent.click(element('.sales-comparison-rank'));
  expect(rows()).toEqual([]);
});

test('whoever chooses a period sees its curve, and no list over it', async () => {
  const strip = element('[data-sales-comparison-time-axis]').getBoundingClientRect();
  await touch({ x: strip.left + 20, y: strip.top + 5 });
  await touch();
  expect(rows()).toHaveLength(3);
  await userEvent.click(entries()[0] ?? document.body);
  expect(rows()).toEqual([]);
});

test('a finger along the amounts shows the point at that height, for ten seconds', async () => {
  // Only the timeouts are faked; animation frames go on running.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const strip = element('[data-sales-comparison-amount-axis]').getBoundingClientRect();
  // The top of the strip is nearest to 900.000, the highest point of all, although its day is not
  // the selected one.
  await touch({ x: strip.left + 10, y: strip.top + 1 });
  await touch();
  expect(tooltip()).toContain('前2天');
  expect(tooltip()).toContain('$ 900.000');
  vi.advanceTimersByTime(10_000);
  expect(tooltip()).toBe('');
});

test('zoomed, the chart goes back to the whole without closing its card', async () => {
  const { x, y } = centreOf(dot(1));
  // One finger lands first, then a second joins 40 pixels away; spreading them to 120 magnifies
  // enough to push 14:00 out of view.
  await touch({ x: x - 20, y });
  await touch({ x: x - 20, y }, { x: x + 20, y });
  await touch({ x: x - 60, y }, { x: x + 60, y });
  await touch();
  await nextFrame();
  expect(texts('.is-times text')).not.toContain('14:00');
  await userEvent.click(element('#salesComparisonReset'));
  expect(texts('.is-times text')).toContain('14:00');
  expect(element<HTMLDetailsElement>('#salesComparisonDetails').open).toBe(true);
});

test('without periods the chart says so', () => {
  renderSalesPeriodComparison({ ...comparison, periods: [] });
  expect([texts('.sales-trend-load-status'), entries()]).toEqual([['这些周期没有销售'], []]);
});
