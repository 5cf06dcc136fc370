/*
 * Plays whole sign-ins on the opened page against prepared replies: `answers` holds what an
 * operation or path gives back, an Error standing for a failure, and `asked` with askedFor shows
 * what was sent. The tests begin on a page without a session, type through input events and press
 * submit. Results that come after a request are waited for, because sign-in passes through several
 * promises.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { staffPaths } from '../../../contract/staff-page';
import { element } from '../../ui/page-under-test';
import { answers, asked, askedFor, openStaffPage, sessionOf, texts } from './page-under-test';

/**
 * Setting `value` raises no event, so the input event is sent by hand for the page's listeners to
 * run.
 */
const fill = (values: Record<string, string>): void => {
  for (const [name, value] of Object.entries(values)) {
    const field = element<HTMLInputElement>(`#staffSignIn [name="${name}"]`);
    field.value = value;
    field.dispatchEvent(new Event('input'));
  }
};
/**
 * Unlike submit(), requestSubmit() raises the submit event, which is what the page listens to.
 */
const submit = () => element<HTMLFormElement>('#staffSignIn').requestSubmit();
const alert = () => element('#staffCardAlert').textContent;
const device = { device_id: 'd1', store_id: 's1', device_token: 't' };

beforeEach(() => openStaffPage(null));

test('a code makes the password, and the password opens the store', async () => {
  answers.set('identity.activate', device);
  answers.set(staffPaths.login, sessionOf());
  // Typed in small letters with blanks on purpose: the entry expected below carries ABCD1234.
  fill({ code: 'abcd 1234 ', password: 'carne-2027', confirmation: 'carne-2027' });
  submit();
  // The first press has set `staff.busy` before its first await, so this one returns at once and a
  // single activation is sent.
  submit();
  await vi.waitFor(() => expect(element('#staffSession').hidden).toBe(false));
  const entry = { account: '1234567890', password: 'carne-2027', confirmation: 'carne-2027', code: 'ABCD1234' };
  expect(askedFor('identity.activate')).toEqual([entry]);
  const login = { login_account: '1234567890', credential: 'carne-2027', login_revision: 'r1' };
  expect(askedFor(staffPaths.login)).toEqual([login]);
  expect(element('#staffIdentity').textContent).toBe('幸福超市 · 张师傅 · 肉柜员');
  expect(element<HTMLInputElement>('[name="password"]').value).toBe('');
});

test.each([
  [{ code: 'ABC12345' }, '授权码须为前四位英文字母、后四位数字，例如 ABCD1234'],
  [{ password: 'carne', confirmation: 'carne' }, '密码须为 8–64 个字符。'],
  [{ confirmation: 'carne-2026' }, '两次密码不一致'],
])('%o is refused before anything is sent', (wrong, message) => {
  // Opening the page has already asked for things; emptied here, the list shows only what the
  // submit sends.
  asked.length = 0;
  // `wrong` is spread last and so replaces the good values: ABC12345 has three letters before its
  // digits, and "carne" has five characters where eight are needed.
  fill({ code: 'ABCD1234', password: 'carne-2027', confirmation: 'carne-2027', ...wrong });
  submit();
  // The fields are checked before the first await, so the message can be read without waiting.
  expect([alert(), asked]).toEqual([message, []]);
});

test('a code works once: when the store doesn’t answer after it, the password alone is asked for', async () => {
  answers.set('identity.activate', device);
  answers.set(staffPaths.login, new Error('连接请求超时，请检查网络后重试'));
  fill({ code: 'ABCD1234', password: 'carne-2027', confirmation: 'carne-2027' });
  submit();
  // The device has answered and the store has failed: signIn had set the mode to 'restore' in
  // between, and the button shows it.
  await vi.waitFor(() => expect(texts('#staffSubmit')).toEqual(['登录恢复']));
  expect(alert()).toBe('连接请求超时，请检查网络后重试');
  answers.set('identity.sign_in', device);
  answers.set(staffPaths.login, sessionOf());
  // Nothing is filled in again, because the passwords are emptied only after a session has been
  // applied.
  submit();
  await vi.waitFor(() => expect(element('#staffSession').hidden).toBe(false));
  expect(askedFor('identity.sign_in')).toEqual([{ account: '1234567890', password: 'carne-2027' }]);
});

test('who has forgotten the password goes to the reset code and back', async () => {
  await openStaffPage(null, { mode: 'restore', account: '' });
  expect(texts('#staffSignIn .cap')).toEqual(['输入账号（10位数）', '登录密码']);
  element('#staffOtherMode').click();
  expect(texts('#staffCodeCaption, #staffSubmit, #staffOtherMode')).toEqual(['密码重置码', '重置密码并登录', '返回']);
  element('#staffOtherMode').click();
  expect(texts('#staffSubmit, #staffOtherMode')).toEqual(['登录恢复', '使用重置码修改密码']);
});

test('a device that knows nobody yet learns the account first, which can be put right', async () => {
  await openStaffPage(null, { mode: 'restore', account: '' });
  answers.set('identity.sign_in', new Error('账号或密码不正确。'));
  fill({ account: '12345', password: 'carne-2027' });
  submit();
  expect(alert()).toBe('账号是10位数字，请向店主确认后再填写。');
  fill({ account: '1234567890' });
  submit();
  await vi.waitFor(() => expect(alert()).toBe('账号或密码不正确。'));
  // The account is locked only after the device has accepted it, so a refused one can still be
  // corrected.
  expect(element<HTMLInputElement>('[name="account"]').readOnly).toBe(false);
  answers.set('identity.sign_in', device);
  answers.set(staffPaths.login, sessionOf());
  fill({ account: '1234567891' });
  submit();
  await vi.waitFor(() => expect(element('#staffSession').hidden).toBe(false));
  // `staff.account` stays empty after the refusal, which is why the second attempt selects an
  // account again.
  expect(askedFor('identity.account.select')).toEqual([{ account: '1234567890' }, { account: '1234567891' }]);
});

test('the phone’s back key leaves the card for the login page, and a session to the phone', async () => {
  expect(window.VarnoNativeBack?.consume()).toBe(true);
  expect(askedFor('identity.return')).toHaveLength(1);
  await openStaffPage(sessionOf());
  // The elements are evaluated in order, so the list is read after the key was pressed: with a
  // session, no return is asked for.
  expect([window.VarnoNativeBack?.consume(), askedFor('identity.return')]).toEqual([false, []]);
});
