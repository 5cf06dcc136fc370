/*
 * Runs the daily trend in a browser at phone size and works it with real touches, mouse presses
 * and keys. Before each test the panel is put in anew and the same day of thirteen hours is drawn;
 * afterwards the fingers are lifted. The tests read the result from the page: the tooltip's text,
 * the labels of the time axis and the positions of the dots. After most gestures they wait a frame
 * before they look.
 */
import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import type { SalesPoint, SalesTrend } from '../../../contract/sales';
import '../../ui/look/components.css';
import '../../ui/look/tokens.css';
import { centreOf, element, mouse, nextFrame, touch } from '../../ui/page-under-test';
import '../charts/panel.css';
import { startCharts } from '../charts/start';
import { renderSalesDailyTrend, renderSalesDailyTrendPlaceholder } from './chart';
import panel from './panel.html?raw';
import './panel.css';

startCharts();

/**
 * The values are scattered but fixed. Position 4 is 12:00: 28 % 11 = 6 makes an amount of 6000,
 * and 20 % 8 = 4 makes four receipts, as the first test expects.
 */
const hour = (position: number, values: Partial<SalesPoint> = {}): SalesPoint => ({
  ...{ position, sale_amount: 1000 * ((position * 7) % 11), receipt_count: (position * 5) % 8 },
  ...{ is_future: false, is_boundary: false, is_loaded: true, is_excluded: false },
  ...{ hour_label: `${8 + position}:00`, date: '2026-03-09' },
  ...values,
});
/**
 * The hours run from 8:00 to 20:00. Position 6, which is 14:00, isn't loaded and leaves a gap in
 * the curves.
 */
const trend: SalesTrend = {
  ...{ start_date: '2026-03-09', end_date: '2026-03-09', granularity: 'hour', as_of: '2026-03-09T22:00:00Z' },
  sale_amount: 54_000,
  points: Array.from({ length: 13 }, (_, position) => hour(position, position === 6 ? { is_loaded: false } : {})),
};

const chart = (): HTMLElement => element('#salesDailyTrend');
/**
 * Gives an empty string while the tooltip is hidden, which is how the tests tell that nothing is
 * chosen.
 */
const tooltip = (): string => {
  const shown = document.querySelector('.sales-trend-tooltip:not(.hidden)');
  return [...(shown?.children ?? [])]
    .map(({ textContent }) => textContent)
    .join(' ')
    .replace('\u00a0', ' ');
};
/** The visible dot of an hour's amount. */
const dot = (label: string): Element => element(`[data-time="${label}"] .sales-trend-dot`);
const labels = (): string[] => [...chart().querySelectorAll('.is-times text')].map(({ textContent }) => textContent);
const strip = (): DOMRect => element('[data-trend-strip]').getBoundingClientRect();

/**
 * An empty value lifts the emulation again.
 */
const withMotion = (value: 'reduce' | ''): Promise<unknown> =>
  cdp().send('Emulation.setEmulatedMedia', { features: [{ name: 'prefers-reduced-motion', value }] });

beforeAll(async () => {
  // Curves that are still coming in can't be pressed.
  await withMotion('reduce');
  // Vitest runs a function returned from `beforeAll` as the teardown, so the setting doesn't
  // outlast these tests.
  return () => withMotion('');
});
beforeEach(async () => {
  await page.viewport(390, 844);
  document.body.innerHTML = panel;
  renderSalesDailyTrend(trend);
  await nextFrame();
});
afterEach(async () => {
  await touch();
});

/** Two fingers beside a point, which they then part. */
async function pinch({ x, y }: { x: number; y: number }, from: number, to: number): Promise<void> {
  // `away` is the distance of each finger from the middle, so going from 20 to 60 widens the gap
  // from 40 to 120 pixels, a threefold zoom around `x`.
  const at = (away: number) => [
    { x: x - away, y },
    { x: x + away, y },
  ];
  // One finger lands before the other, and the pair passes a halfway point, as in a real gesture.
  // Both are still down at the end; the caller lifts them.
  await touch({ x: x - from, y });
  await touch(...at(from));
  await touch(...at((from + to) / 2));
  await touch(...at(to));
  await nextFrame();
}

test('a tap near a point says what was sold then, and the same tap takes it back', async () => {
  const { x, y } = centreOf(dot('12:00'));
  const tap = async (away: number): Promise<void> => {
    // With 12 the finger lands 6 pixels left of the dot and 12 above it, so the tap has to find
    // the nearest point rather than hit it.
    await touch({ x: x - away / 2, y: y - away });
    await touch();
    await nextFrame();
  };
  await tap(12);
  expect(tooltip()).toBe('时间：12:00 销售金额：$ 6.000,00 单据数量：4 张');
  await tap(12);
  expect(tooltip()).toBe('');
});

