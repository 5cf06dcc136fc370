/*
 * Opens the login page in a browser against answers set per path, then checks the requests in
 * their order, the message shown and the address the page leaves for. Tests that depend on timing
 * hold an answer back as an unresolved promise and act in the gap, or move a fake clock. The page
 * keeps its state in localStorage and on window, so hooks around each test clear what an earlier
 * one left there.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { corePaths } from '../../../contract/core';
import { testSigner } from '../../core/offline/lease-under-test';
import { LocalDatabase } from '../../core/offline/local-database';
import { element, nextFrame } from '../../ui/page-under-test';
import { type Answer, brokenHalfWay, message, openLoginPage, refused, unreachable, user } from './login-under-test';

const field = (id: string): HTMLInputElement => element<HTMLInputElement>(`#${id}`);

/**
 * Sets the values directly, so no input events fire, and resolves after the click, not after the
 * server's answer. What comes from an answer has to be awaited with vi.waitFor; what the page
 * checks before sending can be expected at once.
 */
async function signIn(username = 'Ana', password = 'secreto-1'): Promise<void> {
  field('username').value = username;
  field('password').value = password;
  await userEvent.click(element('#submitButton'));
}

/** In place of the provider's script, which the network may bring at any time. */
function showCaptcha(): { solve: (token: string) => void; reset: () => void } {
  // Until the page calls render, solve does nothing; render swaps in the page's own callback. A
  // token can therefore be handed out only once the widget has been shown.
  const shown = { solve: (_: string): void => {}, reset: vi.fn() };
  window.turnstile = {
    render: (_, { callback }) => {
      shown.solve = callback as typeof shown.solve;
      // The page has to pass this id back to reset, which the captcha test checks.
      return 'widget';
    },
    reset: shown.reset,
    remove: () => {},
  };
  return shown;
}

beforeEach(() => localStorage.clear());
// A fake clock left running would stall the timers of the next test, and a leftover widget would
// stand in for the provider's script there.
afterEach(() => {
  vi.useRealTimers();
  delete window.turnstile;
});

test('a sign-in goes out once, with the device, and leaves for the main page with the hash', async () => {
  const { key } = await testSigner('key-of-today');
  const login = await openLoginPage(
    { [corePaths.login]: { user, lease_signing_key: key } },
    { address: '/login#client-pair=12345678' },
  );
  field('username').value = ' Ana ';
  field('password').value = ' secreto 1 ';
  // Two native clicks with nothing awaited between them, so the second lands while the first
  // sign-in is still under way. The list of requests below holds a single login.
  element('#submitButton').click();
  element('#submitButton').click();
  await vi.waitFor(() => expect(login.left).toEqual(['/app#client-pair=12345678']));
  expect(login.sent).toEqual(['GET /api/auth/status', 'POST /api/auth/login', 'GET /api/auth/me']);
  // The name loses its outer spaces, but those of the password are sent as typed, since they may
  // belong to it.
  expect(login.bodyOf(corePaths.login)).toMatchObject({
    username: 'Ana',
    password: ' secreto 1 ',
    device_key: localStorage.getItem('varno-device-key'),
    device_name: localStorage.getItem('lumatraLoginDeviceName'),
    client_platform: 'WEB',
  });
  expect(localStorage.getItem('lumatraLastLoginIdentifier')).toBe('Ana');
  // The key is stored before the user is read, so it is there by the time the page has left.
  expect(await new LocalDatabase().read('offline_authorization_public_key')).toMatchObject({
    signing_key_id: 'key-of-today',
  });

  // The button stays without effect after leaving too: the count remains at the three requests
  // above.
  element('#submitButton').click();
  expect(login.sent, 'while the next page is on its way').toHaveLength(3);
});

const offline = '网络连接失败，请检查网络后重试';
const unreadable = '服务器的回复无法识别，操作可能没有完成，请稍后重试';
/**
 * The last column is the id of the element that has the focus afterwards: the password where it
 * was refused, the button where trying again is enough. The hotel page comes with status 200 but
 * isn't JSON, so the page can't tell whether the sign-in went through, and its words say so.
 */
