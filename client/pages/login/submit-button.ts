/*
 * Sets the submit button's wording, disabled state and busy marks together, taking the words from
 * the page's mode at the moment of the call.
 */
import { page } from './page';

export const recoveryTitle = '重设密码';

/** What the button says while it waits and while it works. */
function submitLabels(): { idle: string; busy: string } {
  // Asked before the mode, so the first setup keeps its own wording whatever mode the page is in.
  if (page.setupMode) return { idle: '创建账号并登录', busy: '正在创建…' };
  if (page.mode === 'register') return { idle: '提交注册', busy: '正在注册…' };
  if (page.mode === 'recover') return { idle: recoveryTitle, busy: '正在重设…' };
  return { idle: '登录', busy: '正在登录…' };
}

export function setAuthSubmitting(isBusy: boolean): void {
  const { submitButton } = page;
  const { idle, busy } = submitLabels();
  submitButton.disabled = isBusy;
  submitButton.classList.toggle('auth-submitting', isBusy);
  if (isBusy) submitButton.setAttribute('aria-busy', 'true');
  else submitButton.removeAttribute('aria-busy');
  submitButton.textContent = isBusy ? busy : idle;
}
