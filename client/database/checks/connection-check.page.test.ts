/*
 * Runs the database connection check against a scripted server and store host on a simulated
 * clock, and looks at the resulting connection, the requests sent and the notices given. Each test
 * opens a page, bends the script where needed, starts a check and moves the clock forward until it
 * is over. The groups cover a cold start, a connection that is already settled, and the computer
 * that holds the store's database. Expectations on the connection use toMatchObject, so fields
 * that aren't named are left open.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import type { DatabaseResource } from '../../../contract/database';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { leavePage, openPageAt, ScriptedStore, startUp } from '../connection-under-test';
import { storeDatabase, storeOwner } from '../records-under-test';

// Every test opens its own page and must leave it, or its state and stubs would reach into the
// next.
afterEach(leavePage);

const accessRead = 'GET /api/database-access';
const sessionRequest = 'POST /api/database-access/sessions';
/**
 * The body is part of the recorded request, so the remote and the local session can be counted
 * apart although they go to the same path.
 */
const remoteSession = `${sessionRequest} {"resource_id":"7","remote":true}`;
const lanSession = `${sessionRequest} {"resource_id":"7","remote":false}`;

/**
 * The change is applied once the page is open but before the test starts a check, so the first
 * request already meets the altered script.
 */
function open(change: (store: ScriptedStore) => void = () => {}, android = false): ScriptedStore {
  const store = new ScriptedStore();
  openPageAt(store, android);
  change(store);
  return store;
}