const failures: [name: string, answer: Answer, says: string, cursor: string][] = [
  ['a wrong password', refused(400, '用户名或密码不正确。'), '用户名或密码不正确。', 'password'],
  ['a gateway page', new Response('<h1>Bad</h1>', { status: 502 }), '请求失败 (502)，请稍后重试', 'submitButton'],
  ['no connection', unreachable, offline, 'submitButton'],
  ['a connection that breaks half-way', brokenHalfWay, offline, 'submitButton'],
  ['a page of the hotel network', new Response('<h1>Wi-Fi</h1>'), unreadable, 'submitButton'],
];

test.each(failures)('%s is told, and the form can be sent again as it stands', async (_, answer, says, cursor) => {
  const login = await openLoginPage({ [corePaths.login]: answer });
  await signIn();
  await vi.waitFor(() => expect(message()).toBe(says));
  await vi.waitFor(() => expect(document.activeElement?.id).toBe(cursor));
  expect(login.sent).not.toContain('GET /api/auth/me');
  expect(field('password').value).toBe('secreto-1');

  // Only the answer changes, no field is filled again: the second click succeeds with what the
  // failed attempt left in the form.
  login.answer(corePaths.login, { user });
  await userEvent.click(element('#submitButton'));
  await vi.waitFor(() => expect(login.left).toEqual(['/app']));
});

test('a sign-in that nobody answers is told as one, and the form can be sent again', async () => {
  const login = await openLoginPage({ [corePaths.login]: () => new Promise<Response>(() => {}) });
  // Faked only once the page is open, so its start runs on the real clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  await signIn();
  await vi.waitFor(() => expect(login.sent).toContain('POST /api/auth/login'));
  // After 30 seconds without an answer the page gives up and uses the words for a lost connection.
  await vi.advanceTimersByTimeAsync(30_000);
  expect(message()).toBe(offline);
  login.answer(corePaths.login, { user });
  element('#submitButton').click();
  await vi.waitFor(() => expect(login.left).toEqual(['/app']));
});

// The two answers differ in the user number alone, and one differing identity field is enough. The
// sign-out is sent before the message appears, and the page stays where it is.
test('another user than the one who signed in is signed out again', async () => {
  const login = await openLoginPage({ [corePaths.me]: { ...user, user_number: '100999' } });
  await signIn();
  await vi.waitFor(() => expect(message()).toBe('登录身份不一致，已为您退出，请重新登录。'));
  expect(login.sent.at(-1)).toBe('POST /api/auth/logout');
  expect(login.left).toEqual([]);
});

test('the user is read again twice when the network fails, and an accepted sign-in counts even then', async () => {
  const login = await openLoginPage({ [corePaths.me]: unreachable });
  const reads = (): number => login.sent.filter((request) => request === 'GET /api/auth/me').length;
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  field('username').value = 'Ana';
  field('password').value = 'secreto-1';
  element('#submitButton').click();
  // With a fake clock, vi.waitFor moves the time on at each check, which would spoil the exact
  // delays below. Waiting for frames leaves the clock alone.
  while (!reads()) await nextFrame();
  await vi.advanceTimersByTimeAsync(300);
  expect(reads()).toBe(2);
  // The second read has come by 300 ms. The third is still missing at 1199 ms and there at 1200
  // ms, so 899 and 1 pin its delay to 900 ms.
  await vi.advanceTimersByTimeAsync(899);
  expect(reads()).toBe(2);
  await vi.advanceTimersByTimeAsync(1);
  expect(reads()).toBe(3);
  expect(login.left).toEqual(['/app']);
});

// One digit too few and one too many for a number of six. The page refuses both before any
// request, so only the status request of its start is listed.
test.each(['12345', '1234567'])('the number %s is no user number and is not sent', async (number) => {
  const login = await openLoginPage();
  await signIn(number);
  expect(message()).toBe('用户编号必须为 6 位数字');
  expect(login.sent).toEqual(['GET /api/auth/status']);
  expect(document.activeElement).toBe(field('username'));
});

