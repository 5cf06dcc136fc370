import { corePaths, type RecoverPasswordRequest } from '../../../contract/core';
import { isAbortError } from '../../core/connection-errors';
import { withinAnswerLimit } from '../../core/requests/answer-limit';
import { isUnanswered } from '../../core/requests/error';
import { normalizeMemberUsername } from '../../core/sign-in/username-rules';
import { takeEvent } from '../../core/taken-event';
import { clearFieldProblems } from './field-problems';
import { focusNextField, regainFocus } from './focus';
import { setMode } from './mode-switch';
import { showFailure, showNotice } from './notice';
import { page } from './page';
import { register, registrationSuccessMessage, validateRegistrationContactFields } from './registration';
import { readStatus, request } from './requests';
import { isNewPassword, passwordMismatch } from './secret-fields';
import { showSetup } from './setup-form';
import { signIn } from './sign-in';
import { employeeEntry } from './staff-entry';
import { setAuthSubmitting } from './submit-button';
import { checkUsernameAvailability, readUsername } from './username-check';

/** The line may be dead for this one answer only. */
const statusLimitMs = 5000;

/** Comes before every other listener: a staff account never reaches the owner's path. */
export function captureSubmit(event: Event): void {
  if (employeeEntry(true)) {
    takeEvent(event);
    return;
  }
  const identifier = page.username.value.trim();
  if (page.mode !== 'login' || page.setupMode || !/^\d+$/.test(identifier) || identifier.length === 6) return;
  takeEvent(event);
  showNotice('用户编号必须为 6 位数字', true, page.username);
}

export async function submitForm(event: Event): Promise<void> {
  event.preventDefault();
  if (employeeEntry() || page.ownerSubmitting) return;
  const epoch = page.authEpoch;
  page.ownerSubmitting = true;
  clearFieldProblems();
  window.clearTimeout(page.usernameCheckTimer);
  setAuthSubmitting(true);
  try {
    await submitOwner(epoch);
  } catch (error) {
    if (epoch === page.authEpoch) showFailure(error);
  } finally {
    // After a change of mode the page belongs to the new one; on its way out it stays busy, lest a second click sign in anew.
    if (epoch === page.authEpoch && !page.isLeaving) {
      page.ownerSubmitting = false;
      setAuthSubmitting(false);
      regainFocus();
    }
  }
}

async function submitOwner(epoch: number): Promise<void> {
  if (!(await isFormRight(epoch))) return;
  const { mode } = page;
  const isRegistration = mode === 'register';
  const identifier = isRegistration ? normalizeMemberUsername(page.username.value) : page.username.value.trim();
  const password = page.password.value;

  if (!isRegistration && !page.setupMode && !isUserNumberComplete(identifier)) return;
  if (isRegistration && !(await isRegistrationReady(epoch))) return;
  if (isNewPassword() && !isNewPasswordRight(password)) return;

  if (isRegistration) await registerOwner(identifier, password);
  else if (mode === 'recover') await recoverPassword(identifier, password);
  else await signIn(identifier, password);
}

/**
 * Whoever is quicker than the line waits for the server's word: without it a captcha would be missing at each attempt.
 * False when another form is needed.
 */
async function isFormRight(epoch: number): Promise<boolean> {
  const { setupMode } = page;
  await withinAnswerLimit(() => readStatus(), statusLimitMs).catch(() => {});
  if (epoch !== page.authEpoch || page.isLeaving) return false;
  if (page.setupMode && !setupMode) showSetup();
  return page.setupMode === setupMode;
}

function isUserNumberComplete(identifier: string): boolean {
  if (!/^\d+$/.test(identifier) || identifier.length === 6) return true;
  const problem = identifier.length < 6 ? '用户编号不足 6 位，请补全' : '用户编号超过 6 位，请核对';
  showNotice(problem, true, page.username);
  return false;
}

async function isRegistrationReady(epoch: number): Promise<boolean> {
  if (!validateRegistrationContactFields()) return false;
  const isAvailable = await checkUsernameAvailability();
  const { usernameAvailability } = page;
  if (!isAvailable && epoch === page.authEpoch && usernameAvailability.classList.contains('error')) {
    showNotice(usernameAvailability.textContent ?? '');
  }
  return isAvailable;
}

function isNewPasswordRight(password: string): boolean {
  const problem =
    password.length < 8 ? '新密码至少需要 8 位' : password !== page.confirmPassword.value ? passwordMismatch : '';
  if (problem) showNotice(problem);
  return problem === '';
}

async function registerOwner(username: string, password: string): Promise<void> {
  const account = await register(username, password).catch(async (error: unknown) => {
    if (await isPerhapsRegistered(username, error)) return null;
    throw error;
  });
  leadToFirstDatabase();
  if (!account) return offerSignIn(username);
  page.authForm.reset();
  setMode('login');
  const number = account.user_number ?? '';
  page.username.value = number;
  showNotice(registrationSuccessMessage(number, account.username ?? username), false, 'sheet');
  focusNextField();
}

/** The name was free a moment ago. When nobody has answered and it is taken now, the account may be the one just asked for. */
async function isPerhapsRegistered(username: string, error: unknown): Promise<boolean> {
  // Whoever has turned to another form waits for nothing here.
  if (isAbortError(error) || !isUnanswered(error)) return false;
  const name = await withinAnswerLimit(() => readUsername(username), statusLimitMs).catch(() => null);
  return name?.occupied === true;
}

/** Under another name the owner would get a second one. What he typed is still there, should it be somebody else's. */
function offerSignIn(username: string): void {
  setMode('login');
  const text = `没有收到注册结果。“${username}”现在已有账号，可能就是刚才注册的：请用刚才的密码登录试一下。`;
  showNotice(text, true, 'sheet');
}

/** A new owner has no database yet: his first sign-in opens the settings where he gets one. */
function leadToFirstDatabase(): void {
  if (!location.hash) history.replaceState(history.state, '', '#open=system');
}

async function recoverPassword(identifier: string, password: string): Promise<void> {
  const body: RecoverPasswordRequest = {
    identifier,
    recovery_code: page.recoveryCode.value.trim(),
    new_password: password,
  };
  const reply = await request<{ message: string }>(corePaths.recoverPassword, { method: 'POST', json: body });
  page.authForm.reset();
  setMode('login');
  showNotice(reply.message || '密码已重设，请用新密码登录。', false);
}
