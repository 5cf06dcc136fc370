/*
 * Signs in on the login page against a scripted server and checks where the page goes when the
 * desktop shell has sent the user. Every test opens the page with openLoginPage, acts on it as a
 * user would and reads login.left, which collects departures in place of real navigation. An
 * accepted callback appears there as the one entry; a refused one leaves the list empty and puts a
 * message in the notice.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { corePaths } from '../../../contract/core';
import { element, pretendHost } from '../../ui/page-under-test';
import { openLoginPage } from './login-under-test';

const address = '/login?state=s1&challenge=c1&port=3005';
const callback = 'http://127.0.0.1:3005/desktop-auth/callback?state=s1&code=9';

afterEach(() => pretendHost());

async function signIn(): Promise<void> {
  element<HTMLInputElement>('#username').value = 'Ana';
  element<HTMLInputElement>('#password').value = 'secreto-1';
  await userEvent.click(element('#submitButton'));
}

test.each([callback, callback.replace('127.0.0.1', '127.0.0.2')])(
  'a sign-in for the desktop shell goes back to %s',
  async (redirect_url) => {
    const login = await openLoginPage({ [corePaths.desktopAuthorize]: { redirect_url } }, { address });
    await signIn();
    // Equality with the whole address also shows that no fragment was appended here.
    await vi.waitFor(() => expect(login.left).toEqual([redirect_url]));
    expect(login.bodyOf(corePaths.desktopAuthorize)).toEqual({ state: 's1', challenge: 'c1', port: 3005 });
  },
);

// Each row breaks one condition of the callback check. 3012 lies just above the highest shell
// port, 3011; the empty address makes the URL constructor throw, which counts as a refusal.
test.each([
  ['another port', callback.replace('3005', '3012')],
  ['https', callback.replace('http:', 'https:')],
  ['another host', callback.replace('127.0.0.1', '127.0.0.1.example.com')],
  ['another path', callback.replace('callback', 'x')],
  ['nowhere', ''],
])('a way back to %s is not followed', async (_, redirect_url) => {
  const login = await openLoginPage({ [corePaths.desktopAuthorize]: { redirect_url } }, { address });
  await signIn();
  await vi.waitFor(() => expect(element('#authNotice').textContent).toBe('客户端登录返回地址无效'));
  expect(login.left).toEqual([]);
});

test('an existing session waits behind the hardware notice', async () => {
  const login = await openLoginPage(
    { [corePaths.desktopAuthorize]: { redirect_url: callback } },
    { address: `${address}&hardware_notice=1`, status: { authenticated: true } },
  );
  // The session exists already, yet nothing may leave before the notice is confirmed below.
  expect(login.left).toEqual([]);
  expect(element('#authForm').classList.contains('hidden')).toBe(true);
  await userEvent.click(element('.entry-sheet > .main'));
  await vi.waitFor(() => expect(login.left).toEqual([callback]));
  expect(login.bodyOf(corePaths.desktopAuthorize).hardware_notice_version).toBe(1);
});

test.each([
  ['VarnoWindows/2.0 VarnoLocalPort/3005', ['http://127.0.0.1:3005/database-setup']],
  ['VarnoWindows/2.0 VarnoLocalPort/80', []],
  ['VarnoLocalPort/3005', []],
])('the way back to the set-up page with "%s"', async (userAgent, expected) => {
  // The user agent is read while the page starts, so it has to be set before openLoginPage.
  pretendHost(userAgent);
  const login = await openLoginPage({}, { address: '/login?next=database-setup' });
  element('#databaseSetupReturn').click();
  expect(login.left).toEqual(expected);
});
