/*
 * Checks which codes pass as the shop's labels: each refused case breaks one condition of the
 * usual rule, or meets a rule that is missing or unusable.
 */
import { expect, test } from 'vitest';
import { usualScaleRule as rule } from '../../../contract/scale-labels';
import { validBarcode } from './label-code';

/**
 * With the check set to none, a code of 18 digits can pass, which EAN-13 would refuse.
 */
const plain = { ...rule, length: 18, prefixes: ['29'], check: 'none' as const };

test.each([
  ['a label', '2001234012508', rule, true],
  ['one of another scale', '2601234012506', rule, false],
  ['one without an amount', '2001234000000', rule, false],
  ['one that was misread', '2001234012509', rule, false],
  ['a label, while no rule is known', '2001234012508', null, false],
  ['a long label without a check digit', '290000010000000000', plain, true],
  ['a rule that contradicts itself', '200123401250', { ...rule, length: 12 }, false],
  ['a rule without prefixes', '2001234012508', { ...rule, prefixes: [] }, false],
])('%s: %s', (_, code, known, isLabel) => {
  expect(validBarcode(code, known)).toBe(isLabel);
});