describe('from a cold start', () => {
  it('decides once, however many features ask, and then has nothing left to wait for', async () => {
    const store = open();
    const connected = vi.fn();
    window.addEventListener('varno:catalog-connected', connected);
    // The four calls are started together and not awaited yet: the clock stands still until the
    // test moves it, and awaiting here would never end.
    const answers = Promise.all(
      (['app-start', 'checkout-open', 'inquiry-search', 'account-open'] as const).map((trigger) =>
        services.loadDatabaseAccess({ trigger, force: true }),
      ),
    );
    await vi.advanceTimersByTimeAsync(30_000);
    // The set has a single member only if all four callers were given the very same object, and
    // that must be the one in the state.
    expect(new Set(await answers)).toEqual(new Set([state.databaseAccess]));
    expect(state.databaseConnection).toMatchObject({ mode: 'lan', base_url: 'http://192.168.1.20:3001' });
    expect(services.databaseConnectionReadyForReuse()).toBe(true);
    // One reading of the list and one session of each kind serve all four callers. The remote
    // session is asked for even though the connection ends up local.
    expect([accessRead, remoteSession, lanSession].map((request) => store.count(request))).toEqual([1, 1, 1]);
    expect(services.renderDatabaseAccess).toHaveBeenCalledOnce();
    expect(connected).toHaveBeenCalledOnce();
    expect(services.notice).not.toHaveBeenCalled();
    // Undefined means that no detection is left running for a later caller to wait for.
    expect(services.databaseDetection.whenSettled()).toBeUndefined();
    window.removeEventListener('varno:catalog-connected', connected);
  });

  it('lets requests that are already on the new way share its session', async () => {
    const store = open();
    const check = services.loadDatabaseAccess({ trigger: 'app-start', force: true });
    // Moves on by single milliseconds to stop as soon as the local way is in place, without first
    // awaiting the check. A larger step could run past that moment.
    while (state.databaseConnection?.mode !== 'lan') await vi.advanceTimersByTimeAsync(1);
    const read = services.api('/api/pos-categories');
    await vi.advanceTimersByTimeAsync(1000);
    await Promise.all([check, read]);
    // The read went to the store's host and not to the server, and it didn't ask for a second
    // local session.
    expect([store.count(lanSession), store.count('http://192.168.1.20:3001 GET /api/pos-categories')]).toEqual([1, 1]);
  });

  const remoteReason = '当前网络中没有找到数据库电脑，正通过互联网连接';
  // Each case holds a title, a change to the script and the fields that the connection must show
  // in the end.
  const cases: [string, (store: ScriptedStore) => void, object][] = [
    [
      'goes through the server when the host answers only after four seconds',
      ({ host }) => {
        // Only the host is slow; the server answers as usual, so the way through the internet
        // stays open.
        host.delayMs = 4000;
      },
      { mode: 'remote', reason: remoteReason },
    ],
    [
      'goes through the server when another shop answers at the address',
      ({ host }) => {
        // The host answers in time but names database 99, while the session is for 7. An answer at
        // the right address isn't enough; the identity must match as well.
        host.resourceId = '99';
      },
      { mode: 'remote', reason: remoteReason },
    ],
    [
      'asks a host again that is still starting',
      ({ host }) => {
        // The host is up but not ready for the first 300 ms of the simulated clock. A check that
        // took its first answer as final would not end up local.
        host.isReady = false;
        setTimeout(() => {
          host.isReady = true;
        }, 300);
      },
      { mode: 'lan' },
    ],
    [
      'says what to do when only the store network would serve',
      (store) => {
        // The host is down and the granted scopes allow reading over the local network only. Going
        // through the internet is thus no way out, and the result is unavailable instead of
        // remote.
        store.host.isUp = false;
        const scopes = { lan_read: true, lan_write: false, remote_read: false, remote_write: false, lan_access: true };
        store.access.resources = [
          storeDatabase({ is_owner: false, access_status: 'active', granted_access_scopes: scopes }),
        ];
      },
      {
        mode: 'unavailable',
        reason: '暂时无法连接商品数据库电脑，请确认电脑柏砚已启动后重试；也可使用本机备份',
      },
    ],
    [
      "shows the server's own words when it refuses a session",
      (store) => {
        // The text of the refusal must arrive unchanged as the reason, and the connection still
        // names the database concerned.
        store.sessionRefusal = '店主已停用此设备';
      },
      { mode: 'unavailable', reason: '店主已停用此设备', resource_id: '7' },
    ],
    [
      'says so when there is no database yet',
      (store) => {
        // An empty list is an answer and not a failure: the check ends normally, with a label of
        // its own.
        store.access.resources = [];
      },
      { mode: 'unavailable', label: '还没有商品数据库' },
    ],
  ];
  it.each(cases)('%s', async (_title, change, expected) => {
    open(change);
    await startUp();
    expect(state.databaseConnection).toMatchObject(expected);
    expect(state.databaseDetectionPending).toBe(false);
    // The expected number of offers follows from the outcome: a backup is offered exactly once
    // when the connection is unavailable, and not at all when a way was found.
    const offersBackup = state.databaseConnection?.mode === 'unavailable';
    expect(services.promptDatabaseBackup).toHaveBeenCalledTimes(offersBackup ? 1 : 0);
  });

  it('gives up on a server that never answers', async () => {
    open((store) => {
      // An infinite delay stands for a server that keeps silent, as opposed to one that refuses.
      // Only the check's own time limit can end this.
      store.serverDelayMs = Number.POSITIVE_INFINITY;
    });
    const check = services.loadDatabaseAccess({ trigger: 'app-start' });
    // The expectation is attached before the clock moves. Otherwise the check would reject during
    // the advance with nobody handling it, and the run would report an unhandled rejection.
    const failure = expect(check).rejects.toMatchObject({ code: 'DB_DETECTION_TIMEOUT' });
    await vi.advanceTimersByTimeAsync(12_000);
    await failure;
    expect(state.databaseConnection).toMatchObject({ mode: 'unavailable', label: '数据库连接失败' });
    // The pending mark must be cleared on failure too, or the page would go on as if a check were
    // running.
    expect(state.databaseDetectionPending).toBe(false);
    expect(services.databaseConnectionTrace.history()[0]).toMatchObject({
      trigger: 'app-start',
      result: 'failed',
      failure_steps: ['database-access'],
    });
  });

  // The last number is how many backup offers are expected after eight seconds. A line that takes
  // 7000 ms has still answered within that time and gets none; a dead one gets its offer by then,
  // without the twelve seconds granted in the test above.
  it.each([
    ['is dead', Number.POSITIVE_INFINITY, 1],
    ['is slow', 7000, 0],
  ])('on a page that has met with silence before a copy is offered soon if the line %s', async (_, delayMs, offers) => {
    open().serverDelayMs = delayMs;
    const offline = { isOffline: true, setOfflineMode: () => {}, rememberAuthenticatedData: async () => false };
    vi.stubGlobal('LumatraOffline', offline);
    // The outcome of the check isn't examined here; the empty catch only keeps a failed one from
    // counting as an unhandled rejection.
    services.loadDatabaseAccess({ trigger: 'app-start' }).catch(() => {});
    await vi.advanceTimersByTimeAsync(8000);
    expect(services.promptDatabaseBackup).toHaveBeenCalledTimes(offers);
  });

  it('remembers which of two databases was chosen last', async () => {
    const store = open();
    store.access.resources = [storeDatabase(), storeDatabase({ id: '8', lan_url: '' })];
    localStorage.setItem('lumatraSelectedDatabaseResource', '8');
    // The stored id alone selects nothing: until the list of databases has been read there is no
    // record to go with it.
    expect(services.selectedDatabaseResource()).toBeNull();
    await startUp();
    // Database 8 has no local address, so arriving at it also shows in the mode, which is remote.
    expect(state.databaseConnection).toMatchObject({ mode: 'remote', resource_id: '8' });
  });

  it('finds each account where it was itself, whoever has used the device since', async () => {
    const store = open();
    const [first, second] = [storeDatabase(), storeDatabase({ id: '8', lan_url: '' })];
    // Switches the account and the list it is offered, runs a whole check and answers which
    // database it ended on.
    const useAs = async (id: string, ...resources: DatabaseResource[]): Promise<unknown> => {
      state.account = { ...storeOwner, id };
      store.access.resources = resources;
      await startUp();
      return state.databaseConnection?.resource_id;
    };
    expect(await useAs('1', first, second)).toBe('7');
    expect(await useAs('2', second)).toBe('8');
    // Account 2 has just worked with 8, which account 1 is offered as well. Account 1 must still
    // come back to its own 7.
    expect(await useAs('1', first, second)).toBe('7');
    await useAs('2', second);
    // The page that sets up a database hands it over so.
    localStorage.setItem('lumatraSelectedDatabaseResource', '9');
    // An id that was written into the storage directly takes precedence over what the account used
    // before: account 1 was last on 7 and now lands on 9.
    expect(await useAs('1', first, second, storeDatabase({ id: '9', lan_url: '' }))).toBe('9');
  });
});

