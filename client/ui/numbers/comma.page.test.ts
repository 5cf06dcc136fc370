/*
 * Types through the browser's keyboard into a number field without name or id, which therefore
 * stays a native one under either host and has to give its value with a point, whichever mark was
 * typed.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { element, pretendHost } from '../page-under-test';
import { startDecimalFields } from './decimal-handlers';

test.each([
  ['10,5', '10.5', ''],
  ['10.5', '10.5', ''],
  ['-10,25', '-10.25', ''],
  ['7,5', '7.5', 'VarnoWindows/1'],
])('%s typed into a number field is %s, with "%s" in the name of the browser', async (keys, value, token) => {
  pretendHost(token);
  startDecimalFields();
  document.body.innerHTML = '<input type="number" step="0.01">';
  const field = element<HTMLInputElement>('input');
  field.focus();
  await userEvent.keyboard(keys);
  expect(field.value).toBe(value);
});
