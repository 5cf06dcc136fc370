/*
 * Types and pastes wages into a payroll field and checks that thousands get commas and cents a
 * point.
 */
import { beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { provide } from '../../../core/services';
import { startPayrollTyping } from '../../../payroll/rules/typing';
import { formatDolarAmountInput } from '../../../tools/rates/typing';
import { element } from '../../../ui/page-under-test';

provide({ formatDolarAmountInput });
startPayrollTyping();

const field = (): HTMLInputElement => element('input');

beforeEach(() => {
  document.body.innerHTML = '<input data-payroll-typed="amount">';
  field().focus();
});

// Two digits after a lone comma are cents, three are thousands. In the last row the caret stays
// behind the 8, so Backspace and 9 replace that digit.
test.each([
  ['1234567.891', '1,234,567.89'],
  ['1234.', '1,234.'],
  // A keypad may have a comma alone
  ['12500,50', '12,500.50'],
  ['500,000', '500,000'],
  ['850000{Home}{ArrowRight}{Backspace}9', '950,000'],
])('the keys %s write the wage %s', async (keys, shown) => {
  await userEvent.keyboard(keys);
  expect(field().value).toBe(shown);
});

test('a sum of the slip can be pasted', () => {
  // Inserts the whole text at once, with Argentine separators.
  document.execCommand('insertText', false, '$ 1.250.000,50');
  expect(field().value).toBe('1,250,000.50');
});
