/*
 * Runs the calculator's frame in a browser page and checks where fields, bars and scroll positions
 * end up. The markup is built and the three start functions run once, so the tests share one page
 * with its listeners and scrollbars. Before each test, show picks the panel, refills the table and
 * lets go of the focus, which keeps one test's field out of the next. Positions settle over
 * several frames, so most checks wait for them, while the test of the gentle scroll steps through
 * fake frames by hand.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '../../ui/look/tokens.css';
import '../../ui/look/base.css';
import { centreOf, element, mouse, nextFrame, pretendHost, touch } from '../../ui/page-under-test';
import './frame.css';
import { startEntryLayout } from './entry-layout';
import { startRateEntry } from './rate-entry';
import { startTableFrame } from './table-frame';

/**
 * Pixels taken from the height of the viewport to stand for an open keyboard: 800 becomes 500.
 */
const keyboard = 300;
/**
 * Six fields of 200px make a row at least 1200px wide, so in a viewport of 390px the table has to
 * scroll sideways.
 */
const rows = (count: number): string =>
  Array.from({ length: count }, () => `<tr>${'<td><input style="width: 200px"></td>'.repeat(6)}</tr>`).join('');

// The markup comes before the start functions: the table frame and the rate entry look their
// elements up once and give up when they are not there.
beforeAll(async () => {
  await page.viewport(390, 800);
  document.body.innerHTML = `
    <div style="height: 120px"></div>
    <nav id="toolsSubnav" style="height: 44px"></nav>
    <nav id="rateSubnav" class="hidden" style="height: 44px"></nav>
    <section class="tab-panel" id="boxCalculator">
      <div class="box-calculator-mode-grid" style="height: 44px"></div>
      <div class="box-calculator-table-scroll"><table><tbody></tbody></table></div>
    </section>
    <section class="tab-panel" id="dolarHoy"><input id="dolarAmount"></section>`;
  startEntryLayout();
  startTableFrame();
  startRateEntry();
});
beforeEach(async () => {
  pretendHost('VarnoAndroid/1.0');
  // Every media query matches from here on. The test of the gentle scroll restores the real
  // function first.
  vi.spyOn(window, 'matchMedia').mockReturnValue({ matches: true } as MediaQueryList);
  await show('boxCalculator', 1);
});
afterEach(async () => {
  await page.viewport(390, 800);
  pretendHost();
  vi.restoreAllMocks();
});

/**
 * Blurring comes before the rows are replaced, so the focusout listeners still hear of the old
 * field.
 */
async function show(panel: string, count = 0): Promise<void> {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
  element('tbody').innerHTML = rows(count);
  for (const one of document.querySelectorAll('.tab-panel')) one.classList.toggle('active', one.id === panel);
  element('#rateSubnav').classList.toggle('hidden', panel === 'boxCalculator');
  // Work that was put off to a frame, or to the frame after it, has run once both have passed.
  await nextFrame();
  await nextFrame();
}
/**
 * Rows count from 1 and columns from 0, so field(1, 3) is the fourth field of the first row.
 */
const field = (row: number, column = 0): HTMLElement =>
  element(`tr:nth-child(${row}) > td:nth-child(${column + 1}) > input`);
const topOf = (selector: string): number => Math.round(element(selector).getBoundingClientRect().top);
const aboveKeyboard = (input: Element): number => Math.floor(innerHeight - input.getBoundingClientRect().bottom);

test('in the phone app the keys come to the top, and the field in hand stands above the keyboard', async () => {
  field(1).focus();
  await vi.waitFor(() => expect(topOf('.box-calculator-mode-grid')).toBe(0));
  const space = element('#boxCalculator').style.getPropertyValue('--calculator-bottom-space');
  // Only the height changes here, as with a keyboard, and the space below the calculator must stay
  // as it was.
  await page.viewport(390, 800 - keyboard);
  await nextFrame();
  expect(element('#boxCalculator').style.getPropertyValue('--calculator-bottom-space')).toBe(space);

  // With the row that is there already this makes 41, so the field focused next is in the last
  // one.
  element('tbody').insertAdjacentHTML('beforeend', rows(40));
  field(41).focus({ preventScroll: true });
  await vi.waitFor(() => expect(aboveKeyboard(field(41))).toBe(10));
  // Turned, the phone has another height, and needs other room.
  await page.viewport(800, 390);
  await vi.waitFor(() =>
    expect(element('#boxCalculator').style.getPropertyValue('--calculator-bottom-space')).not.toBe(space),
  );
});

