import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { element, pretendHost } from '../page-under-test';
import { startDecimalFields } from './decimal-handlers';

test.each([
  ['10,5', '10.5'],
  ['10.5', '10.5'],
  ['-10,25', '-10.25'],
])('%s typed into a number field of a browser is %s', async (keys, value) => {
  pretendHost();
  startDecimalFields();
  document.body.innerHTML = '<input type="number" step="0.01">';
  const field = element<HTMLInputElement>('input');
  field.focus();
  await userEvent.keyboard(keys);
  expect(field.value).toBe(value);
});
