/*
 * Checks how hostMarks turns user agent, address, bridge and screen size into two marks. Each row
 * changes only what it needs on top of a plain desktop browser, and both marks are compared, so a
 * change that leaks into the other one fails.
 */
import { expect, test } from 'vitest';
import { hostMarks, type PageSurroundings } from './marks';

const around = (change: Partial<PageSurroundings>): PageSurroundings => ({
  userAgent: 'Mozilla/5.0 Chrome/136.0',
  search: '',
  hasAndroidBridge: false,
  compactScreen: false,
  ...change,
});

// Both marks can hold together: a compact screen is overruled by the desktop token in the user
// agent, not by the launch address.
test.each<[string, Partial<PageSurroundings>, windowsShell: boolean, phoneShell: boolean]>([
  ['a desktop browser', {}, false, false],
  ['a browser on a phone', { compactScreen: true }, false, true],
  ['the phone app on a large screen', { hasAndroidBridge: true }, false, true],
  ['the desktop shell in a small window', { userAgent: 'Chrome/136 VarnoWindows/2', compactScreen: true }, true, false],
  ['a launch by the address', { search: '?x=1&CLIENT=Windows' }, true, false],
  ['that on a phone', { search: '?client=windows', compactScreen: true }, true, true],
  ['another value', { search: '?client=windowsx' }, false, false],
  ['another parameter', { search: '?x_client=windows' }, false, false],
])('%s has its marks', (_, change, windowsShell, phoneShell) => {
  expect(hostMarks(around(change))).toEqual({ windowsShell, phoneShell });
});