describe('a settled connection', () => {
  it('is reused: neither a settings panel nor a search sends anything', async () => {
    const store = open();
    await startUp();
    // The number of requests sent so far is the measure: none of the three calls below passes
    // force, and the number must not grow.
    const before = store.sent.length;
    await services.ensureInquiryDatabaseAccess();
    await services.loadDatabaseAccess();
    await services.loadDatabaseAccess({ trigger: 'settings-navigation' });
    expect(store.sent).toHaveLength(before);
  });

  it('follows the host to its new address, and says when the way changed', async () => {
    const store = open();
    await startUp();
    // With the host down the second check falls back to the internet, which is the first of the
    // two changes that are announced.
    store.host.isUp = false;
    await startUp();
    expect(services.notice).toHaveBeenLastCalledWith('已切换为外网远程');
    store.host.isUp = true;
    store.host.origin = 'http://192.168.1.35:3001';
    // The listed address carries port 3009, yet the expected base_url below has 3001, where the
    // host really answers. The check can't simply take over the listed port.
    store.access.resources = [storeDatabase({ lan_urls: ['http://192.168.1.35:3009'] })];
    await startUp();
    expect(state.databaseConnection).toMatchObject({ mode: 'lan', base_url: 'http://192.168.1.35:3001' });
    expect(services.notice).toHaveBeenLastCalledWith('已切换为局域网内');
    // Two notices for three checks: the first connection of the page isn't announced as a change.
    expect(services.notice).toHaveBeenCalledTimes(2);
  });

  it('takes back why there was none', async () => {
    const store = open();
    const dismiss = vi.fn();
    vi.stubGlobal('VarnoSaveResultNotices', { dismiss });
    store.access.resources = [];
    await startUp();
    const reason = state.databaseConnection?.reason;
    expect(dismiss).not.toHaveBeenCalled();
    store.access.resources = [storeDatabase()];
    await startUp();
    // The dismissal names the very reason that the failed check had given, and it happens once,
    // after a database has been found.
    expect(dismiss.mock.calls).toEqual([[reason]]);
  });

  it('gives way to the database that is chosen while a check runs', async () => {
    const store = open();
    store.access.resources = [storeDatabase(), storeDatabase({ id: '8', name: '二店', lan_url: '' })];
    await startUp();
    const old = services.loadDatabaseAccess({ trigger: 'online', force: true });
    // Five milliseconds leave the forced check in the middle of its work, so the choice that
    // follows really overtakes it.
    await vi.advanceTimersByTimeAsync(5);
    const chosen = services.selectDatabaseResource('8');
    await vi.advanceTimersByTimeAsync(30_000);
    // The overtaken check resolves with undefined and doesn't reject, so its caller sees no error.
    // The session and the single notice below belong to database 8 alone.
    await expect(old).resolves.toBeUndefined();
    await expect(chosen).resolves.toMatchObject({ mode: 'remote', resource_id: '8' });
    expect(state.databaseAccessSession?.resource_id).toBe('8');
    expect(services.notice).toHaveBeenCalledExactlyOnceWith('已连接“二店”：外网远程');
  });

  it('reads the list of databases after all when one is chosen before it has arrived', async () => {
    open();
    // Unlike in the test before, no check has been completed here, so the choice of 7 is made
    // while the list is still on its way.
    services.loadDatabaseAccess({ trigger: 'app-start', force: true });
    await vi.advanceTimersByTimeAsync(5);
    const chosen = services.selectDatabaseResource('7');
    await vi.advanceTimersByTimeAsync(30_000);
    await expect(chosen).resolves.toMatchObject({ mode: 'lan', resource_id: '7' });
  });
});

