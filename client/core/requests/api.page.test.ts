/*
 * Runs the page's api against scripted replies and checks what goes out, how often and with which
 * headers, and what the caller and the shared state are left with. Before each test the clock is
 * faked and a page opened whose database is reached remotely, until a test puts lanConnection into
 * the state. Replies are used up in the order they were queued, so a reply left over shows that
 * nothing more was sent. Waits and time limits pass only when a test advances the clock.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { corePaths, headers, type User } from '../../../contract/core';
import { databasePaths } from '../../../contract/database';
import type { DatabaseReadContext, DatabaseReadGuard } from '../../database/services';
import { connectionErrorText } from '../connection-errors';
import {
  accessSession,
  json,
  lanHost,
  offline,
  openScriptedPage,
  refusal,
  type ScriptedServer,
  signIn,
  silence,
} from '../requests-under-test';
import { type OfflineClient, provide, services } from '../services';
import { state } from '../state';

const sessions = '/api/database-access/sessions';
/**
 * The base_url sends requests for the database to another host than the page's own, while
 * resource_id still names the scripted database.
 */
const lanConnection = { mode: 'lan', label: '', reason: '', base_url: lanHost, resource_id: '7' } as const;

let server: ScriptedServer;

beforeEach(() => {
  // Has to come before the page is opened, because the session's expiry is reckoned from Date.
  // With Date and the timeouts on one clock, advancing it also brings the expiry nearer.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  server = openScriptedPage();
});
afterEach(() => {
  // Besides fetch, unstubbing takes away the offline client and the phone's bridge that some tests
  // add.
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** Lets the waits between two sendings pass. */
async function afterWaits<T>(request: Promise<T>): Promise<T> {
  // Keeps a rejection during the wait from being reported as unhandled. The request itself is
  // still returned, so the caller sees the failure.
  request.catch(() => {});
  // Long enough for all three sendings of a read, with the waits between them.
  await vi.advanceTimersByTimeAsync(1550);
  return request;
}

/**
 * One id for each sending, in order; comparing them tells a repeated request from a new one.
 */
const requestIds = () => server.sent.map((request) => request.headers.get(headers.requestId));

describe('replies', () => {
  test('are null without a body, the reply itself for a file, and decoded when they are JSON', async () => {
    // A Response made from a string is text/plain by default, so only the last of the three
    // declares itself as JSON.
    server.answer('/api/a', new Response(null, { status: 204 }), new Response('xls'), json({ ok: 1 }));
    expect(await services.api('/api/a')).toBeNull();
    expect(await services.api('/api/a')).toBeInstanceOf(Response);
    expect(await services.api('/api/a')).toEqual({ ok: 1 });
  });

  test("that can't be read fail in Chinese", async () => {
    server.answer('/api/a', new Response('<html>', { headers: { 'Content-Type': 'application/json' } }));
    await expect(services.api('/api/a')).rejects.toThrow('服务器的回复无法读取');
  });

  test("that name the user are never another network's page", async () => {
    // Elsewhere a reply that isn't JSON is handed over as it is. For these two paths that would
    // let a network's own sign-in page, with status 200, pass for the user's data.
    for (const path of [corePaths.me, databasePaths.dashboard]) {
      server.answer(path, new Response('<html>', { headers: { 'Content-Type': 'text/html' } }));
      await expect(services.api(path)).rejects.toThrow('服务器的回复无法读取');
    }
  });

  test('tell their size to who asks, refusals too', async () => {
    const onBackupResponseBytes = vi.fn();
    // Bytes are counted, not characters: 砚 takes three in UTF-8 and its quotes two, which makes 5,
    // and the refusal's {} makes 2.
    server.answer('/api/a', json('砚'), json({}, 409));
    await services.api('/api/a', { onBackupResponseBytes });
    await services.api('/api/a', { onBackupResponseBytes }).catch(() => {});
    expect(onBackupResponseBytes.mock.calls).toEqual([[5], [2]]);
  });
});

describe('a gateway or network failure', () => {
  test('is overcome by sending a read up to three times, as one request', async () => {
    server.answer('/api/a', refusal(502), offline(), json(1));
    expect(await afterWaits(services.api('/api/a'))).toBe(1);
    expect(server.sent).toHaveLength(3);
    // All sendings carry the same id, so the server can recognise them as one request.
    expect(new Set(requestIds()).size).toBe(1);
  });

  test('under half a reply is one, too', async () => {
    const half = () => {
      // fetch has already succeeded with status 200 when this stream fails, so the error comes
      // from reading the body and not from sending.
      const body = new ReadableStream({
        start(stream) {
          stream.enqueue(new TextEncoder().encode('{"items":['));
          stream.error(new TypeError('network error'));
        },
      });
      return new Response(body, { headers: { 'Content-Type': 'application/json' } });
    };
    // The first read takes a half and the 1. The second takes two halves and gives up, and the
    // write takes one half and isn't repeated, which makes 2 + 2 + 1 = 5 sendings. The clock isn't
    // advanced here, so a broken body is asked for again without a wait.
    server.answer('/api/a', half(), json(1), half(), half(), half(), json(1));
    expect(await services.api('/api/a')).toBe(1);
    await expect(services.api('/api/a')).rejects.toThrow('连接请求失败');
    await expect(services.api('/api/a', { method: 'POST' })).rejects.toThrow('不知道是否已保存');
    expect(server.sent).toHaveLength(5);
  });

  test.each([
    ['a write', { method: 'POST' }],
    ['a read that wants none of it', { transientRetry: false }],
  ])('of %s is reported at once', async (_, options) => {
    // A second sending would get the 1 and succeed, so the 503 shows that there was none.
    server.answer('/api/a', refusal(503, '', ''), json(1));
    await expect(services.api('/api/a', options)).rejects.toMatchObject({ status: 503 });
    expect(server.sent).toHaveLength(1);
  });

  test('ends with a text for the user', async () => {
    // All three sendings fail, each with a different body: a gateway's page, JSON without a text,
    // and nothing. The user gets a sentence whichever it was.
    server.answer('/api/a', new Response('<html>', { status: 502 }), refusal(502), new Response('', { status: 502 }));
    await expect(afterWaits(services.api('/api/a'))).rejects.toThrow('商品数据库电脑暂时没有响应');
    // Nothing is queued for this path, so every sending fails as if there were no network.
    await expect(afterWaits(services.api('/api/b'))).rejects.toThrow('连接请求失败');
  });

  test('is no reason to send a request whose caller gave it up', async () => {
    const caller = new AbortController();
    server.answer('/api/a', refusal(502), json(1));
    const request = services.api('/api/a', { signal: caller.signal });
    // After 100 ms the 502 has arrived and the wait before the next sending is running; the abort
    // has to end that wait.
    await vi.advanceTimersByTimeAsync(100);
    caller.abort();
    await expect(afterWaits(request)).rejects.toMatchObject({ name: 'AbortError' });
    expect(server.sent).toHaveLength(1);
  });
});

describe('without a network', () => {
  const offlineClient = {
    isOffline: false,
    setOfflineMode: vi.fn((isOffline: boolean) => Object.assign(offlineClient, { isOffline })),
    cachedApi: vi.fn(async () => 'copy'),
    rememberAuthenticatedData: vi.fn(async () => false),
  };
  beforeEach(() => {
    vi.stubGlobal('LumatraOffline', offlineClient satisfies Partial<OfflineClient>);
    // The client is shared by the tests of this group, so the flag left by one would carry over to
    // the next.
    offlineClient.isOffline = false;
  });

  test('the device answers ordinary requests until the server replies again', async () => {
    // The 500 brings out the device's copy, the next reply ends offline mode, and with the queue
    // empty the third read falls back to the copy again.
    server.answer('/api/a', refusal(500), json('server'));
    expect(await services.api('/api/a')).toBe('copy');
    expect(offlineClient.isOffline).toBe(true);
    expect(await services.api('/api/a')).toBe('server');
    expect(offlineClient.isOffline).toBe(false);
    expect(await afterWaits(services.api('/api/a'))).toBe('copy');

    // Offline mode is still on from the step before. The connection is remote, so this reply came
    // by way of the page's own server and proves that it can be reached.
    server.answer('/api/pos-units', json([]));
    await services.api('/api/pos-units');
    expect(offlineClient.isOffline, 'the database was reached through the server').toBe(false);
  });

  test('the device says whose page it is while a dead line gives no answer, and the late answer ends that', async () => {
    // Holds the resolver of the request that arrived last. That is /api/a, so the question of
    // whose page it is never gets its answer.
    let reply = (_: Response): void => {};
    const late = () =>
      new Promise<Response>((resolve) => {
        reply = resolve;
      });
    server.answer(corePaths.me, late);
    server.answer('/api/a', late);
    const waiting = [services.api(corePaths.me), services.api('/api/a')] as const;
    // Five seconds are enough for the page to take its user from the device, while /api/a goes on
    // waiting.
    await vi.advanceTimersByTimeAsync(5000);
    expect(await waiting[0]).toBe('copy');
    expect(offlineClient.isOffline).toBe(true);
    reply(json('server'));
    expect(await waiting[1]).toBe('server');
    expect(offlineClient.isOffline).toBe(false);
  });

  test.each([
    ['/api/pos-products/779', {}],
    ['/api/catalog/products/search?q=a', {}],
    ['/api/database-access/grants', {}],
    ['/api/a', { connectionDetection: true }],
    ['/api/a', { productSaveScopeKey: 'scope' }],
  ])('%s with %o fails', async (path, options) => {
    // The device would have answered 'copy', so the rejection shows that its copy isn't used for
    // these paths and options. A product about to be edited, for instance, mustn't come from an
    // old copy.
    await expect(afterWaits(services.api(path, options))).rejects.toThrow('连接请求失败');
    expect(offlineClient.isOffline).toBe(false);
  });
});

describe('silence', () => {
  // Here setOfflineMode only records its calls and leaves isOffline false, so each request starts
  // as if the page were online.
  const offlineClient = {
    isOffline: false,
    setOfflineMode: vi.fn(),
    cachedApi: vi.fn(async (): Promise<unknown> => 'copy'),
    rememberAuthenticatedData: vi.fn(async () => false),
  };
  beforeEach(() => {
    vi.stubGlobal('LumatraOffline', offlineClient satisfies Partial<OfflineClient>);
    offlineClient.setOfflineMode.mockClear();
  });
  /** How the request ended, once so much time has passed. */
  async function after(ms: number, request: Promise<unknown>): Promise<unknown> {
    // Stays 'waiting' if the request hasn't settled. The request itself runs on, so a test can
    // pass the same one in again and look at it a little later.
    let outcome: unknown = 'waiting';
    request.then(
      (reply) => {
        outcome = reply;
      },
      (error: Error) => {
        outcome = connectionErrorText(error);
      },
    );
    await vi.advanceTimersByTimeAsync(ms);
    return outcome;
  }

  test('after a read has it asked again, and ends in time when that is met with silence as well', async () => {
    // The first read meets silence, is asked again within 8001 ms and gets 'second'. The next
    // meets silence twice and ends with the device's copy once its 30 seconds are over.
    server.answer('/api/a', silence, json('second'), silence, silence);
    expect(await after(8001, services.api('/api/a'))).toBe('second');
    expect(await after(30_001, services.api('/api/a'))).toBe('copy');
    expect(offlineClient.setOfflineMode).toHaveBeenLastCalledWith(true);
    server.answer('/api/a', silence, json('second'));
    // askedAgain has a silent read repeated even though transientRetry is off.
    expect(await after(8001, services.api('/api/a', { transientRetry: false, askedAgain: true }))).toBe('second');
  });

  test('during long work isn’t taken for a lost answer', async () => {
    server.answer('/api/a', silence, json(1));
    // The longer limit also puts off the second asking, which would otherwise come after about
    // eight seconds. connectionDetection keeps the device's copy out of it, so the timeout itself
    // reaches the caller.
    const request = services.api('/api/a', { answerLimitMs: 90_000, connectionDetection: true });
    expect(await after(89_999, request)).toBe('waiting');
    expect(await after(1, request)).toContain('连接请求超时');
    expect(server.sent).toHaveLength(1);
  });

  /** How a read ends that is met with silence while another is answered. */
  async function silentBesideOther(): Promise<unknown> {
    server.answer('/api/a', silence, silence);
    server.answer('/api/b', json(1));
    // Deliberately not awaited yet: the other read has to be answered while this one is still
    // waiting.
    const ended = after(30_001, services.api('/api/a'));
    await vi.advanceTimersByTimeAsync(0);
    await services.api('/api/b');
    return ended;
  }

  test('of one read says nothing about a server that answers others', async () => {
    // The copy is used for this one read, but the page doesn't go offline, because the server has
    // replied to /api/b in the meantime.
    expect(await silentBesideOther()).toBe('copy');
    expect(offlineClient.setOfflineMode).not.toHaveBeenCalled();
  });

  test('isn’t taken for an empty list where this device has kept none', async () => {
    // An empty list from the device may only mean that nothing was ever kept. Showing it would
    // tell the user that there are no entries, so the timeout is reported instead.
    offlineClient.cachedApi.mockResolvedValueOnce([]);
    expect(await silentBesideOther()).toContain('连接请求超时');
  });

  test('in the middle of an answer ends it like a broken line', async () => {
    const begun = () => {
      // The stream is neither closed nor broken, so fetch succeeds and it is the reading of the
      // body that hangs.
      const body = new ReadableStream({ start: (stream) => stream.enqueue(new TextEncoder().encode('{"items":[')) });
      return new Response(body, { headers: { 'Content-Type': 'application/json' } });
    };
    server.answer('/api/a', begun(), json('whole'));
    expect(await after(30_001, services.api('/api/a'))).toBe('whole');
  });

  // A large body gets more time, and a caller can lengthen the limit: 90,000 ms holds as given. A
  // caller can't shorten it for a change, so 1000 still means 30,000. With changesNothing the text
  // speaks of a timeout, since there is no save to be in doubt about.
  test.each([
    ['a change', {}, 30_000, '不知道是否已保存'],
    ['a question', { changesNothing: true }, 30_000, '连接请求超时'],
    ['a photo of two megabytes', { body: 'x'.repeat(2_000_000) }, 122_500, '不知道是否已保存'],
    ['a long calculation', { answerLimitMs: 90_000 }, 90_000, '不知道是否已保存'],
    ['an impatient caller’s change', { answerLimitMs: 1000 }, 30_000, '不知道是否已保存'],
  ])('after %s ends it, and nothing is sent twice', async (_, options, limitMs, told) => {
    server.answer('/api/a', silence, json(1));
    const request = services.api('/api/a', { method: 'POST', ...options });
    // Looked at one millisecond before the limit and again exactly at it, which pins the limit
    // from both sides.
    expect(await after(limitMs - 1, request)).toBe('waiting');
    expect(await after(1, request)).toContain(told);
    // The reply still in the queue would have gone to a second sending, which could have saved the
    // change twice.
    expect(server.sent).toHaveLength(1);
  });
});

describe('a missing sign-in', () => {
  test('sends the page to the sign-in', async () => {
    server.answer('/api/a', refusal(401));
    await expect(services.api('/api/a')).rejects.toMatchObject({ status: 401 });
    expect(services.openSignInPage).toHaveBeenCalledOnce();
  });

  test('at the database host says nothing about the server', async () => {
    // With this connection the request goes to the database host, whose 401 concerns its own
    // session and not the account's sign-in at the server.
    Object.assign(state, { databaseConnection: lanConnection, databaseAccessSession: accessSession() });
    server.answer('/api/pos-units', refusal(401, '', '无效'));
    await expect(services.api('/api/pos-units')).rejects.toThrow('无效');
    expect(services.openSignInPage).not.toHaveBeenCalled();
  });
});

describe('a refused read under rights that have changed', () => {
  test('is sent once more when the read guard says so', async () => {
    const sent: DatabaseReadContext = {
      android: true,
      accountId: '1',
      accountScope: 'first',
      resourceId: '7',
      hidden: false,
      pending: false,
      ready: true,
      session: state.databaseAccessSession,
      generation: 1,
    };
    // Agrees to the first attempt and declines once the options say that the read was already
    // retried; a guard that always agreed could keep a refused read going round.
    const recover = vi.fn<DatabaseReadGuard['recover']>(
      async (_sent, _url, options) => !options.databaseReadAuthorizationRetried,
    );
    provide({ databaseReadGuard: { applies: () => true, beforeRead: async () => sent, recover } });
    // The first read uses the refusal and the 1, the second uses both remaining refusals and
    // fails, so four requests go out.
    server.answer(
      '/api/pos-units',
      refusal(403, 'GRANT_STALE'),
      json(1),
      refusal(403, 'GRANT_STALE'),
      refusal(403, 'GRANT_STALE'),
    );
    expect(await services.api('/api/pos-units')).toBe(1);
    // Unlike a repeat after a network failure, this one gets an id of its own, since the first
    // request was answered.
    expect(new Set(requestIds()).size).toBe(2);
    // The guard gets back the very object it gave before the read, so it can compare the rights of
    // that moment with those of now.
    expect(recover.mock.calls[0]?.[0]).toBe(sent);
    await expect(services.api('/api/pos-units')).rejects.toMatchObject({ code: 'GRANT_STALE' });
    expect(server.sent).toHaveLength(4);
  });
});

describe('the access session', () => {
  // The code that calls for a new session depends on who refused: the database host and the server
  // each have their own.
  test.each([
    ['by the database host', lanConnection, false, 'LAN_SESSION_REJECTED'],
    ['by the server', { ...lanConnection, mode: 'remote', base_url: '' }, true, 'GRANT_STALE'],
  ])('that was refused %s is replaced once, and the read sent again', async (_, databaseConnection, remote, code) => {
    Object.assign(state, { databaseConnection, databaseAccessSession: accessSession({ remote }) });
    // One new session for each of the two reads below. A third request for a session would find
    // the queue empty.
    const replies = ['token-2', 'token-3'].map((access_token) => json(accessSession({ remote, access_token })));
    server.answer(sessions, ...replies);
    server.answer('/api/pos-units', refusal(403, code), json(1));
    expect(await services.api('/api/pos-units')).toBe(1);
    const tokens = server.to('/api/pos-units').map((request) => request.headers.get(headers.databaseAccess));
    expect(tokens).toEqual(['token-1', 'token-2']);

    // This read is refused, gets token-3 and is refused again. It then fails with the code rather
    // than asking for yet another session, which leaves two session requests in all.
    server.answer('/api/pos-units', refusal(403, code), refusal(403, code));
    await expect(services.api('/api/pos-units')).rejects.toMatchObject({ code });
    expect(server.to(sessions)).toHaveLength(2);
  });

  test('is replaced before it runs out, once for all who need it', async () => {
    const inSeconds = (seconds: number) => new Date(Date.now() + seconds * 1000).toISOString();
    // Fifty seconds are left, so the session is still valid but close enough to its end to be
    // replaced before use.
    const ending = { remote: true, expires_at: inSeconds(50) };
    state.databaseAccessSession = accessSession(ending);
    server.answer(sessions, json(accessSession({ remote: true, access_token: 'fresh', expires_at: inSeconds(3600) })));
    const paths = ['/api/pos-products/1', '/api/pos-products/2', '/api/account'];
    for (const path of paths) server.answer(path, json(1));
    // Sent together, so both product reads find the session ending at the same moment and have to
    // share one renewal. The account's request doesn't concern the database and carries no token.
    await Promise.all(paths.map((path) => services.api(path)));
    const tokens = paths.map((path) => server.to(path)[0]?.headers.get(headers.databaseAccess));
    expect(tokens).toEqual(['fresh', 'fresh', null]);
    expect(server.to(sessions)).toHaveLength(1);
  });
});

describe("on the store's network", () => {
  beforeEach(() => {
    Object.assign(state, { databaseConnection: lanConnection, databaseAccessSession: accessSession() });
  });

  test('a refused write is never repeated', async () => {
    // A repeat would get the 1 and succeed. The refused PATCH has to fail instead, with a single
    // request on the record.
    server.answer('/api/pos-products/1', refusal(403, 'LAN_SESSION_REJECTED'), json(1));
    await expect(services.api('/api/pos-products/1', { method: 'PATCH' })).rejects.toMatchObject({ status: 403 });
    expect(server.sent).toHaveLength(1);
  });

  test("a read isn't sent again for somebody who has signed in meanwhile", async () => {
    // The sign-in changes while the new session is being fetched. The session then belongs to
    // somebody else's request: the read isn't repeated and token-2 isn't kept.
    server.answer(sessions, () => {
      signIn('second');
      return json(accessSession({ access_token: 'token-2' }));
    });
    server.answer('/api/pos-units', refusal(403, 'LAN_SESSION_REJECTED'), json(1));
    await expect(services.api('/api/pos-units')).rejects.toThrow('已变化');
    expect(server.to('/api/pos-units')).toHaveLength(1);
    expect(state.databaseAccessSession?.access_token).toBe('token-1');
  });

  test('a read refused while the page went over to another way is sent again there', async () => {
    server.answer(
      '/api/pos-units',
      () => {
        // The connection changes while the read is on its way. Its refusal concerns the old way
        // only, so the read goes out again with token-2, which is already in the state, and no new
        // session is asked for.
        const databaseConnection = { ...lanConnection, mode: 'remote', base_url: '' };
        const databaseAccessSession = accessSession({ remote: true, access_token: 'token-2' });
        Object.assign(state, { databaseConnection, databaseAccessSession, connectionGeneration: 2 });
        return refusal(403, 'LAN_SESSION_REJECTED');
      },
      json(1),
    );
    expect(await services.api('/api/pos-units')).toBe(1);
    const tokens = server.to('/api/pos-units').map((request) => request.headers.get(headers.databaseAccess));
    expect(tokens).toEqual(['token-1', 'token-2']);
  });

  // The last column is the path that answers 403. For the categories and the till it is the
  // request for a session, so their own request never gets that far; printing is refused at its
  // own path.
  test.each([
    ['the categories', '/api/store/v1/catalog/categories?resource_id=7', 'GET', sessions],
    ['the till', '/api/outage-checkout/receipts', 'POST', sessions],
    ['printing', '/api/label-print/scope', 'GET', '/api/label-print/scope'],
  ])('products stay readable for whom the owner refuses %s over the internet', async (_, path, method, refused) => {
    server.answer(refused, refusal(403));
    await expect(services.api(path, { method })).rejects.toMatchObject({ status: 403 });
    expect(services.notifyDatabaseBackupDenial).not.toHaveBeenCalled();
    // The refusal covers the way over the internet only, so the connection on the store's network
    // and its session have to survive it.
    expect(state.databaseConnection?.mode).toBe('lan');
    expect(state.databaseAccessSession).not.toBeNull();
  });

  test("writes carry no secret of this page's own server", async () => {
    server.answer('/api/pos-products/1', json(1));
    server.answer('/api/account', json({}));
    await services.api('/api/pos-products/1', { method: 'PATCH' });
    await services.api('/api/account', { method: 'PATCH' });
    // The csrf value comes from the page's cookie and goes only to the page's own server; the
    // database host, asked under its full address, gets none.
    expect(server.sent.map((request) => [request.address, request.headers.get(headers.csrf)])).toEqual([
      [`${lanHost}/api/pos-products/1`, null],
      ['/api/account', 'first'],
    ]);
  });
});

describe('a refusal of the database', () => {
  // Queues a single refusal for each test; a second read needs an answer of its own.
  beforeEach(() => server.answer('/api/pos-units', refusal(403, 'PERMISSION_REQUIRED', '店主没有开放')));

  test('ends the session and says why there is no connection', async () => {
    await expect(services.api('/api/pos-units')).rejects.toThrow('店主没有开放');
    expect(state.databaseAccessSession).toBeNull();
    // The connection stays in the state as unavailable, with the refusal's text as its reason and
    // the same resource_id, so it is still known which database was refused.
    expect(state.databaseConnection).toMatchObject({ mode: 'unavailable', reason: '店主没有开放', resource_id: '7' });
    expect(services.findDatabaseAgain).toHaveBeenCalledOnce();
  });

  test('leaves a session alone that the caller wants kept, or that is already another', async () => {
    await services.api('/api/pos-units', { preserveDatabaseSessionOnForbidden: true }).catch(() => {});
    expect(state.databaseConnection?.mode).toBe('remote');
    // The session is replaced while the read is on its way. The refusal belongs to token-1 and
    // mustn't end token-2.
    server.answer('/api/pos-units', () => {
      state.databaseAccessSession = accessSession({ remote: true, access_token: 'token-2' });
      return refusal(403);
    });
    await services.api('/api/pos-units').catch(() => {});
    expect(state.databaseAccessSession?.access_token).toBe('token-2');
  });

  // The last column says whether the denial is passed on to the backup. Reads of products do that,
  // while changes, settings and reads whose caller expects a refusal leave the screen as it is.
  test.each([
    ['a read of the database', '/api/pos-units', {}, true],
    ['a list of the inquiry', '/api/catalog/products/search?q=a', {}, true],
    [
      'a read whose caller expects it',
      '/api/pos-products/1/sales',
      { preserveDatabaseSessionOnForbidden: true },
      false,
    ],
    ['a change', '/api/pos-products/1', { method: 'PATCH' }, false],
    ['a page of the settings', '/api/team/people', {}, false],
  ])('takes the products from the screen after %s: %s %o %s', async (_, path, options, takesProducts) => {
    // Replies are queued by path alone, so the query has to be cut off here.
    server.answer(path.split('?')[0] ?? '', refusal(403));
    await services.api(path, options).catch(() => {});
    expect(services.notifyDatabaseBackupDenial).toHaveBeenCalledTimes(takesProducts ? 1 : 0);
  });
});

describe('a checkout request', () => {
  const path = '/api/outage-checkout/receipts/r1/post';
  const post = { method: 'POST', json: {} };

  test('that is refused goes out once more under a fresh session', async () => {
    // Unlike an ordinary write, a refused posting is repeated: the first goes out with token-1, a
    // new session is fetched, and the second carries 'fresh'.
    server.answer(sessions, json(accessSession({ remote: true, access_token: 'fresh' })));
    server.answer(path, refusal(403), json({ posted: true }), refusal(403), refusal(403, 'FINAL'));
    expect(await services.api(path, post)).toEqual({ posted: true });
    expect(server.to(path).map((request) => request.headers.get(headers.databaseAccess))).toEqual(['token-1', 'fresh']);
  });

  test('is the same the second time, whatever has become of its record meanwhile', async () => {
    const record = { total: '12.50' };
    server.answer(sessions, json(accessSession({ remote: true, access_token: 'fresh' })));
    server.answer(
      path,
      () => {
        // The record changes after the first sending. The second must still say 12.50, so the body
        // has to be turned into text once, before anything goes out, and its headers kept along
        // with it.
        record.total = '0.00';
        return refusal(403);
      },
      json(null),
    );
    await services.api(path, { method: 'POST', headers: { 'Idempotency-Key': 'r1' }, json: record });
    const sent = server.to(path).map(({ body, headers }) => {
      return [body, headers.get('Content-Type'), headers.get('Idempotency-Key')];
    });
    expect(sent).toEqual(Array(2).fill(['{"total":"12.50"}', 'application/json', 'r1']));
  });

  test("isn't sent for another account than it was begun under", async () => {
    // A key that doesn't match the current scope is turned down before any sending.
    await expect(services.api(path, { ...post, postingScopeKey: 'other' })).rejects.toThrow('已变化');
    // Without a session one has to be fetched first, and during that fetch the account changes
    // from 1 to 2. The account is therefore compared again after the wait, and the session
    // obtained isn't kept for posting.
    state.databaseAccessSession = null;
    server.answer(sessions, () => {
      state.account = { id: '2' } as User;
      return json(accessSession({ remote: true }));
    });
    await expect(services.api(path, post)).rejects.toThrow();
    expect(server.to(path)).toHaveLength(0);
    expect(state.postingSession ?? null).toBeNull();
  });
});

describe('a request of the product editor', () => {
  test("isn't sent once the page works with other products", async () => {
    // The page's current key is 'scope', so 'old' belongs to products it no longer works with.
    await expect(services.api('/api/pos-products/1', { productSaveScopeKey: 'old' })).rejects.toThrow('已变化');
    // With no session at hand the write has to wait for one. The key changes during that wait, so
    // a comparison made only at the start would let the write through to the wrong products.
    Object.assign(state, { databaseConnection: lanConnection, databaseAccessSession: null });
    server.answer(sessions, () => {
      provide({ posProductMetadataCacheKey: () => 'new' });
      return json(accessSession());
    });
    const write = { method: 'PATCH', productSaveScopeKey: 'scope' };
    await expect(services.api('/api/pos-products/1', write)).rejects.toThrow('已变化');
    expect(server.to('/api/pos-products/1')).toHaveLength(0);
  });
});

describe('the store catalogue', () => {
  const path = '/api/store/v1/catalog/categories';

  // The database has to be named, has to be the connected one, and has to be the same in address
  // and body: a query with 7 and a body with 8 is turned down. A body that can't be parsed is too,
  // since it might name another.
  test.each([
    ['no database', path, undefined],
    ['another database', `${path}?resource_id=8`, undefined],
    ['two databases', `${path}?resource_id=7`, '{"resource_id":"8"}'],
    ["a body that can't be read", `${path}?resource_id=7`, 'x'],
  ])("isn't asked with %s", async (_, address, body) => {
    await expect(services.api(address, { method: 'POST', body })).rejects.toThrow('商品目录请求');
    // The check comes before any request, so not even a session is asked for.
    expect(server.sent).toHaveLength(0);
  });
});

describe('a write of the phone', () => {
  test('counts until it ends, however it ends', async () => {
    // The presence of this bridge is what makes the page count its writes as those of the phone.
    vi.stubGlobal('VarnoAndroid', { getProductBackupStatus: () => '' });
    const counts: (number | undefined)[] = [];
    server.answer('/api/a', () => {
      // Read while the write is on its way, which is when it has to be counted.
      counts.push(state.androidLanRecoveryWrites);
      return json(1);
    });
    // Three endings: a reply, a failed connection because the queue is empty, and a refusal before
    // sending because of the old key. Only the first reaches the reply function, hence the single
    // 1.
    await services.api('/api/a', { method: 'POST' });
    await services.api('/api/a', { method: 'POST' }).catch(() => {});
    await services.api('/api/a', { method: 'POST', productSaveScopeKey: 'old' }).catch(() => {});
    expect(counts).toEqual([1]);
    // Each ending has to take back its own count; one forgotten on a failure would leave the phone
    // with a write that seems never to finish.
    expect(state.androidLanRecoveryWrites).toBe(0);
  });
});

describe('a list of the inquiry', () => {
  const path = '/api/catalog/products/search';

  test("that fails shows at the database's status until one succeeds", async () => {
    // The failure is noted with its database and text, and the empty list that follows counts as a
    // success and clears it.
    server.answer(path, refusal(500, '', '读取失败'), json([]));
    await services.api(path).catch(() => {});
    expect(state.catalogReadFailure).toMatchObject({ resourceId: '7', message: '读取失败' });
    expect(services.promptDatabaseBackup).toHaveBeenCalledOnce();
    await services.api(path);
    expect(state.catalogReadFailure).toBeNull();
  });

  test.each([
    ['a quiet one fails for a moment', { quietCatalogRead: true }, refusal(500)],
    ['the caller gave it up', {}, () => Promise.reject(new DOMException('', 'AbortError'))],
    [
      'the page has another connection by now',
      {},
      () => {
        // The connection has moved on before the failure arrives, so the failure says nothing
        // about the one now in use.
        state.connectionGeneration = 5;
        return refusal(500);
      },
    ],
  ])('says nothing when %s', async (_, options, reply) => {
    server.answer(path, reply);
    await services.api(path, options).catch(() => {});
    // The field was deleted when the page was opened, so it is undefined if nothing was ever noted
    // and null if it was cleared; both count as no failure.
    expect(state.catalogReadFailure ?? null).toBeNull();
  });
});
