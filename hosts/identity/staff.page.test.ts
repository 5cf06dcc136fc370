/*
 * Drives the identity port through the channel that pages use, and checks which token goes with
 * each request and what the device still knows afterwards. The faked fetch logs path and token in
 * `asked`, while `refusal` and `isLineDown` make it fail. The staff record lives in localStorage,
 * which outlasts a port but is cleared between tests. Each test starts from a full sign-in.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type NativeIdentityChannel, openIdentityChannel } from '../../client/core/sign-in/native-identity';
import { staffPaths } from '../../contract/staff-page';
import { openIdentityPort } from './open';

/** What the server was asked, each with the token that came along. */
let asked: [path: string, token: string][];
let refusal: Response | undefined;
let isLineDown = false;
let app: NativeIdentityChannel;

const replies: Readonly<Record<string, object>> = {
  [staffPaths.activate]: { device_id: 'D1', store_id: 'S1', device_token: 'of-device' },
  [staffPaths.loginContext]: { people: [], login_revision: 'r1' },
  [staffPaths.login]: { token: 'of-session', operator_id: 'P1' },
  [staffPaths.resume]: { token: 'of-session', operator_id: 'P1' },
};

beforeEach(() => {
  localStorage.clear();
  asked = [];
  refusal = undefined;
  isLineDown = false;
  vi.spyOn(window, 'fetch').mockImplementation(async (address, request) => {
    // Thrown before the push, so a request without a line leaves no trace in `asked`.
    if (isLineDown) throw new TypeError('Failed to fetch');
    expect(request?.credentials).toBe('omit');
    asked.push([String(address), new Headers(request?.headers).get('authorization')?.replace('Bearer ', '') ?? '']);
    // A Response body can be read only once, so one `refusal` serves one request.
    return refusal ?? Response.json(replies[String(address)] ?? {});
  });
  app = openIdentityChannel(openIdentityPort());
});
afterEach(() => vi.restoreAllMocks());

const ask = (path: string): Promise<unknown> => app.call('identity.request', { path, body: {} });
const account = '6001000001';

async function signIn(): Promise<unknown[]> {
  const typed = { account, password: 'asado-de-tira', confirmation: 'asado-de-tira', code: 'ABCD1234' };
  // The order matters: activation stores the device token that the next two requests carry, and
  // login stores the session token.
  return [await app.call('identity.activate', typed), await ask(staffPaths.loginContext), await ask(staffPaths.login)];
}

test('the page gets no token that would open anything, also after a reload', async () => {
  const told = await signIn();
  // A second port over the same storage stands for the reloaded page.
  const afterReload = openIdentityChannel(openIdentityPort());
  expect(await afterReload.call('identity.restore')).toEqual({
    ...{ can_restore: true, can_resume: true },
    ...{ account, mode: 'restore' },
  });
  // Resuming makes two requests, the session's and then the login context's, hence two entries in
  // the list below.
  told.push(await afterReload.call('identity.resume'), await ask(staffPaths.lookup));
  expect(JSON.stringify(told)).not.toMatch(/of-(device|session)/);
  // The page sees a random token in place of the real one, enough to tell that a session exists.
  expect(told[2]).toEqual({ token: expect.stringMatching(/./), operator_id: 'P1' });
  expect(asked).toEqual([
    [staffPaths.activate, ''],
    [staffPaths.loginContext, 'of-device'],
    [staffPaths.login, 'of-device'],
    [staffPaths.resume, 'of-session'],
    [staffPaths.loginContext, 'of-device'],
    [staffPaths.lookup, 'of-session'],
  ]);
});

// Locking empties only the session token, so the device token and account remain. The other two
// remove the whole record, and restore() falls back to the blank one.
test.each([
  ['lock', { can_restore: true, account, mode: 'restore', can_resume: false }],
  ['switch', { can_restore: false, account: '', mode: 'activate', can_resume: false }],
  ['logout', { can_restore: false, account: '', mode: 'activate', can_resume: false }],
])('after “%s” nobody goes on with the session, even without a line', async (ending, identity) => {
  await signIn();
  isLineDown = true;
  // The record is changed before the request goes out, so the rejection can't undo it.
  await expect(ask(staffPaths.session + ending)).rejects.toThrow('连接请求失败');
  expect(await app.call('identity.restore')).toEqual(identity);
});

test('who has left doesn’t come back by an answer that was still on its way', async () => {
  await signIn();
  // Deliberately not awaited: it has already taken its token when logout removes the record. Only
  // a login reply writes a token, so this late one can't recreate the record.
  const reading = ask(staffPaths.resume);
  await ask(`${staffPaths.session}logout`);
  await reading;
  expect(await app.call('identity.restore')).toMatchObject({ can_restore: false, can_resume: false });
});

test('a session that is over asks for the password again', async () => {
  await signIn();
  // A 401 clears the session token only if it is still the one that was sent; the device token
  // stays, so the mode remains 'restore'.
  refusal = Response.json({ detail: '登录已过期，请重新登录。' }, { status: 401 });
  await expect(ask(staffPaths.lookup)).rejects.toThrow('登录已过期');
  expect(await app.call('identity.restore')).toMatchObject({ mode: 'restore', can_resume: false });
});

// The first two fail the required path prefix, the third has dots, which the pattern doesn't
// allow, and the last is an entrance with its own operation.
test.each([
  '/api/account',
  'https://example.com/api/employee/products/lookup',
  '/api/employee/../account',
  staffPaths.signIn,
])('the page can’t send the person’s token to %s', async (path) => {
  await signIn();
  const before = asked.length;
  await expect(ask(path)).rejects.toThrow('不能从这里发送此请求');
  // Still the three requests of the sign-in: the path is refused before any fetch.
  expect(asked).toHaveLength(before);
});
