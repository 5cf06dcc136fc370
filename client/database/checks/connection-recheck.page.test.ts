/*
 * Drives a started page through losses of network, host, server and stream, and counts which
 * requests it makes to find its connection again. Before each test a fresh scripted store is
 * opened and start-up reads the database list once, so the counts begin at one. Tests then change
 * the store, send browser events through `stream` and `show`, and move the timers forward by hand.
 * What they compare is the number of list reads (full checks), the number of cheaper host
 * questions, and the mode in `state`.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { leavePage, openPageAt, ScriptedStore, startUp } from '../connection-under-test';
import { overview, storeDatabase } from '../records-under-test';

let store: ScriptedStore;
let visibility: DocumentVisibilityState = 'visible';
/**
 * Requests to paths below the list, such as the host question on the next line, are subtracted, so
 * that only reads of the list itself remain.
 */
const accessReads = () => store.count('GET /api/database-access') - store.count('GET /api/database-access/');
const hostQuestions = () => store.count('GET /api/database-access/connections/7');

beforeEach(async () => {
  visibility = 'visible';
  // The getter looks at the variable each time it is asked, so `show` can change the answer in the
  // middle of a test.
  vi.spyOn(document, 'visibilityState', 'get').mockImplementation(() => visibility);
  vi.stubGlobal('VarnoDatabaseFeedback', { render: vi.fn(), open: vi.fn(), networkState: () => network });
  store = new ScriptedStore();
  openPageAt(store);
  await startUp();
});
afterEach(() => {
  leavePage();
  vi.restoreAllMocks();
});

let network = { transport: 'wifi', ssid: 'Tienda' };

function stream(connected: boolean, resourceId = '7'): void {
  window.dispatchEvent(new CustomEvent('varno-database-stream', { detail: { resourceId, connected } }));
}

function show(next: DocumentVisibilityState): void {
  visibility = next;
  document.dispatchEvent(new Event('visibilitychange'));
}

it('waits until the network is quiet, then checks once', async () => {
  window.dispatchEvent(new Event('offline'));
  await vi.advanceTimersByTimeAsync(200);
  window.dispatchEvent(new Event('online'));
  // The page counts as pending from the event on, although the check itself still waits for quiet.
  expect(state.databaseDetectionPending).toBe(true);
  await vi.advanceTimersByTimeAsync(699);
  // This one read is that of start-up: 699 ms after the event no new check has begun.
  expect(accessReads()).toBe(1);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(accessReads()).toBe(2);
  expect(services.databaseConnectionTrace.history()[0]?.trigger).toBe('online');
  expect(services.databaseConnectionReadyForReuse()).toBe(true);
});

it('asks the host when the change stream stays away, and finds another way when the host is gone', async () => {
  stream(true);
  // News about database 8 must not count against the connection to database 7.
  stream(false, '8');
  stream(false);
  await vi.advanceTimersByTimeAsync(1000);
  // The stream is back after one second, which is soon enough that the host is never asked.
  stream(true);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(hostQuestions()).toBe(0);

  store.host.isUp = false;
  stream(false);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(hostQuestions()).toBe(1);
  expect(state.databaseConnection?.mode).toBe('remote');
  expect(services.databaseConnectionTrace.history()[0]?.trigger).toBe('database-realtime');
});

it('sends a read again on the way that is left when the host goes away under it, and asks once for several', async () => {
  expect(state.databaseConnection?.mode).toBe('lan');
  store.host.isUp = false;
  const reads = Promise.all(['/api/pos-units', '/api/pos-categories'].map((path) => services.api(path)));
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await reads).toEqual([{}, {}]);
  expect(state.databaseConnection?.mode).toBe('remote');
  // Two list reads are start-up and a single check shared by both failed reads. If each failure
  // began its own check, there would be three.
  expect([accessReads(), store.count('GET /api/pos-units')]).toEqual([2, 1]);
});

it('leaves a host alone that answers the search but no reads', async () => {
  store.refusedByHost = '/api/pos-units';
  for (const _ of [1, 2]) {
    const read = services.api('/api/pos-units');
    // The read fails while the timers move, before the expectation below is attached. Without this
    // handler that would be an unhandled rejection.
    read.catch(() => {});
    await vi.advanceTimersByTimeAsync(10_000);
    await expect(read).rejects.toThrow('连接请求失败');
  }
  // One read is from start-up, so two failures in a row cost one check between them. A check finds
  // the host in order each time, and repeating it for every refused read would bring nothing.
  expect(accessReads()).toBe(2);
});

it('connects by itself when server and stream are back', async () => {
  stream(true);
  store.isServerUp = false;
  stream(false);
  await vi.advanceTimersByTimeAsync(30_000);
  // The host stayed up here; losing the server and the stream is enough to end as unavailable.
  expect(state.databaseConnection?.mode).toBe('unavailable');
  store.isServerUp = true;
  stream(true);
  await vi.advanceTimersByTimeAsync(5000);
  expect(state.databaseConnection?.mode).toBe('lan');
  expect(services.databaseConnectionReadyForReuse()).toBe(true);
});

