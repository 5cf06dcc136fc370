import { showFieldProblem, usernameCaption } from './field-problems';
import { employeeIdentifier, page } from './page';

export const passwordMismatch = '两次输入的密码不一致';

const secretFields = (): HTMLInputElement[] => [page.password, page.confirmPassword, page.recoveryCode];
const codeExample = '例如 K7QM-2XHD-94TR';

/** The password that is asked for doesn't exist yet. */
export function isNewPassword(): boolean {
  return page.setupMode || page.mode !== 'login';
}

export function clearEmployeeSecrets(): void {
  for (const field of secretFields()) openSecret(field, false);
  syncPasswordMatch();
}

/**
 * In a native shell the secrets of an owner open only once an owner is named, so that nobody types them for a staff
 * account. A sign-in keeps its password field: staff sign in with it too.
 */
export function syncEmployeeSecretGate(): void {
  if (page.mode === 'personnel') clearEmployeeSecrets();
  if (page.mode === 'personnel' || !window.NativeIdentity) return;
  const isOpen = !page.employeeHandoff;
  // The first account of all is the owner's.
  const namesOwner = isOpen && (page.setupMode || isOwnerIdentifier(page.username.value.trim()));
  openSecret(page.password, page.mode === 'login' ? isOpen : namesOwner);
  openSecret(page.confirmPassword, namesOwner);
  openSecret(page.recoveryCode, namesOwner);
  const whyClosed = employeeIdentifier() ? '店内人员在下一步填写' : `请先填写${usernameCaption()}`;
  for (const field of secretFields()) field.placeholder = field.disabled ? whyClosed : '';
  if (namesOwner) page.recoveryCode.placeholder = codeExample;
  syncPasswordMatch();
}

function isOwnerIdentifier(identifier: string): boolean {
  return /^\d{6}$/.test(identifier) || /\D/.test(identifier);
}

function openSecret(field: HTMLInputElement, isOpen: boolean): void {
  field.disabled = !isOpen;
  if (!isOpen) field.value = '';
}

export function passwordsDiffer(): boolean {
  const { password, confirmPassword } = page;
  return confirmPassword.value !== '' && confirmPassword.value !== password.value;
}

export function syncPasswordMatch(): void {
  showFieldProblem(page.confirmPassword, passwordsDiffer() ? passwordMismatch : '');
}

/** Ten places while only digits stand there: that is the longest number there is. */
export function syncLoginIdentifierLimit(): void {
  syncEmployeeSecretGate();
  const onlyDigits = /^\d+$/.test(page.username.value);
  if (page.mode === 'register') page.username.maxLength = 16;
  else page.username.maxLength = onlyDigits && !page.setupMode ? 10 : 64;
}
