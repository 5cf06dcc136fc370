/*
 * Checks which codes are read as scale labels, and what product and price come out of them.
 */
import { expect, test } from 'vitest';
import { hasValidEan13CheckDigit, parse255NoDecimal } from './scale-label';

test.each([
  ['2001234012508', '2001234', 125_000],
  [' 2001234012508 ', '2001234', 125_000],
  ['2012345999992', '2012345', 9_999_900],
])('the label "%s" names the product %s at %d cents', (code, product_barcode, amount_cents) => {
  // In 2001234012508 the digits 01250 after the product are 1250 pesos, hence 125000 cents; spaces
  // around the code are dropped.
  expect(parse255NoDecimal(code)).toMatchObject({ scanned_barcode: code.trim(), product_barcode, amount_cents });
});

test.each([
  ['a label without an amount', '2001234000000'],
  ['a wrong check digit', '2001234012509'],
  ['an ordinary product', '7790000000019'],
  ['a space within', '2001234 012508'],
  ['nothing', undefined],
])('%s is no label', (_, code) => {
  expect(parse255NoDecimal(code)).toBeNull();
});

test('the thirteenth digit must follow from the others', () => {
  // The last code has only twelve digits.
  expect(['4006381333931', '4006381333932', '400638133393'].map(hasValidEan13CheckDigit)).toEqual([true, false, false]);
});
