/*
 * Checks in a browser that font sizes follow the room an element has, by reading computed sizes
 * once the frames for fitting have passed. The fitter is started once, and each test gets a new
 * body that it has to discover by itself.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { element, nextFrame, pretendHidden } from '../page-under-test';
import { startNumberFit } from './fit';

const figure = (): HTMLElement => element('#figure');
const size = (target = figure()): number => Number.parseFloat(getComputedStyle(target).fontSize);
const fits = (target = figure()): boolean => target.scrollWidth <= target.clientWidth;

beforeAll(() => startNumberFit());
beforeEach(async () => {
  document.body.innerHTML = `
    <style>div > * { display: block; width: 100px; height: 30px; font: 20px/1.2 monospace; white-space: nowrap; overflow: hidden }</style>
    <div><b id="figure" data-auto-fit-number>12.345</b>
    <button id="label" data-auto-fit-text data-auto-fit-base-size="11" data-auto-fit-minimum-size="9">很长很长很长很长很长很长的按钮</button>
    <b id="total" data-auto-fit-number data-auto-fit-wrap data-auto-fit-minimum-size="12">${'1234 '.repeat(12)}</b>
    <output id="rate" data-rate-amount data-auto-fit-skip>1,5</output></div>`;
  await nextFrame();
});

test('a figure shrinks until it fits and grows back, never beyond its first size', async () => {
  expect([size(), figure().dataset.autoFitBaseSize]).toEqual([20, '20']);
  figure().textContent = '12.345.678,90';
  await nextFrame();
  expect([size() < 20, fits()]).toEqual([true, true]);
  const small = size();
  figure().style.width = '300px';
  await nextFrame();
  // A size change is reported only late in a frame and fitted in the next one, so one frame is not
  // enough.
  await nextFrame();
  expect([size() > small, size()]).toEqual([true, 20]);
});

test('a label keeps to its limits even where it overflows', () => {
  // Fifteen full-width characters at 9 pixels need about 135 of the 100 available, yet the size
  // stops at the minimum.
  expect(size(element('#label'))).toBe(9);
});

test('the one total that may wrap does so at its smallest size', () => {
  expect([size(element('#total')), element('#total').style.whiteSpace]).toEqual([12, 'normal']);
});

test('an exchange rate stays between 12 and 28 pixels', async () => {
  const rate = element('#rate');
  // A rate ignores the 20 pixels of the style sheet and starts from its own largest size.
  expect(size(rate)).toBe(28);
  rate.textContent = '1.234.567.890.123,45';
  await nextFrame();
  expect(size(rate)).toBe(12);
});

test('an element that was hidden is fitted once it shows', async () => {
  figure().hidden = true;
  // The hidden attribute alone would lose to the display rule in the test's style sheet, so the
  // inline style does the hiding.
  figure().style.display = 'none';
  figure().textContent = '12.345.678,90';
  await nextFrame();
  figure().style.display = '';
  await nextFrame();
  await nextFrame();
  expect(fits()).toBe(true);
});

test('rests while the page is hidden and catches up afterwards', async () => {
  pretendHidden(true);
  figure().textContent = '12.345.678,90';
  await nextFrame();
  expect(size()).toBe(20);
  pretendHidden(false);
  // No frame is awaited: becoming visible again fits the whole page at once.
  expect(fits()).toBe(true);
});
