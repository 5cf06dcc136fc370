import { corePaths, type RegisterReply, type RegisterRequest } from '../../../contract/core';
import {
  cuitDigits,
  cuitValidationMessage,
  formatCuit,
  phoneValidationMessage,
  sanitizeWechatId,
} from './contact-rules';
import { showNotice } from './notice';
import { page } from './page';
import { isRegistrationErrorOpen, showRegistrationError } from './registration-error';
import { request } from './requests';
import { rewriteField, setFieldValidation } from './typing';

/** Answers whether nothing is wrong with what stands there; an empty field is the required check's affair. */
export function syncCuitInput(): boolean {
  const digits = cuitDigits(page.cuit.value);
  rewriteField(page.cuit, formatCuit(digits));
  return showProblem(page.cuit, page.cuitNotice, cuitValidationMessage(digits.slice(0, 11), digits.length > 11));
}

export function syncPhoneInput(): boolean {
  const digits = cuitDigits(page.phoneNumber.value).slice(0, 11);
  rewriteField(page.phoneNumber, digits);
  return showProblem(page.phoneNumber, page.phoneNumberNotice, phoneValidationMessage(digits));
}

function showProblem(field: HTMLInputElement, line: HTMLElement, message: string): boolean {
  setFieldValidation(line, message);
  field.setAttribute('aria-invalid', String(message !== ''));
  return message === '';
}

export function validateRegistrationContactFields(): boolean {
  if (page.mode !== 'register') return true;
  const isCuitRight = syncCuitInput();
  const isPhoneRight = syncPhoneInput();
  if (!isCuitRight) showNotice(page.cuitNotice.textContent ?? '');
  else if (!isPhoneRight) showNotice(page.phoneNumberNotice.textContent ?? '');
  return isCuitRight && isPhoneRight;
}

export async function register(username: string, password: string): Promise<Partial<RegisterReply>> {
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
  return request<RegisterReply>(corePaths.register, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
  });
}

export function registrationSuccessMessage(accountNumber: string, username: string): string {
  return `注册成功！您的用户编码：${accountNumber}\n您的用户名：${username}。以后用哪一个都可以登录。`;
}

const fieldNames: Readonly<Record<string, string>> = {
  provincia: '省',
  partido: '县 / 区',
  password: '密码',
  confirm_password: '确认密码',
  cuit: 'CUIT（税号）',
  legal_name: '法定注册名称',
  address_detail: '详细地址',
  username: '用户名',
};

/** The browser's own bubbles are lost on a phone behind the keyboard: a registration has its dialog. */
export function reportInvalidField(event: Event): void {
  if (page.mode !== 'register') return;
  event.preventDefault();
  const field = event.target;
  // Every invalid field of a submission is reported, the first one counts.
  if (isRegistrationErrorOpen() || !(field instanceof HTMLInputElement || field instanceof HTMLSelectElement)) return;
  showRegistrationError(invalidFieldMessage(field), field);
}

function invalidFieldMessage(field: HTMLInputElement | HTMLSelectElement): string {
  const caption = field.closest('label')?.querySelector('span')?.textContent?.trim();
  const name = caption || fieldNames[field.name] || '此项';
  if (field.validity.valueMissing) return `请填写${name}。`;
  if (field.validity.tooShort && /password/.test(field.name)) return '新密码至少需要 8 位。';
  return `请检查${name}：${field.validationMessage}`;
}
