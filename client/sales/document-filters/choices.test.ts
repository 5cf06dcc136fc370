/*
 * Checks how chosen codes are written into a query and how the filters that the server reports
 * back are compared with them.
 */
import { expect, test } from 'vitest';
import { assertApplied, noChoices, writeChoices } from './choices';

const choices = { ...noChoices, register: ['3', '12', '1'], operator: ['7'] };

test('one is sent as it is, several as a sorted list, and none takes the place of what stood there', () => {
  const query = writeChoices(new URLSearchParams({ register: '3', payment_method: 'qr' }), choices, true);
  expect(Object.fromEntries(query)).toEqual({ register: '["1","12","3"]', operator: '7' });
});

test('what the server could not read is not sent', () => {
  const query = new URLSearchParams();
  expect(() => writeChoices(query, choices, false)).toThrow('每类选一项');
  // Fifty codes are within the count limit, but at 90 characters each they come to 4500 before
  // quotes and commas, over the 4000 allowed.
  const long = Array.from({ length: 50 }, (_, index) => `${index}`.padStart(90, '0'));
  expect(() => writeChoices(query, { ...noChoices, operator: long }, true)).toThrow(
    '选择的内容太多，请减少几项后重试。',
  );
  // Both refusals come before the first parameter is set, so the query is still untouched.
  expect(String(query)).toBe('');
});

test('an answer to other lists is refused', () => {
  const applied = { register: '["1","12","3"]', operator: '7', payment_method: '' };
  expect(() => assertApplied(choices, applied)).not.toThrow();
  for (const other of [{ ...applied, register: '3' }, { ...applied, payment_method: 'qr' }, undefined]) {
    expect(() => assertApplied(choices, other)).toThrow('重新查询');
  }
});
