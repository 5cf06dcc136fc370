/*
 * Runs `salesCount` with and without the app's globals and expects the same texts from both
 * formatters, including "0" for null.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { formatNumber } from '../../ui/numbers/argentine-numbers';
import { salesCount } from './amounts';

// Stubbed globals would otherwise carry over into the next case.
afterEach(() => vi.unstubAllGlobals());

test.each([
  ['a browser', undefined],
  ['the phone app', {}],
])('no total of pieces and kilos in %s has three digits behind its comma', (_, app) => {
  vi.stubGlobal('VarnoAndroid', app);
  vi.stubGlobal('VarnoArgentinaNumbers', { format: formatNumber });
  expect([3246.341, 460, null].map(salesCount)).toEqual(['3.246,34', '460', '0']);
});
