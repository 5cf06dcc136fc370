import { afterEach, beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { element } from '../page-under-test';
import { startFontSize } from './font-size';
import markup from './font-size.html?raw';
import '../look/components.css';
import './font-size.css';
import '../look/tokens.css';

let appZoom = 0;
const shown = (): (string | boolean)[] => [
  element<HTMLInputElement>('#appFontFollowSystem').checked,
  element<HTMLInputElement>('#appFontSizeRange').value,
  element('#appFontSizeValue').textContent,
];
/**
 * The sample stands at 16px when the chosen size equals the present one, and scales with the ratio
 * between the two otherwise.
 */
const sampleSize = (): string => getComputedStyle(element('#appFontSizePreview')).fontSize;

beforeEach(() => {
  document.body.innerHTML = markup;
});
afterEach(() => {
  delete window.VarnoAndroid;
});

/**
 * Leaving out the system size also leaves out its getter, as with a host that can't tell it.
 */
function start(zoom: number, system?: number): void {
  appZoom = zoom;
  window.VarnoAndroid = {
    getAppTextZoom: () => appZoom,
    setAppTextZoom: (percent) => {
      appZoom = percent;
    },
    ...(system ? { getSystemTextZoom: () => system } : {}),
  };
  startFontSize();
}

test('follows the system until the user wants a size of his own', async () => {
  start(0, 110);
  await userEvent.click(element('#openAppFontSize'));
  // The label gives the exact 110%, while the thumb stands at position 4, the step of 115, because
  // no step is 110.
  expect([shown(), sampleSize()]).toEqual([[true, '4', '110%'], '16px']);
  element('#appFontSizeRange').focus();
  await userEvent.keyboard('{ArrowRight}');
  expect(shown()).toEqual([false, '5', '130%']);
  expect(Number.parseFloat(sampleSize())).toBeCloseTo((16 * 130) / 110);
  await userEvent.click(element('#applyAppFontSize'));
  expect([appZoom, element<HTMLDialogElement>('#appFontSizeDialog').open]).toEqual([130, false]);
  await userEvent.click(element('#openAppFontSize'));
  // After 130 was applied it is the present size, so the sample is back at 16px.
  expect([shown(), sampleSize()]).toEqual([[false, '5', '130%'], '16px']);
  element('#appFontFollowSystem').focus();
  await userEvent.keyboard(' ');
  expect(shown()).toEqual([true, '4', '110%']);
  // Closing by the other button discards the choice: the box is ticked again, yet the app still
  // holds 130.
  await userEvent.click(element('footer [type="submit"]'));
  expect(appZoom).toBe(130);
});

test('a system size that the phone does not tell counts as the usual one', async () => {
  start(0);
  await userEvent.click(element('#openAppFontSize'));
  expect(shown()).toEqual([true, '3', '100%']);
});

test('without the app there is nothing to set', () => {
  startFontSize();
  expect(element('#appDisplaySettings').classList).toContain('hidden');
});