describe('without its database', () => {
  beforeEach(() => {
    // Runs after the outer `beforeEach`, so the dashboard is set on a page that has already
    // started.
    state.dashboard = overview();
  });

  it('the page finds back by itself, though its stream was open all the time', async () => {
    stream(true);
    store.isServerUp = false;
    store.host.isUp = false;
    services.loadDatabaseAccess({ trigger: 'inquiry-search', force: true }).catch(() => {});
    await vi.advanceTimersByTimeAsync(20_000);
    expect(state.databaseConnection?.mode).toBe('unavailable');
    store.isServerUp = true;
    store.host.isUp = true;
    // No event is sent after the recovery. An open stream has no reconnection to announce, so only
    // the page's own repeated tries can bring it back.
    await vi.advanceTimersByTimeAsync(10_000);
    expect(state.databaseConnection?.mode).toBe('lan');
  });

  it('it tries less and less often where the host can be reached but lets nobody in', async () => {
    store.sessionRefusal = '店主已停用此设备';
    services.loadDatabaseAccess({ trigger: 'online', force: true });
    await vi.advanceTimersByTimeAsync(150_000);
    const soon = accessReads();
    expect(soon).toBeGreaterThan(4);
    await vi.advanceTimersByTimeAsync(900_000);
    // More than four reads fall into the first 150 seconds, start-up included, but at most three
    // into the next 900: the pauses must grow to about five minutes on average.
    expect(accessReads() - soon).toBeLessThanOrEqual(3);
  });

  it('a question that is never answered ends no other', async () => {
    // Fake timers don't move the browser's own `AbortSignal.timeout`, so it is rebuilt on
    // `setTimeout`, which they do move.
    vi.spyOn(AbortSignal, 'timeout').mockImplementation((limit) => {
      const controller = new AbortController();
      setTimeout(() => controller.abort(new DOMException('', 'TimeoutError')), limit);
      return controller.signal;
    });
    store.serverDelayMs = Number.POSITIVE_INFINITY;
    services.schedulePosStatusRefresh();
    await vi.advanceTimersByTimeAsync(100_000);
    // With answers that never come, a third question proves that the earlier ones were given up
    // and did not block those after them.
    expect(store.count('GET /api/database-hosts/own')).toBeGreaterThan(2);
  });
});

it('stops in the background; back on the same network it only asks the host, on another it checks', async () => {
  show('hidden');
  await vi.advanceTimersByTimeAsync(3_000_000);
  show('visible');
  await vi.advanceTimersByTimeAsync(10_000);
  // Fifty minutes in the background cost nothing: the one list read is from start-up, and the
  // return adds just the host question.
  expect([accessReads(), hostQuestions()]).toEqual([1, 1]);

  show('hidden');
  // The network changes while the page is hidden and no event tells of it, so the page has to
  // notice the difference when it is shown.
  network = { transport: 'wifi', ssid: 'Casa' };
  show('visible');
  await vi.advanceTimersByTimeAsync(10_000);
  expect([accessReads(), hostQuestions()]).toEqual([2, 1]);
  expect(services.databaseConnectionTrace.history()[0]?.trigger).toBe('visibility-resume');
});

it('reads rights again whose answer was lost: at once when the page is seen again, else in a moment', async () => {
  const refresh = vi.spyOn(services.scopedCapabilityRuntime, 'refresh');
  show('hidden');
  show('visible');
  expect(refresh).toHaveBeenCalledOnce();
  state.dashboard = overview();
  services.schedulePosStatusRefresh();
  await vi.advanceTimersByTimeAsync(16_000);
  const asked = refresh.mock.calls.length;
  expect(asked).toBeGreaterThan(1);
  // Once the rights are resolved, neither coming back nor a further minute may ask for them again.
  state.scopedCapabilitiesResolved = true;
  show('hidden');
  show('visible');
  await vi.advanceTimersByTimeAsync(60_000);
  expect(refresh).toHaveBeenCalledTimes(asked);
});

it('ends a check that is overtaken by the background, and makes sure of the host afterwards', async () => {
  const check = services.loadDatabaseAccess({ trigger: 'online', force: true });
  // Five milliseconds let the check send its read but not finish, so the background meets it
  // halfway.
  await vi.advanceTimersByTimeAsync(5);
  show('hidden');
  await expect(check).resolves.toBeUndefined();
  expect(state.databaseDetectionPending).toBe(false);
  window.dispatchEvent(new Event('online'));
  await vi.advanceTimersByTimeAsync(60_000);
  // Start-up and the interrupted check make two; the `online` event in the background added none.
  expect(accessReads()).toBe(2);
  store.host.isUp = false;
  show('visible');
  await vi.advanceTimersByTimeAsync(30_000);
  // The host is asked first, and because it is down one full check follows, which raises the list
  // reads from two to three.
  expect([accessReads(), hostQuestions()]).toEqual([3, 1]);
  expect(state.databaseConnection?.mode).toBe('remote');
});

it('goes over to the database that another window has chosen, and refuses nothing on the way', async () => {
  const other = storeDatabase({ id: '8', lan_url: '', is_owner: false, access_status: 'active' });
  store.access.resources.push({ ...other, network_permissions: { lan: [], remote: ['view_products'] } });
  await startUp();
  localStorage.setItem('lumatraSelectedDatabaseResource', '8');
  // The stored choice is already 8 while the page is still connected to 7. This gap must not be
  // taken for a missing right.
  expect(services.matrixProductReadDenied()).toBe(false);
  // Browsers send `storage` only to the other windows, so the test has to dispatch it itself.
  window.dispatchEvent(new StorageEvent('storage', { key: 'lumatraSelectedDatabaseResource', newValue: '8' }));
  await vi.advanceTimersByTimeAsync(10_000);
  expect(state.databaseConnection?.resource_id).toBe('8');
});

it('watches on after the browser brought the page back', async () => {
  window.dispatchEvent(new PageTransitionEvent('pagehide', { persisted: true }));
  window.dispatchEvent(new Event('online'));
  await vi.advanceTimersByTimeAsync(10_000);
  // A page kept by the browser must not react to `online` until `pageshow` wakes it.
  expect(accessReads()).toBe(1);
  window.dispatchEvent(new PageTransitionEvent('pageshow', { persisted: true }));
  window.dispatchEvent(new Event('online'));
  await vi.advanceTimersByTimeAsync(10_000);
  expect(accessReads()).toBe(2);
});
