import { suspendOwnerVerification } from './captcha';
import { regainFocus } from './focus';
import { showNotice } from './notice';
import { employeeIdentifier, page } from './page';
import { syncEmployeeSecretGate } from './secret-fields';

const outsideShell = '请在 Android 或 Windows 柏砚客户端使用店内人员激活 / 登录；普通浏览器不能建立独立员工环境。';

/**
 * Staff accounts belong to a store: the native shell builds an environment of their own for them. Answers true when the
 * staff path has taken over; only a forced call starts the hand-over.
 */
export function employeeEntry(isForced = false): boolean {
  if (page.employeeHandoff) return true;
  if (page.mode === 'personnel' && !isForced) return true;
  if (page.mode !== 'personnel' && !employeeIdentifier()) return false;
  suspendOwnerVerification();
  const channel = window.NativeIdentity;
  if (typeof channel?.call !== 'function') {
    showNotice(outsideShell, true, page.mode === 'personnel' ? 'sheet' : page.username);
    return true;
  }
  const account = employeeIdentifier() ? page.username.value.trim() : '';
  if (page.mode === 'login') {
    if (isForced) signStaffIn(channel, account, page.password.value);
    return true;
  }
  const mode = page.mode === 'recover' ? 'restore' : 'activate';
  handOver('正在打开店内人员激活…', () => channel.call('identity.staff.activate', { account, mode }));
  return true;
}

function signStaffIn(channel: NonNullable<Window['NativeIdentity']>, account: string, password: string): void {
  if (password.length < 8) {
    showNotice('店内人员的密码至少 8 位');
    return;
  }
  handOver('正在验证店内人员账号…', () => channel.call('identity.staff.sign_in', { account, password }));
}

/** After a success the shell takes the device over; the page stays as it is until then. */
async function handOver(message: string, call: () => Promise<unknown>): Promise<void> {
  page.employeeHandoff = true;
  lockControls(true);
  page.authEpoch += 1;
  const epoch = page.authEpoch;
  showNotice(message, false);
  try {
    await call();
    page.password.value = '';
  } catch (error) {
    if (epoch !== page.authEpoch) return;
    page.employeeHandoff = false;
    lockControls(false);
    syncEmployeeSecretGate();
    showNotice((error instanceof Error && error.message) || '店内人员验证没有完成，请重试。');
    regainFocus();
  }
}

export function lockControls(isLocked: boolean): void {
  for (const button of [page.submitButton, page.personnelButton, page.registerButton, page.recoverButton]) {
    button.disabled = isLocked;
  }
  page.username.readOnly = isLocked;
}