test('an answer that comes after a change of mode changes nothing', async () => {
  let answerLate = (_: Response): void => {};
  const login = await openLoginPage({ [corePaths.login]: () => new Promise((resolve) => (answerLate = resolve)) });
  await signIn();
  // The resolver exists only once the request has been made; answering earlier would call the
  // empty placeholder.
  await vi.waitFor(() => expect(login.sent).toContain('POST /api/auth/login'));
  expect(element('#submitButton').textContent).toBe('正在登录…');
  await userEvent.click(element('#registerButton'));
  expect(element('#submitButton').textContent).toBe('提交注册');
  answerLate(refused(400, '用户名或密码不正确。'));
  // One turn of the event loop lets the page handle the late answer. Without it the checks below
  // would pass before anything could have gone wrong.
  await new Promise((resolve) => setTimeout(resolve));
  expect(message()).toBe('');
  expect(login.left).toEqual([]);
});

test('a captcha guards each attempt with a token of its own', async () => {
  const shown = showCaptcha();
  const login = await openLoginPage(
    { [corePaths.login]: refused(400, '用户名或密码不正确。') },
    { status: { turnstile: { required: true, site_key: 'key' } } },
  );
  await signIn();
  expect(message()).toBe('请先完成人机安全验证');
  expect(login.sent).not.toContain('POST /api/auth/login');

  shown.solve('token-1');
  await userEvent.click(element('#submitButton'));
  await vi.waitFor(() => expect(message()).toBe('用户名或密码不正确。'));
  expect(login.bodyOf(corePaths.login).turnstile_token).toBe('token-1');
  expect(shown.reset).toHaveBeenCalledWith('widget');
  // The first token is spent and the stubbed reset brings no new one, so this attempt stops before
  // it is sent.
  await userEvent.click(element('#submitButton'));
  await vi.waitFor(() => expect(message()).toBe('请先完成人机安全验证'));
});

test('a captcha of which the page could not hear at its start is shown at the first attempt', async () => {
  showCaptcha();
  const login = await openLoginPage({ [corePaths.authStatus]: unreachable });
  // Set after the failed start, so the page can learn of the captcha only by asking for the status
  // again when the user signs in.
  login.answer(corePaths.authStatus, { has_accounts: true, turnstile: { required: true, site_key: 'key' } });
  await signIn();
  await vi.waitFor(() => expect(message()).toBe('请先完成人机安全验证'));
  expect(login.sent).not.toContain('POST /api/auth/login');
});

test('who signs in before the page knows of an older session ends in his own', async () => {
  let answer = (_: Response): void => {};
  // Not awaited here, because the sign-in has to start while the status is unanswered. The late
  // status reports a session, which would send an untouched page straight on; a sign-in under way
  // must run to its end instead.
  const opening = openLoginPage({ [corePaths.authStatus]: () => new Promise((resolve) => (answer = resolve)) });
  await signIn();
  answer(Response.json({ authenticated: true, has_accounts: true }));
  const login = await opening;
  await vi.waitFor(() => expect(login.left).toEqual(['/app']));
  expect(login.sent).toEqual(['GET /api/auth/status', 'POST /api/auth/login', 'GET /api/auth/me']);
});

test('a server without accounts makes the first one, also after a look at another form', async () => {
  const login = await openLoginPage(
    { [corePaths.setup]: { user } },
    { status: { has_accounts: false, setup_allowed: true } },
  );
  expect(element('#authTitle').textContent).toBe('首次设置柏砚');
  // The first press opens the staff form and the second closes it; the form for the first account
  // has to come back, not the plain sign-in.
  await userEvent.click(element('#personnelButton'));
  await userEvent.click(element('#personnelButton'));
  field('confirm_password').value = 'secreto-2';
  await signIn();
  expect(message()).toBe('两次输入的密码不一致');
  field('confirm_password').value = 'secreto-1';
  await userEvent.click(element('#submitButton'));
  await vi.waitFor(() => expect(login.left).toEqual(['/app']));
  expect(login.sent).toContain('POST /api/auth/setup');
});

test.each([true, false])(
  'a page that waits for the first account, allowed to make it: %s, asks for the sign-in once somebody has made it elsewhere',
  async (setup_allowed) => {
    // Faked before the page opens, unlike in the tests above, because the start itself sets the
    // first timer of the waiting loop.
    vi.useFakeTimers({ toFake: ['setTimeout'] });
    const login = await openLoginPage(
      {},
      { address: '/login?signed_out=elsewhere', status: { has_accounts: false, setup_allowed } },
    );
    await vi.advanceTimersToNextTimerAsync();
    expect(login.left).toEqual([]);
    login.answer(corePaths.authStatus, { has_accounts: true });
    // The loop sets its next timer only after an answer has come in, so a single step may find
    // none; each check moves the clock on again.
    await vi.waitFor(async () => {
      await vi.advanceTimersToNextTimerAsync();
      expect(login.left).toEqual(['/login?signed_out=elsewhere']);
    });
  },
);

