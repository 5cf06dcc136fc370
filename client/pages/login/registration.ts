/*
 * Tidies and checks the tax and phone numbers, and builds and sends the registration. The two sync
 * functions rewrite their field and set or clear the problem shown at it, so they serve while
 * typing as well as before submission. validateRegistrationContactFields runs both and turns the
 * first problem into the page's notice.
 */
import { corePaths, type RegisterReply, type RegisterRequest } from '../../../contract/core';
import {
  cuitDigits,
  cuitValidationMessage,
  formatCuit,
  phoneValidationMessage,
  sanitizeWechatId,
} from './contact-rules';
import { showFieldProblem } from './field-problems';
import { showNotice } from './notice';
import { page } from './page';
import { request } from './requests';
import { rewriteField } from './typing';

/** Answers whether nothing is wrong with what stands there; an empty field is the required check's affair. */
export function syncCuitInput(): boolean {
  // Not cut to eleven yet: a twelfth digit must still be counted to be reported below.
  const digits = cuitDigits(page.cuit.value);
  rewriteField(page.cuit, formatCuit(digits));
  const problem = cuitValidationMessage(digits.slice(0, 11), digits.length > 11);
  showFieldProblem(page.cuit, problem);
  return problem === '';
}

export function syncPhoneInput(): boolean {
  // Unlike the tax number, surplus digits are dropped without a message.
  const digits = cuitDigits(page.phoneNumber.value).slice(0, 11);
  rewriteField(page.phoneNumber, digits);
  const problem = phoneValidationMessage(digits);
  showFieldProblem(page.phoneNumber, problem);
  return problem === '';
}

/**
 * Both checks run before either result is used, so both fields get marked; the notice names the
 * tax number first. Other modes pass unchecked.
 */
export function validateRegistrationContactFields(): boolean {
  if (page.mode !== 'register') return true;
  const isCuitRight = syncCuitInput();
  const isPhoneRight = syncPhoneInput();
  if (!isCuitRight) showNotice(page.cuitNotice.textContent ?? '');
  else if (!isPhoneRight) showNotice(page.phoneNumberNotice.textContent ?? '');
  return isCuitRight && isPhoneRight;
}

export async function register(username: string, password: string): Promise<Partial<RegisterReply>> {
  // Values are tidied again here because the fields hold display forms: "20-12345678-6" goes out
  // as "20123456786".
  const body: RegisterRequest = {
    username,
    password,
    cuit: cuitDigits(page.cuit.value),
    legal_name: page.legalName.value.trim(),
    provincia: page.provincia.value.trim(),
    partido: page.partido.disabled ? '' : page.partido.value.trim(),
    address_detail: page.addressDetail.value.trim(),
    wechat_id: sanitizeWechatId(page.wechatId.value).trim(),
    phone_number: cuitDigits(page.phoneNumber.value),
  };
  return request<RegisterReply>(corePaths.register, { method: 'POST', json: body });
}

export function registrationSuccessMessage(accountNumber: string, username: string): string {
  return `注册成功！您的用户编码：${accountNumber}\n您的用户名：${username}。以后用哪一个都可以登录。`;
}