test('a finger that passes, and one that is far from every point, choose nothing', async () => {
  const { x, y } = centreOf(dot('12:00'));
  await touch({ x, y });
  // Eleven pixels sideways are enough to make this a passing finger and no tap, although it began
  // right on the dot.
  await touch({ x: x + 11, y });
  await touch();
  await nextFrame();
  expect(tooltip()).toBe('');
  // The upper left corner of the scale is far from the dots, so this tap is still but has no point
  // near it.
  const { left, top } = element('[data-trend-scale]').getBoundingClientRect();
  await touch({ x: left + 40, y: top + 4 });
  await touch();
  await nextFrame();
  expect(tooltip()).toBe('');
});

test('two fingers zoom into the hours between them, one moves on, and the key leads back', async () => {
  const reset = element<HTMLButtonElement>('#salesTrendReset');
  expect(reset.checkVisibility()).toBe(false);
  const before = centreOf(dot('12:00'));
  await pinch(before, 20, 60);
  expect(labels()).not.toContain('20:00');
  // The point between the fingers stays where it was, to within half a pixel, while its neighbours
  // move away from it.
  expect(centreOf(dot('12:00')).x).toBeCloseTo(before.x, 0);
  expect(centreOf(dot('13:00')).x - before.x).toBeGreaterThan(50);

  // The pinch has to end first, or the next touch would not be a single finger that moves the
  // picture.
  await touch();
  await touch(before);
  await touch({ x: before.x - 30, y: before.y });
  await nextFrame();
  expect(centreOf(dot('12:00')).x).toBeCloseTo(before.x - 30, 0);
  await touch();

  await userEvent.click(reset);
  expect(centreOf(dot('12:00'))).toEqual(before);
  expect([labels()[0], reset.checkVisibility()]).toEqual(['8:00', false]);
});

test('what was zoomed out of sight is not chosen, by finger or by key', async () => {
  const late = centreOf(dot('20:00'));
  await pinch(centreOf(dot('12:00')), 20, 80);
  await touch();
  element<SVGElement>('[data-time="20:00"]').focus();
  // The focus stays on the body because a point out of sight can't take it.
  expect(document.activeElement).toBe(document.body);
  // Where it stood before.
  await touch(late);
  await touch();
  await nextFrame();
  expect(tooltip()).toBe('');
});

test('a finger along the axis reads hour by hour, and finds nothing where nothing is known', async () => {
  const { top, height } = strip();
  // Three pixels beside the dot and halfway down the strip, so the reading depends on the nearest
  // hour along the axis and not on touching a point.
  const at = (label: string) => ({ x: centreOf(dot(label)).x + 3, y: top + height / 2 });
  await touch(at('9:00'));
  expect(tooltip()).toContain('9:00');
  await touch(at('12:00'));
  expect(tooltip()).toContain('12:00');
  // The middle between 13:00 and 15:00 is the hour that isn't loaded. The tooltip must close there
  // instead of jumping to a neighbour.
  await touch({ x: (at('13:00').x + at('15:00').x) / 2, y: top });
  await nextFrame();
  expect(tooltip()).toBe('');
  await touch(at('15:00'));
  await touch();
  // Lifting the finger leaves the last reading open.
  expect(tooltip()).toContain('15:00');
});

test('the mouse and the keyboard choose points too', async () => {
  const point = centreOf(dot('10:00'));
  await mouse('mousePressed', point);
  await mouse('mouseReleased', point);
  await nextFrame();
  expect(tooltip()).toContain('10:00');
  element<SVGElement>('[data-time="11:00"]').focus();
  await userEvent.keyboard('{Enter}');
  expect(tooltip()).toContain('11:00');
});

test('a day is shown by half hours until somebody wants whole ones', async () => {
  // The half hour at 0.5 lies between whole hours on the same axis. Its label shows which of the
  // two series is drawn.
  const half_hour_points = [0, 6, 0.5].map((position) => hour(position, { hour_label: `h${position}` }));
  renderSalesDailyTrend({ ...trend, half_hour_points });
  expect(labels()).toContain('h0.5');
  const interval = element<HTMLButtonElement>('#salesTrendInterval');
  await userEvent.click(interval);
  // The last label is 20:00 again, which the whole hours alone reach.
  expect([labels().at(-1), interval.ariaPressed]).toEqual(['20:00', 'false']);
  renderSalesDailyTrend(trend);
  expect(interval.checkVisibility()).toBe(false);
});

// An empty list means that nothing was sold, while a point with `is_loaded` false means that the
// answer is still to come.
test.each([
  [[], '这段时间没有销售'],
  [[hour(0, { is_loaded: false })], '还没有载入'],
])('without a point to draw the chart says why', (points, reason) => {
  renderSalesDailyTrend({ ...trend, points });
  expect(element('.sales-trend-load-status').textContent).toContain(reason);
});

test('a failure stands in the frame of the chart', () => {
  // The message contains markup on purpose: it must appear as text and not become an element.
  renderSalesDailyTrendPlaceholder('没能读取：<b>', true);
  expect(element('[role="alert"]').textContent).toBe('没能读取：<b>');
});