test('a recovery ends at the sign-in with the words of the server', async () => {
  const login = await openLoginPage({ [corePaths.recoverPassword]: { message: '密码已重置，请使用新密码登录。' } });
  await userEvent.click(element('#recoverButton'));
  for (const [id, value] of [
    ['username', 'Ana'],
    ['recovery_code', 'abcdef12 3456'],
    ['password', 'secreto-9'],
    ['confirm_password', 'secreto-9'],
  ] as const) {
    await userEvent.fill(field(id), value);
  }
  await userEvent.click(element('#submitButton'));
  await vi.waitFor(() => expect(message()).toBe('密码已重置，请使用新密码登录。'));
  // The code is sent in capitals and in groups of four, "abcdef12 3456" as "ABCD-EF12-3456". The
  // strict comparison also shows that the repeated password stays in the browser.
  expect(login.bodyOf(corePaths.recoverPassword)).toEqual({
    identifier: 'Ana',
    recovery_code: 'ABCD-EF12-3456',
    new_password: 'secreto-9',
  });
  expect(element('#authTitle').textContent).toBe('登录柏砚');
  expect(field('username').value).toBe('');
});

test('asked for a fresh sign-in, the page signs out first and keeps the rest of its address', async () => {
  const login = await openLoginPage({}, { address: '/login?reauth=1&x=2#tab' });
  // The sign-out goes before the status, and only reauth is taken out of the address, so loading
  // the page anew doesn't sign out a second time.
  expect(login.sent).toEqual(['POST /api/auth/logout', 'GET /api/auth/status']);
  expect(location.search + location.hash).toBe('?x=2#tab');
});

test('a sign-in that is quicker than this sign-out waits for it', async () => {
  let answer = (_: Response): void => {};
  const opening = openLoginPage(
    { [corePaths.logout]: () => new Promise((resolve) => (answer = resolve)) },
    { address: '/login?reauth=1' },
  );
  await signIn();
  answer(Response.json({ status: 'logged_out' }));
  const login = await opening;
  await vi.waitFor(() => expect(login.left).toEqual(['/app']));
  // Although the click came first, the login is third. The later read of the user is cut off, as
  // it says nothing about this order.
  expect(login.sent.slice(0, 3)).toEqual(['POST /api/auth/logout', 'GET /api/auth/status', 'POST /api/auth/login']);
});

// Only the second address asks for a sign-out, so the unreachable answer matters to that row
// alone. Both messages stand outside the form's own notice, which stays hidden.
test.each([
  ['ended elsewhere', '/login?signed_out=elsewhere', '登录已失效，请重新登录。'],
  ['could not be ended', '/login?reauth=1', /^退出登录没有完成.*\n网络连接失败/],
])('a session that %s is explained for as long as the form stands', async (_, address, says) => {
  await openLoginPage({ [corePaths.logout]: unreachable }, { address });
  expect(message()).toMatch(says);
  expect(element('#authNotice').classList).toContain('hidden');
});

test('who is signed in already goes on at once', async () => {
  const login = await openLoginPage({}, { status: { authenticated: true, next: '/database-setup' } });
  expect(login.left).toEqual(['/database-setup']);
});

test.each([
  ['the last name that signed in', { lumatraLastLoginIdentifier: ' Ana ' }, 'Ana'],
  ['no name with a tag in it', { lumatraLastLoginIdentifier: '<b>' }, ''],
  ['the one user whose table settings are kept', { 'lumatraInquiryTable:100268': '{}' }, '100268'],
  ['none of two such users', { 'lumatraInquiryTable:100268': '{}', 'lumatraInquiryTable:100269': '{}' }, ''],
])('the username starts with %s', async (_, stored, expected) => {
  // Stored before the page opens, since it picks the starting name then. A number from a table key
  // counts only if it is the single one.
  for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, value);
  await openLoginPage();
  expect(field('username').value).toBe(expected);
});
