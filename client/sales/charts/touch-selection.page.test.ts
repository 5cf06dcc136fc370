/*
 * Sends touches and mouse presses to a small chart in a page and watches which point
 * `salesChartTouch` chooses and which clicks still reach the chart. Each test gets a fresh chart,
 * since the bindings are kept per element. `chosen` hears of points and `clicked` of clicks, so
 * the two ways of answering a finger can be told apart.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { element, mouse, nextFrame, touch } from '../../ui/page-under-test';
import { salesChartTouch } from './touch-selection';

const chosen = vi.fn();
const clicked = vi.fn();

// The picture is drawn at half its own size, so the dots stand on the screen at 100, 133 and 280
// across, all 100 down. The plot ends at 500 of 600, which leaves the third dot outside.
beforeEach(() => {
  document.body.innerHTML = `
    <div id="chart" style="position: fixed; top: 0; left: 0">
      <svg width="300" height="200" viewBox="0 0 600 400" style="display: block; touch-action: none">
        <rect data-chart-plot x="0" y="0" width="500" height="400" fill="none"/>
        <g class="point" id="left"><circle cx="200" cy="200" r="2"/></g>
        <g class="point" id="right"><circle cx="266" cy="200" r="2"/></g>
        <g class="point" id="outside"><circle cx="560" cy="200" r="2"/></g>
      </svg>
    </div>`;
  chosen.mockReset();
  clicked.mockReset();
  const chart = element('#chart');
  chart.addEventListener('click', clicked);
  // The second call must take the place of the first without a second set of listeners.
  salesChartTouch.bind(chart, 'nothing', 'nothing', clicked);
  salesChartTouch.bind(chart, '.point', 'circle', ({ id }) => chosen(id));
});
// Lifts what a failed test may have left on the glass.
afterEach(async () => {
  await touch();
});

/** The chart is half as large on the screen. */
test.each([
  ['15 px from one point and 18 px from another', 115, 100, [['left']]],
  ['just beyond reach', 100, 123, []],
  ['on a point outside the plot', 280, 100, []],
])('a tap %s', async (_, x, y, calls) => {
  // At 115 the left dot is 15 px away and the right one 18 px. At 100, 123 the left dot is 23 px
  // away, one more than the reach of 22.
  await touch({ x, y });
  await touch();
  // The choice is made in an animation frame after the finger was lifted.
  await nextFrame();
  expect(chosen.mock.calls).toEqual(calls);
});

test('two fingers choose nothing, lifted together or one by one', async () => {
  const [one, other] = [
    { x: 100, y: 100 },
    { x: 133, y: 100 },
  ];
  await touch(one);
  await touch(one, other);
  // The finger that remains was canceled when the second came down, so lifting it last is no tap
  // either.
  await touch(one);
  await touch();
  await nextFrame();
  expect(chosen).not.toHaveBeenCalled();
});

test('the click that the browser sends after a touch is swallowed, one of the mouse counts', async () => {
  // Listens on the window, ahead of the chart, and so counts the click that the chart then
  // swallows.
  const sent = vi.fn();
  window.addEventListener('click', sent, { capture: true });
  await touch({ x: 100, y: 100 });
  await touch();
  await expect.poll(() => [sent.mock.calls.length, chosen.mock.calls.length]).toEqual([1, 1]);
  expect(clicked).not.toHaveBeenCalled();
  // The press of the mouse forgets the touch, so its click gets through at the same spot and
  // within the delay.
  await mouse('mousePressed', { x: 100, y: 100 });
  await mouse('mouseReleased', { x: 100, y: 100 });
  await expect.poll(() => clicked).toHaveBeenCalledOnce();
  window.removeEventListener('click', sent, { capture: true });
});
