/*
 * Pins the rules for field values and for the digits of an identity document as plain functions,
 * with no page needed. The problem tables compare the exact wording, so a changed message or limit
 * shows up here.
 */
import { expect, test } from 'vitest';
import { fieldProblem, keepDigits, pasteDigits } from './field-rules';

/**
 * Passed in as an argument, so the limit between 2026-03-09 and 2026-03-10 holds on whatever day
 * the tests run.
 */
const today = '2026-03-09';

test.each([
  ['device_name', '  ', '请填写设备名称'],
  ['display_name', '', '请填写持有人姓名'],
  ['identity_document', '', ''],
  ['identity_document', '1234567', '身份证号必须是8位数字'],
  ['identity_document', '12345678', ''],
  ['start_date', '2026-03-09', ''],
  ['start_date', '2026-03-10', '日期不能晚于今天'],
  ['birth_date', '9-3-1990', '请选择有效日期'],
  ['contact', 'a\tb', '请删除换行或特殊控制字符'],
  ['contact', 'x'.repeat(160), ''],
  ['contact', 'x'.repeat(161), '最多填写160个字符，请缩短。'],
  ['device_name', 'x'.repeat(65), '最多填写64个字符，请缩短。'],
  ['gender', '', ''],
])('%s "%s" is told: "%s"', (name, value, problem) => {
  expect(fieldProblem(name, value, today)).toBe(problem);
});

test('a date that the browser could not read is not taken for an empty one', () => {
  expect(fieldProblem('birth_date', '', today, true)).toBe('请选择有效日期');
});

// In the third case three digits stand on each side of the caret, which leaves room for 8 - 6 = 2:
// only 78 of 7890 goes in, and the caret lands at 3 + 2 = 5.
test.each([
  { value: '', selection: [0, 0], pasted: '12.345.678-9', result: '12345678', caret: 8 },
  { value: '12345678', selection: [2, 4], pasted: 'a9b9c9', result: '12995678', caret: 4 },
  { value: '123456', selection: [3, 3], pasted: '7890', result: '12378456', caret: 5 },
  { value: '12', selection: [2, 2], pasted: 'DNI', result: '12', caret: 2 },
] as const)('"$pasted" pasted into "$value" gives "$result"', ({ value, selection, pasted, result, caret }) => {
  expect(pasteDigits(value, selection[0], selection[1], pasted)).toEqual({ value: result, caret });
});

// Of the three characters 1x2 before the caret two are digits, so it moves from 3 to 2.
test('the caret stays behind the digits that stood before it', () => {
  expect(keepDigits('1x2.345', 3)).toEqual({ value: '12345', caret: 2 });
});
