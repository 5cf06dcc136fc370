/*
 * Checks amounts under three host names, and times given as text, as seconds or not at all.
 * `pretendHost` sets the name for a case and is called bare after each test.
 */
import { afterEach, expect, test } from 'vitest';
import { pretendHost } from '../../ui/page-under-test';
import { formatMinor, formatScaleTime } from './formats';

afterEach(() => pretendHost());

test.each([
  ['', '$ 1.234,5', '$ 1.000'],
  ['VarnoAndroid/3.0', '$ 1.234,50', '$ 1.000'],
  ['VarnoWindows/2.0', '$ 1.234,50', '$ 1.000'],
])('amounts in "%s"', (host, withCents, whole) => {
  pretendHost(host);
  // 123,450 is 1,234.50 pesos and gets its second digit only under the two named hosts; 100,000
  // has no cents to write.
  expect([123_450, 100_000].map((minor) => formatMinor(minor).replaceAll('\u00a0', ' '))).toEqual([withCents, whole]);
});

test("times stand on the shop's clock, whether they come as text or as seconds", () => {
  // 01:30 UTC is 22:30 of the day before, three hours behind.
  expect(formatScaleTime('2026-03-09T01:30:00Z')).toBe('2026-03-08\u00a0\u00a022:30');
  expect(formatScaleTime(Date.parse('2026-03-09T01:30:00Z') / 1000)).toBe('2026-03-08\u00a0\u00a022:30');
  expect([null, '', 'soon'].map(formatScaleTime)).toEqual(['—', '—', '—']);
});
