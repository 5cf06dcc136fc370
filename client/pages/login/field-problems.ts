import { page } from './page';
import { setFieldValidation } from './typing';

export type FormField = HTMLInputElement | HTMLSelectElement;

export function isFormField(target: unknown): target is FormField {
  return target instanceof HTMLInputElement || target instanceof HTMLSelectElement;
}

/** The last line of a field says what is wrong with it. */
function problemLine(field: FormField): HTMLElement | null {
  return field.closest('.entry')?.querySelector<HTMLElement>('.line:last-child') ?? null;
}

/** Marks the field as wrong, with what to do below it, until it changes; without a message it is right again. */
export function showFieldProblem(field: FormField, message: string): void {
  const line = problemLine(field);
  if (line) setFieldValidation(line, message);
  line?.classList.add('error');
  field.setAttribute('aria-invalid', String(message !== ''));
}

export function clearFieldProblem(field: FormField): void {
  if (field.getAttribute('aria-invalid') === 'true') showFieldProblem(field, '');
}

export function clearFieldProblems(): void {
  for (const field of page.authForm.elements) if (isFormField(field)) clearFieldProblem(field);
}

/** What the username field asks for; in some modes its caption is a request. */
export function usernameCaption(): string {
  return (page.usernameFieldLabel.textContent ?? '').replace(/^输入/, '');
}

/** In this order: a password that holds the username is the password's problem. */
const fieldWords: readonly (readonly [RegExp, () => FormField])[] = [
  [/两次|确认密码/, () => page.confirmPassword],
  [/恢复码/, () => page.recoveryCode],
  [/密码/, () => page.password],
  [/用户名/, () => page.username],
  [/CUIT|税号/i, () => page.cuit],
  [/电话/, () => page.phoneNumber],
  [/注册名称/, () => page.legalName],
  [/省/, () => page.provincia],
  [/地址/, () => page.addressDetail],
];

/** The field that a message is about, as its words tell. */
export function registrationErrorField(message: string): FormField | null {
  return fieldWords.find(([words]) => words.test(message))?.[1]() ?? null;
}
