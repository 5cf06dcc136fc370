/*
 * Runs the session rules against a page with scripted server answers and checks both what was sent
 * and what stayed in `state`. Replies listed for one address are used up in order, one per
 * request, so the order in a list is part of the test. Ordinary reads enter through
 * `services.api`, which obtains the page's session on the way, while catalogue and checkout
 * sessions are asked for directly and a withdrawal arrives as a document event. The page, its
 * state and its server are set up anew before each test.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import {
  accessSession,
  json,
  lanHost,
  offline,
  openScriptedPage,
  refusal,
  type ScriptedServer,
  signIn,
} from '../requests-under-test';
import { provide, services } from '../services';
import { state } from '../state';
import { catalogDatabaseSession, sessionServes } from './access-session';

const sessions = '/api/database-access/sessions';

let server: ScriptedServer;

beforeEach(() => {
  // The database lies on another host of the store network and no session is present, so the first
  // read has to ask for one before it can go out.
  server = openScriptedPage({
    databaseConnection: { mode: 'lan', label: '', reason: '', base_url: lanHost, resource_id: '7' },
    databaseAccessSession: null,
  });
});
afterEach(() => vi.unstubAllGlobals());

test('a session is used up to its last minute, and only for its own database and way', () => {
  const now = Date.now();
  // With 61 seconds left the session serves, as the reserve is 60. One second later exactly 60
  // remain, and the comparison is strict, so it no longer does.
  const session = accessSession({ expires_at: new Date(now + 61_000).toISOString() });
  const lan = { resourceId: '7', remote: false };
  expect(sessionServes(session, lan, now)).toBe(true);
  expect(sessionServes(session, lan, now + 1000)).toBe(false);
  expect(sessionServes(session, { ...lan, remote: true }, now)).toBe(false);
  expect(sessionServes(session, { ...lan, resourceId: '8' }, now)).toBe(false);
  // An unreadable date parses to NaN, and no comparison with NaN is true, so such a session counts
  // as expired.
  expect(sessionServes({ ...session, expires_at: 'soon' }, lan, now)).toBe(false);
  // Here the ids do match, both being empty text; what refuses the missing session is that its
  // `remote` is undefined and not false.
  expect(sessionServes(null, { ...lan, resourceId: '' }, now)).toBe(false);
});

describe('reads on the store network', () => {
  // Settled results let a test see the outcome of both reads, where `Promise.all` would stop at
  // the first failure.
  const both = () => Promise.allSettled([services.api('/api/pos-units'), services.api('/api/pos-categories')]);

  test('that begin together ask for one session', async () => {
    server.answer(sessions, json(accessSession()));
    server.answer('/api/pos-units', json(1));
    server.answer('/api/pos-categories', json(2));
    expect(await both()).toMatchObject([{ value: 1 }, { value: 2 }]);
    expect(server.to(sessions)).toHaveLength(1);
    expect(JSON.parse(server.to(sessions)[0]?.body ?? '')).toEqual({ resource_id: '7', remote: false });
  });

  test('all fail when somebody else signs in before the session is there', async () => {
    server.answer(sessions, () => {
      // The sign-in changes while the reply is under way, so the session is dropped before it is
      // remembered. The single request sent is the one for the session: neither read leaves the
      // page.
      signIn('second');
      return json(accessSession());
    });
    expect(await both()).toMatchObject([{ status: 'rejected' }, { status: 'rejected' }]);
    expect(server.sent).toHaveLength(1);
    expect(state.databaseAccessSession).toBeNull();
  });

  test('take the way that counts when the page has only connected anew', async () => {
    const connectAnew = () => {
      // A new generation makes the first session outdated on arrival, although the account is the
      // same. Both reads still succeed, and share the second session.
      state.connectionGeneration = 1 + (state.connectionGeneration ?? 0);
      return json(accessSession());
    };
    server.answer(sessions, connectAnew, json(accessSession()));
    server.answer('/api/pos-units', json(1));
    server.answer('/api/pos-categories', json(2));
    expect(await both()).toMatchObject([{ value: 1 }, { value: 2 }]);
    expect(server.to(sessions)).toHaveLength(2);
  });

  test('ask again after a session was refused or useless', async () => {
    // Each read uses up one reply: a refusal, a session for database 8 where 7 was wanted, then a
    // good one. A failure must not be kept for the next caller.
    server.answer(sessions, refusal(403), json(accessSession({ resource_id: '8' })), json(accessSession()));
    server.answer('/api/pos-units', json(1));
    await expect(services.api('/api/pos-units')).rejects.toMatchObject({ status: 403 });
    await expect(services.api('/api/pos-units')).rejects.toThrow('授权无效');
    expect(await services.api('/api/pos-units')).toBe(1);
  });
});

test('the store catalogue gets a session of its own, which the page does not keep', async () => {
  const remote = accessSession({ remote: true, access_token: 'catalogue' });
  server.answer(sessions, json(remote));
  expect(await Promise.all([catalogDatabaseSession('7'), catalogDatabaseSession('7')])).toEqual([remote, remote]);
  expect(server.sent).toHaveLength(1);
  expect(state.databaseAccessSession).toBeNull();
  // Database 8 isn't the connected one, so this is refused before anything is sent.
  await expect(catalogDatabaseSession('8')).rejects.toThrow('已变化');
});

describe('the checkout', () => {
  test('keeps its session until a fresh one is asked for', async () => {
    const session = (token: string) => json(accessSession({ remote: true, access_token: token }));
    server.answer(sessions, session('one'), session('two'));
    const tokens = async (force?: boolean) => (await services.mobilePostingAuthorization(force)).access_token;
    // The second call joins the request of the first; the next one finds the session kept in
    // `state.postingSession`.
    expect(await Promise.all([tokens(), tokens()])).toEqual(['one', 'one']);
    expect(await tokens()).toBe('one');
    // Force skips both the kept session and a running request, and its result replaces the kept
    // one, as the last call shows.
    expect(await tokens(true)).toBe('two');
    expect(await tokens()).toBe('two');
  });

  test('gets its session although one connection breaks', async () => {
    // A broken connection is tried once more at once, so the caller never sees the first failure.
    server.answer(sessions, offline(), json(accessSession({ remote: true })));
    expect(await services.mobilePostingAuthorization()).toMatchObject({ remote: true });
  });

  test('says that it is in the shop, where its device may do more', async () => {
    server.answer(sessions, json(accessSession({ remote: true })), json(accessSession({ remote: true })));
    for (const mode of ['remote', 'lan'] as const) {
      state.databaseConnection = { mode, resource_id: '7', label: '', reason: '' };
      // Forced, because the key doesn't contain the connection mode: the session of the first
      // round would serve the second, and nothing would be sent.
      await services.mobilePostingAuthorization(true);
    }
    expect(server.to(sessions).map(({ body }) => JSON.parse(body ?? '').in_store)).toEqual([undefined, true]);
  });

  test('needs a database and an account', () => {
    state.account = null;
    expect(() => services.mobilePostingAuthorizationContext()).toThrow('账号');
    // The account is still missing here, but the database is checked first, so its message wins.
    provide({ selectedDatabaseResource: () => null });
    expect(() => services.mobilePostingAuthorizationContext()).toThrow('数据库');
  });
});

describe('a device whose access was withdrawn', () => {
  const revoke = () => document.dispatchEvent(new Event('lumatra-database-access-revoked'));

  test('forgets the database and looks for what is left to the account', async () => {
    localStorage.setItem('lumatraSelectedDatabaseResource', '7');
    // It has to return a promise, since the caller attaches a `catch` to the result.
    const lockOfflineLease = vi.fn(async () => {});
    vi.stubGlobal('LumatraOffline', { lockOfflineLease });
    document.body.innerHTML = '<dialog open>$ 1.200</dialog>';
    const loadDatabaseAccess = vi.fn(async () => null);
    provide({ loadDatabaseAccess });
    // No wait is needed: dispatching runs the listener at once, and everything up to and including
    // the call of `loadDatabaseAccess` happens before its first `await`.
    revoke();
    expect(document.querySelector('dialog[open]')).toBeNull();
    expect(lockOfflineLease).toHaveBeenCalledOnce();
    expect(state).toMatchObject({ databaseAccess: null, databaseConnection: { mode: 'unavailable' } });
    expect(localStorage.getItem('lumatraSelectedDatabaseResource')).toBeNull();
    expect(loadDatabaseAccess).toHaveBeenCalledWith({ force: true, trigger: 'access-revoked' });
  });

  test('says why when nothing can be looked up', async () => {
    const notice = vi.fn();
    provide({ notice, loadDatabaseAccess: () => Promise.reject(new Error('没有网络')) });
    revoke();
    // The notice follows only after the lookup has rejected, and the listener hands out no
    // promise, so the test has to poll. The error's own text is preferred to the general one about
    // the withdrawal.
    await vi.waitFor(() => expect(notice).toHaveBeenCalledWith('没有网络', true));
    expect(state.databaseConnection?.mode).toBe('unavailable');
  });
});