test('the page comes up gently, and stops where a finger takes it', async () => {
  vi.restoreAllMocks();
  // On a busy machine it would be there before the finger.
  vi.useFakeTimers({ toFake: ['requestAnimationFrame', 'cancelAnimationFrame', 'performance'] });
  field(1).focus({ preventScroll: true });
  // Stops at the first frame that has moved the page. The limit of 60 makes a page that stays put
  // fail the test instead of hanging it.
  for (let frames = 0; scrollY === 0 && frames < 60; frames += 1) vi.advanceTimersToNextFrame();
  const taken = scrollY;
  document.dispatchEvent(new Event('touchstart'));
  for (let frames = 0; frames < 60; frames += 1) vi.advanceTimersToNextFrame();
  vi.useRealTimers();
  expect(taken).toBeGreaterThan(0);
  // The page is where the finger took it, and the keys are still below the top, so the scroll was
  // broken off on its way.
  expect([scrollY, topOf('.box-calculator-mode-grid') > 0]).toEqual([taken, true]);
});

test('a finger that moves the page opens no keyboard, a tap does', async () => {
  await show('boxCalculator', 30);
  // Taken before the finger moves, because the field goes along with the page.
  const start = centreOf(field(8));
  await touch(start);
  await touch({ x: start.x, y: start.y - 90 });
  await touch();
  expect(document.activeElement).toBe(document.body);
  // What the browser reports of a tap once the finger has lifted
  const wasLeftToBrowser = field(9).dispatchEvent(new MouseEvent('mousedown', { bubbles: true, cancelable: true }));
  // dispatchEvent returns false when a listener has called preventDefault, so the focus on the
  // field came from the page's own code and not from the browser.
  expect([wasLeftToBrowser, document.activeElement === field(9)]).toEqual([false, true]);
});

test('the column in hand comes to the middle, and the scrollbar tells where that is', async () => {
  const scroller = element('.box-calculator-table-scroll');
  const bar = element('.android-calculator-scrollbar');
  expect([bar.hidden, element('.android-calculator-vertical-scrollbar').hidden]).toEqual([false, true]);
  field(1, 3).focus({ preventScroll: true });
  // The fourth column has enough table on both sides to reach the middle; the first would be held
  // back at the left end.
  await vi.waitFor(() => expect(Math.abs(centreOf(field(1, 3)).x - centreOf(scroller).x)).toBeLessThan(2));
  bar.focus();
  await userEvent.keyboard('{End}');
  expect([bar.ariaValueText, bar.ariaValueNow]).toEqual(['已滚动 100%', bar.ariaValueMax]);
  const { right, top, height } = bar.getBoundingClientRect();
  expect(element('div', bar).getBoundingClientRect().right).toBeCloseTo(right, 0);
  // After End the thumb lies at the right end and is at least 24px long, so a press 4px from the
  // edge takes hold of it and doesn't make the table jump.
  await mouse('mousePressed', { x: right - 4, y: top + height / 2 });
  // A pull of 400px is longer than the bar in this viewport, so the position is held at 0.
  await mouse('mouseMoved', { x: right - 400, y: top + height / 2 });
  await mouse('mouseReleased', { x: right - 400, y: top + height / 2 });
  expect(scroller.scrollLeft).toBe(0);
  scroller.scrollLeft = 100;
  // With one narrow cell nothing overflows: the bar has to hide, and the 100px scrolled before
  // have to go back to 0.
  element('tbody').innerHTML = '<tr><td><input></td></tr>';
  await vi.waitFor(() => expect([bar.hidden, scroller.scrollLeft]).toEqual([true, 0]));
});

test('an exchange rate is typed at the top of the screen, and leaves nothing behind', async () => {
  await show('dolarHoy');
  element('#dolarAmount').focus();
  await vi.waitFor(() => expect(topOf('#rateSubnav')).toBe(0));
  // The change of classes on the tabs and the panel is what clears the spacer and the body's
  // class; blurring alone leaves both.
  await show('boxCalculator');
  expect([document.querySelector('.rate-input-bottom-space'), document.body.className]).toEqual([
    null,
    'calculator-entry-active',
  ]);
});