describe('on the store computer', () => {
  it('the database of the page itself needs neither a search nor a session', async () => {
    const store = open();
    // The local id equals that of the store's database, which marks the chosen database as the one
    // kept by this page's own computer. The connection then points to the page's own origin.
    Object.assign(store.access, { local_resource_id: '7', local_store_access: true, is_store_computer: true });
    await startUp();
    expect(state.databaseConnection).toMatchObject({ mode: 'lan', base_url: location.origin });
    expect(state.databaseAccessSession).toBeNull();
    expect(services.databaseConnectionReadyForReuse()).toBe(true);
    // Requests to the host are recorded with their origin in front, so the count for http covers
    // any search for it on the local network.
    expect([store.count(sessionRequest), store.count('http')]).toEqual([0, 0]);
  });

  it.each([
    [true, 'local'],
    [false, 'unavailable'],
  ])('the older software serves the inquiry while its database is connected (%s)', async (isOnline, mode) => {
    const store = open();
    store.access.is_store_computer = true;
    // Only connection_online differs between the two runs; the software is configured and enabled
    // in both. That field alone must decide between local and unavailable.
    store.access.local_legacy_connection = {
      store_id: '5',
      configured: true,
      enabled: true,
      connection_online: isOnline,
      connection_checked_at: null,
      last_completed_at: null,
      last_row_count: 0,
      last_error: null,
      status: 'completed',
      processed: 0,
      total: 0,
      message: '',
      error: '',
    };
    await startUp();
    expect(state.databaseConnection?.mode).toBe(mode);
    expect(services.databaseConnectionReadyForReuse()).toBe(isOnline);
    expect(services.canUseSelectedDatabaseRead()).toBe(isOnline);
    if (isOnline) await services.ensureInquiryDatabaseAccess();
    // Even after the inquiry has asked for access, the list has been read just once and the local
    // network hasn't been searched.
    expect([store.count(accessRead), store.count('http')]).toEqual([1, 0]);
  });
});
