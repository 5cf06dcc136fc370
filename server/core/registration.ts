/*
 * Turns the untrusted body of a registration into checked values, or throws at the first bad field
 * with a message and the field's name. The username is normalized before the password is read,
 * because the password is compared with it. The password rules stand apart so that recovery and
 * first setup apply them too.
 */
import { normalizeMemberUsername, usernameProblem } from '../../client/core/sign-in/username-rules';
import { validCuit } from '../../client/pages/login/contact-rules';
import type { RegisterRequest } from '../../contract/core';
import { invalidInput } from '../requests/errors';
import { type Fields, fieldsOf } from '../requests/input';
import { provinces } from './provinces';

/**
 * Entries must be in small letters, since the password is lowered before the lookup: 'Password1'
 * is refused as 'password1'.
 */
const commonPasswords = new Set([
  '12345678',
  '123456789',
  '1234567890',
  '11111111',
  '88888888',
  '00000000',
  'password',
  'password1',
  'qwertyui',
  'qwerty123',
  'abc12345',
  'abcd1234',
  'argentina',
]);

export function readNewPassword(fields: Fields, name: string, username: string): string {
  const password = fields.secret(name);
  if (password.length < 8 || password.length > 64) throw invalidInput('新密码须为 8–64 个字符。', name);
  // Case does not matter: 'otro88-2026' is refused for OTRO88. An empty username would refuse
  // every password, as every text includes the empty one.
  if (password.toLowerCase().includes(username.toLowerCase())) throw invalidInput('密码不能包含用户名。', name);
  if (commonPasswords.has(password.toLowerCase())) throw invalidInput('此密码过于常见，请换一个密码。', name);
  return password;
}

/** The texts name the field in the words that lead the registration page back to it. */
export function readRegistration(body: unknown): Omit<RegisterRequest, 'turnstile_token'> {
  const fields = fieldsOf(body);
  const username = normalizeMemberUsername(fields.text('username', { max: 64, message: '请填写用户名。' }));
  const problem = usernameProblem(username);
  if (problem) throw invalidInput(problem, 'username');
  const cuit = fields.text('cuit', { pattern: /^\d{11}$/, message: 'CUIT（税号）必须为 11 位数字。' });
  // Eleven digits are not enough: 20123456786 passes, while 20123456785 is refused.
  if (!validCuit(cuit)) throw invalidInput('CUIT（税号）无效，请核对。', 'cuit');
  const provincia = fields.oneOf('provincia', provinces, '请选择省。');
  return {
    username,
    password: readNewPassword(fields, 'password', username),
    cuit,
    legal_name: fields.text('legal_name', { max: 160, message: '请填写法定注册名称。' }),
    provincia,
    partido: fields.optionalText('partido', { max: 120 }) ?? '',
    address_detail: fields.text('address_detail', { max: 240, message: '请填写详细地址。' }),
    wechat_id: fields.optionalText('wechat_id', { max: 80, message: '微信号过长。' }) ?? '',
    phone_number:
      fields.optionalText('phone_number', { pattern: /^\d{10,11}$/, message: '电话号必须为 10 或 11 位数字。' }) ?? '',
  };
}
