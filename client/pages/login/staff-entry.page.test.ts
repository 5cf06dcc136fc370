/*
 * Checks how the login page hands staff accounts to a native shell, which is stood in for by a
 * mock on window. Its call stays pending until a test rejects it, so the locked form can be looked
 * at first and the recovery after a failure next. The shell has to be on window before the page
 * opens. The last tests follow which password fields open for an owner and close for staff.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { element } from '../../ui/page-under-test';
import { openLoginPage } from './login-under-test';

const field = (id: string): HTMLInputElement => element<HTMLInputElement>(`#${id}`);
const noticeText = (): string | null => element('#authNotice').textContent;

/**
 * Each call to the shell replaces this with the reject of its own promise, so it ends the latest
 * call.
 */
let fail = (_: Error): void => {};
const call = vi.fn(() => new Promise((_, reject) => (fail = reject)));

function enterShell(): void {
  Object.assign(window, { NativeIdentity: { call, invalidate: vi.fn(), generation: 0 } });
}

// Clearing drops the recorded calls but keeps the pending promise as the mock's behaviour; the
// tests that expect exactly one call need this.
beforeEach(() => {
  localStorage.clear();
  call.mockClear();
});
afterEach(() => {
  Reflect.deleteProperty(window, 'NativeIdentity');
});

// The missing shell is noticed before the length of the password is looked at, so five characters
// bring no complaint of their own.
test('a plain browser sends staff to the app, whatever the password', async () => {
  const login = await openLoginPage();
  await userEvent.type(field('username'), '1234567890');
  await userEvent.type(field('password'), 'short');
  await userEvent.click(element('#submitButton'));
  expect(noticeText()).toBe(
    '请在 Android 或 Windows 柏砚客户端使用店内人员激活 / 登录；普通浏览器不能建立独立员工环境。',
  );
  expect(login.sent).toEqual(['GET /api/auth/status']);
});

test('in a shell a staff account signs in through it, and a failure gives the form back', async () => {
  enterShell();
  const login = await openLoginPage();
  await userEvent.type(field('username'), '1234567890');
  // Seven characters, one short of the minimum, so the shell isn't called; the eight below go
  // through.
  await userEvent.type(field('password'), 'seven77');
  await userEvent.click(element('#submitButton'));
  expect(noticeText()).toBe('店内人员的密码至少 8 位');
  expect(call).not.toHaveBeenCalled();

  await userEvent.fill(field('password'), 'seven778');
  await userEvent.click(element('#submitButton'));
  expect(call).toHaveBeenCalledExactlyOnceWith('identity.staff.sign_in', {
    account: '1234567890',
    password: 'seven778',
  });
  expect(element<HTMLButtonElement>('#registerButton').disabled).toBe(true);
  expect(window.VarnoNativeBack?.consume()).toBe(true);

  fail(new Error('账号已停用'));
  await vi.waitFor(() => expect(noticeText()).toBe('账号已停用'));
  expect(element<HTMLButtonElement>('#registerButton').disabled).toBe(false);
  expect(field('username').readOnly).toBe(false);
  expect(login.sent).toEqual(['GET /api/auth/status']);
});

test('the staff key starts an activation at once, and a second press brings the owner form back as it was', async () => {
  enterShell();
  await openLoginPage();
  await userEvent.click(element('#personnelButton'));
  // The account is empty because no staff number was typed before the key was pressed.
  expect(call).toHaveBeenCalledExactlyOnceWith('identity.staff.activate', { account: '', mode: 'activate' });
  fail(new Error('激活已取消'));
  await vi.waitFor(() => expect(noticeText()).toBe('激活已取消'));
  // A cancelled activation stays on the staff form, where the owner's fields are closed. Only the
  // second press restores their saved state.
  expect(field('password').disabled).toBe(true);
  await userEvent.click(element('#personnelButton'));
  expect(element('#authTitle').textContent).toBe('登录柏砚');
  expect(field('password').disabled).toBe(false);
  expect(field('password').required).toBe(true);
});

// Here the empty username already counts as the owner's, so the field opens without the hint to
// fill in a name.
test('in a shell the first account of all is an owner’s, whose password opens at once', async () => {
  enterShell();
  await openLoginPage({}, { status: { has_accounts: false, setup_allowed: true } });
  expect([field('confirm_password').disabled, field('confirm_password').placeholder]).toEqual([false, '']);
});

test('in a shell new passwords open only for an owner', async () => {
  enterShell();
  await openLoginPage();
  await userEvent.click(element('#registerButton'));
  expect([field('password').disabled, field('password').placeholder]).toEqual([true, '请先填写用户名']);
  await userEvent.type(field('username'), 'ana1');
  expect([field('password').disabled, field('password').placeholder]).toEqual([false, '']);
  await userEvent.type(field('password'), 'secreto-1');
  // "ana1" contains a letter and names an owner; ten digits don't. Closing the field also empties
  // it, so the owner's password can't go along with a staff account.
  await userEvent.fill(field('username'), '1234567890');
  expect(field('password').disabled).toBe(true);
  expect(field('password').value).toBe('');
});
