/*
 * Pins the Spanish wording of whole numbers and of amounts in cents with two tables, each row an
 * input and the exact words expected for it. Both functions depend on their argument alone, so
 * there is nothing to set up or reset.
 */
import { expect, test } from 'vitest';
import { spanishAmountSpeech, spanishInteger } from './spanish-amounts';

// The last rows hold the rule for odd input: fractions are cut off, and a negative number or a
// text that is no number counts as zero.
test.each([
  [0, 'cero'],
  [16, 'dieciséis'],
  [48, 'cuarenta y ocho'],
  [80, 'ochenta'],
  [100, 'cien'],
  [101, 'ciento uno'],
  [555, 'quinientos cincuenta y cinco'],
  [902, 'novecientos dos'],
  [1000, 'mil'],
  [1999, 'mil novecientos noventa y nueve'],
  [21_000, 'veintiuno mil'],
  [100_000, 'cien mil'],
  [1_000_001, 'un millón uno'],
  [2_300_000, 'dos millones trescientos mil'],
  [1_000_000_000, 'mil millones'],
  [3_000_000_007, 'tres mil millones siete'],
  [7.9, 'siete'],
  [-5, 'cero'],
  ['much', 'cero'],
])('%s: %s', (number, words) => {
  expect(spanishInteger(number)).toBe(words);
});

test.each([
  [0, 'cero pesos.'],
  [1, 'cero pesos con un centavo.'],
  [100, 'un peso.'],
  [2100, 'veintiún pesos.'],
  [3121, 'treinta y un pesos con veintiún centavos.'],
  [10_150, 'ciento un pesos con cincuenta centavos.'],
  [1_845_000, 'dieciocho mil cuatrocientos cincuenta pesos.'],
])('%s cents: %s', (cents, speech) => {
  expect(spanishAmountSpeech(cents)).toBe(speech);
});
