import { normalizeMemberUsername, usernameProblem } from '../../core/sign-in/username-rules';
import { type FormField, isFormField, showFieldProblem, usernameCaption } from './field-problems';
import { goToField } from './focus';
import { page } from './page';
import { showRegistrationError } from './registration-error';
import { isNewPassword, passwordMismatch, passwordsDiffer } from './secret-fields';

const fieldNames: Readonly<Record<string, string>> = {
  provincia: '省',
  partido: '县 / 区',
  password: '密码',
  confirm_password: '确认密码',
  recovery_code: '恢复码',
  cuit: 'CUIT（税号）',
  legal_name: '法定注册名称',
  address_detail: '详细地址',
};

/** In place of the browser's bubbles, which go away and speak the language of the computer. */
export function reportInvalidField(event: Event): void {
  event.preventDefault();
  const field = event.target;
  if (!isFormField(field)) return;
  const message = invalidFieldMessage(field);
  showFieldProblem(field, message);
  // Every invalid field of a submission is marked; the user is led to the first one.
  if (field !== page.authForm.querySelector('input:invalid, select:invalid')) return;
  if (page.mode === 'register') showRegistrationError(message, field);
  else goToField(field);
}

function invalidFieldMessage(field: FormField): string {
  const name = field === page.username ? usernameCaption() : (fieldNames[field.name] ?? '此项');
  if (field.validity.valueMissing) return `请填写${name}。`;
  if (field === page.username && page.mode === 'register') return usernameProblem(normalizeMemberUsername(field.value));
  if (field === page.confirmPassword && passwordsDiffer()) return passwordMismatch;
  if (field.name.includes('password') && isNewPassword()) return '新密码至少需要 8 位。';
  return `${name}不完整，请核对。`;
}
