/*
 * Types, pastes and composes text in a real masked input and compares both the shown text and the
 * number read back from it. Points and commas may divide or group, and the cases settle which
 * reading wins.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { provide } from '../../core/services';
import { startNumberSigns } from '../numbers/number-signs';
import { composeText, pasteText } from '../page-under-test';
import { amountIn, maskAmount, showAmount } from './masked-amount';

startNumberSigns();
provide({ notice: vi.fn() });

function maskedField(): HTMLInputElement {
  const field = document.createElement('input');
  document.body.replaceChildren(field);
  maskAmount(field);
  // The keys go to whatever has the focus.
  field.focus();
  return field;
}

// A point's meaning can change while typing: `1.50` still divides, and the next 0 turns it into
// 1.500. A third decimal is dropped, and ten nines end at the maximum.
test.each([
  ['1234567,5', '1.234.567,5', 1234567.5],
  ['1.500', '1.500', 1500],
  ['12.50', '12,50', 12.5],
  ['3000，50', '3.000,50', 3000.5],
  ['12。5', '12,5', 12.5],
  ['1.234.50', '1.234,50', 1234.5],
  ['12,345', '12,34', 12.34],
  ['-3 pesos', '3', 3],
  ['9999999999', '999.999.999', 999_999_999],
])('typed %s reads %s', async (keys, shown, amount) => {
  const field = maskedField();
  await userEvent.keyboard(keys);
  expect([field.value, amountIn(field)]).toEqual([shown, amount]);
});

// NaN means that the field stayed empty; `toBe` treats NaN as equal to itself.
test.each([
  ['1234.50', 1234.5],
  ['3000，50', 3000.5],
  ['3000。50', 3000.5],
  ['1e3', Number.NaN],
  ['1..5', Number.NaN],
  ['12,,50', Number.NaN],
  ['1,234.50', 1234.5],
  ['$ 1.234,50', 1234.5],
])('pasted %s keeps its worth', (pasted, amount) => {
  const field = maskedField();
  pasteText(pasted);
  expect(amountIn(field)).toBe(amount);
});

test('of a composed text that is no number nothing stays, and what stood there does', async () => {
  const field = maskedField();
  await userEvent.keyboard('1460');
  await composeText('1e3');
  expect(field.value).toBe('1.460');
});

test('an amount is shown as it would be typed, and none as nothing', () => {
  const field = maskedField();
  const shown = [1234.5, 10, '', null, undefined].map((amount) => {
    showAmount(field, amount, 2);
    return [field.value, amountIn(field)];
  });
  // Two decimals are asked for, so 10 gains its zeros; the three empty values clear the field.
  expect(shown).toEqual([['1.234,50', 1234.5], ['10,00', 10], ...Array(3).fill(['', Number.NaN])]);
});
