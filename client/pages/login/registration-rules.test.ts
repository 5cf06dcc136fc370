/*
 * Pins the checks on registration input and the wording of refusals as plain calls, without
 * opening a page.
 */
import { expect, test } from 'vitest';
import { cuitValidationMessage, phoneValidationMessage, sanitizeWechatId, validCuit } from './contact-rules';
import { authFailureMessage } from './failure-text';

// For 20123456786 the usual weights 5,4,3,2,7,6,5,4,3,2 give 148; 148 mod 11 is 5, and 11 − 5 is
// the last digit 6. The rows ending in 19 and 60 cover the results 10, written as 9, and 11,
// written as 0.
test.each([
  ['20123456786', true],
  ['20123456785', false],
  ['21123456786', false],
  ['20000000019', true],
  ['20000000060', true],
  ['2012345678', false],
])('the tax number %s is right: %s', (digits, expected) => {
  expect(validCuit(digits)).toBe(expected);
});

test('incomplete numbers say what is missing', () => {
  expect(cuitValidationMessage('20123456')).toBe('CUIT（税号）还差3位');
  expect(phoneValidationMessage('114444555')).not.toBe('');
  expect(['', '1144445555', '11444455556'].map(phoneValidationMessage)).toEqual(['', '', '']);
});

test('a WeChat id keeps its letters, digits and signs', () => {
  expect(sanitizeWechatId('微信wx_张1-👨‍👩‍👧❤️a')).toBe('wx_1-a');
});

// In the long list the repeated "a" and the empty record drop out, and the text ends after three
// messages.
test.each([
  [' 用户名已被占用 ', '用户名已被占用'],
  [{ message: '', msg: '已停用' }, '已停用'],
  [[{ msg: 'a' }, { msg: 'b' }, { msg: 'a' }, {}, { message: 'c' }, { msg: 'd' }, { msg: 'e' }], 'a；b；c'],
  [undefined, '请求失败 (502)，请稍后重试'],
  [[], '请求失败 (502)，请稍后重试'],
])('a refusal with the detail %j says %s', (detail, expected) => {
  expect(authFailureMessage(detail, 502)).toBe(expected);
});
