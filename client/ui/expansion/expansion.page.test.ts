/*
 * Tests the height movements with real clicks, keys and animations in a pretended phone app. Each
 * test starts from the same small page and reads the running animation's keyframes to see where a
 * movement begins and ends. Comparing the page's HTML with its first state shows whether a
 * finished movement left anything behind.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { startMotionMode } from '../motion/mode';
import { element, nextFrame, pretendHidden, pretendHost, slowDownAnimations } from '../page-under-test';
import { startContentExpansion } from './expansion';
import './expansion.css';

/**
 * Gives -1 when the service isn't there, so a failed start can't be taken for "nothing is moving".
 */
const active = (): number => window.VarnoContentExpansion?.activeCount() ?? -1;
/**
 * An element can have other animations too; the one wanted has a height in its first keyframe.
 */
const heightMotion = (selector: string): Animation | undefined =>
  element(selector)
    .getAnimations()
    .find(({ effect }) => effect instanceof KeyframeEffect && 'height' in (effect.getKeyframes()[0] ?? {}));
const heights = (selector: string): number[] => {
  const effect = heightMotion(selector)?.effect;
  return effect instanceof KeyframeEffect
    ? effect.getKeyframes().map(({ height }) => Number.parseFloat(`${height}`))
    : [];
};
const click = async (selector: string): Promise<void> => {
  await userEvent.click(element(selector));
  await nextFrame();
};

let before = '';
// The order counts: the host and its motion profile must be there before the motion mode reads
// them, and the expansion picks its duration by whether the motion mode has started.
beforeAll(() => {
  pretendHost('VarnoAndroid/1.0');
  window.VarnoAndroid = { getMotionProfile: () => '{"tier":"standard"}' };
  startMotionMode();
  startContentExpansion();
  slowDownAnimations();
  // Only timeouts are faked. Animation frames stay real, because nextFrame and the expansion
  // depend on them.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
beforeEach(() => {
  // Ends what the last test left running before its elements are replaced.
  window.VarnoContentExpansion?.finishAll();
  window.VarnoMotion?.setPreference('standard');
  document.body.innerHTML = `<details id="first" name="group" open><summary>一</summary><p style="height: 60px; margin: 0">1</p></details>
    <details id="second" name="group"><summary>二</summary><p style="height: 90px; margin: 0">2</p></details>
    <button id="more" aria-expanded="false" aria-controls="part">更多</button>
    <section id="part" style="overflow: auto;" hidden><p style="height: 50px; margin: 0">3</p></section>`;
  // Stands for the page's own code, which hides or shows the part at once and knows nothing of the
  // movement.
  element('#more').addEventListener('click', () => {
    element('#part').hidden = !element('#part').hidden;
  });
  before = document.body.innerHTML;
});

test('one section opens while the other one of its group closes', async () => {
  await click('#second summary');
  // The start is the height of the bare summary, so the difference is just the 90 px paragraph.
  // The other section goes the opposite way, from its summary plus 60 px down to the summary.
  const [from = 0, to = 0] = heights('#second');
  expect(to - from).toBe(90);
  expect(heights('#first')).toEqual([from + 60, from]);
  expect(element('#first').dataset.varnoContentMotion).toBe('closing');
  expect(element('#first').inert).toBe(true);
  expect(element('#second').dataset.varnoContentMotion).toBe('opening');
});

test('a part that is hidden stays seen and untouchable until it has closed, and is then as its own code left it', async () => {
  await click('#more');
  expect(heights('#part')).toEqual([0, 50]);
  heightMotion('#part')?.finish();
  await nextFrame();
  expect(active()).toBe(0);
  await click('#more');
  const part = element('#part');
  // The click has already set hidden, yet the part still has most of its 50 px, since the movement
  // has only begun.
  expect(part.getBoundingClientRect().height).toBeGreaterThan(40);
  expect(part.inert).toBe(true);
  // A style written by other code during the movement. Clearing up must not put back an older
  // value over it.
  part.style.setProperty('min-height', '5px');
  heightMotion('#part')?.finish();
  await nextFrame();
  expect(active()).toBe(0);
  expect(part.style.minHeight).toBe('5px');
  part.style.removeProperty('min-height');
  // Opened and closed once, the part is as at the start, including the exact text of its style
  // attribute.
  expect(document.body.innerHTML).toBe(before);
});

test.each([
  ['the user chooses less motion', () => window.VarnoMotion?.setPreference('lite')],
  ['the page is hidden', () => [pretendHidden(true), pretendHidden(false)]],
  ['the browser never says that it is over', () => vi.advanceTimersByTime(360)],
  ['it is told to', () => window.VarnoContentExpansion?.finishAll()],
])('a movement ends at once and without a trace when %s', async (_, end) => {
  await click('#more');
  expect(active()).toBe(1);
  end();
  expect(active()).toBe(0);
  // Undoes the click itself, so that any difference left in the HTML would come from the movement.
  element('#part').hidden = true;
  expect(document.body.innerHTML).toBe(before);
  // The fallback timeout has to be cleared by every way of ending, not just by its own firing.
  expect(vi.getTimerCount()).toBe(0);
});

test('rows that load while a part opens are followed twice', async () => {
  await click('#more');
  const row = (height: number): void =>
    element('#part').insertAdjacentHTML('beforeend', `<p style="height: ${height}px; margin: 0"></p>`);
  const goals: number[] = [];
  for (const height of [3, 20, 20, 20]) {
    row(height);
    await nextFrame();
    goals.push(heights('#part')[1] ?? 0);
  }
  // The first 3 px are too little to change the goal of 50. With the next 20 it becomes 50 + 3 +
  // 20 = 73, then 93, and the last row is no longer followed.
  expect(goals).toEqual([50, 73, 93, 93]);
});

test('a part that fills a row keeps its width, so that nothing in it moves under the finger', async () => {
  const [part, row] = [element('#part'), document.createElement('div')];
  part.style.flex = '1 0 100%';
  row.style.cssText = 'display: flex; flex-wrap: wrap';
  part.replaceWith(row);
  row.append(part);
  await click('#more');
  expect(active()).toBe(1);
  expect(part.offsetWidth).toBe(row.offsetWidth);
});

test('turned round half way, a part goes on from where it is', async () => {
  await click('#more');
  const motion = heightMotion('#part');
  // Puts the movement part of the way through, so that the second click meets a height between 0
  // and 50.
  if (motion) motion.currentTime = 60;
  const height = element('#part').getBoundingClientRect().height;
  await click('#more');
  expect(element('#part').dataset.varnoContentMotion).toBe('closing');
  // The precision of -1 allows a difference of less than 5 px, for the time that passes between
  // measuring and clicking.
  expect(heights('#part')[0]).toBeCloseTo(height, -1);
  expect(heights('#part')[1]).toBe(0);
});

test('only a tap, Enter and the space bar move something', async () => {
  // A click made by script isn't trusted, so the part opens without a movement.
  element('#more').click();
  expect(active()).toBe(0);
  element('#second summary').focus();
  await userEvent.keyboard('a');
  expect(active()).toBe(0);
  await userEvent.keyboard('{Enter}');
  await nextFrame();
  expect(element('#second').dataset.varnoContentMotion).toBe('opening');
});
