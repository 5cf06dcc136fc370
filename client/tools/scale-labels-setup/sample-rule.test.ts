/*
 * Checks that 13 digits yield their prefix, while prefix 21, 12 or 14 digits and nothing are
 * refused.
 */
import { expect, test } from 'vitest';
import { ruleFromSample } from './sample-rule';

test('the first label gives its prefix, and other codes give no rule', () => {
  expect(ruleFromSample('2600123008990').prefixes).toEqual(['26']);
  for (const code of ['2100123008990', '260012300899', '26001230089900', '']) {
    expect(() => ruleFromSample(code)).toThrow('13 位数字');
  }
});
