/*
 * Types, pastes and composes amounts in a real browser field and checks the text that
 * `formatDolarAmountInput` leaves there. One field serves all cases, so each empties and focuses
 * it first.
 */
import { beforeAll, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { startNumberSigns } from '../../ui/numbers/number-signs';
import { composeText, element, pasteText } from '../../ui/page-under-test';
import { formatDolarAmountInput, onTyped } from './typing';

const field = (): HTMLInputElement => element<HTMLInputElement>('#amount');

beforeAll(() => {
  startNumberSigns();
  document.body.innerHTML = '<input id="amount" inputmode="decimal">';
  onTyped(field(), formatDolarAmountInput);
});

// For "500,000" the comma is first written as a point, "500.", and the field grows to "500.00".
// The third zero makes "500.000", which loses its point and is grouped again. "0,125" keeps its
// point because no group of thousands starts with 0, and "12.500" because its point was typed as
// one.
test.each([
  ['12,5', '12.5'],
  ['1234,50', '1,234.50'],
  [',5', '0.5'],
  ['0,125', '0.125'],
  ['12,5,0', '12.50'],
  ['12，5', '12.5'],
  // The third digit shows that the comma stands between thousands.
  ['500,000', '500,000'],
  ['1,250,000,5', '1,250,000.5'],
  ['1.234,5', '1,234.5'],
  ['12.500', '12.500'],
  ['12,50{Backspace}{Backspace}{Backspace}500', '12,500'],
])('the keys %s write %s', async (keys, shown) => {
  field().value = '';
  field().focus();
  await userEvent.keyboard(keys);
  expect(field().value).toBe(shown);
});

test.each([
  ['12,500', '12,500'],
  ['1,250,000', '1,250,000'],
  // No thousands are that few.
  ['1460,50', '1,460.50'],
  ['$ 12,5', '12.5'],
])('pasted, %s is %s', (pasted, shown) => {
  field().value = '';
  field().focus();
  pasteText(pasted);
  expect(field().value).toBe(shown);
});

test.each([
  ['5', '12.5'],
  ['500', '12,500'],
])('a comma that an input method brings is one too, with %s behind it', async (keys, shown) => {
  field().value = '';
  field().focus();
  await userEvent.keyboard('12');
  await composeText('，');
  await userEvent.keyboard(keys);
  expect(field().value).toBe(shown);
});
