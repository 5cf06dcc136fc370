/*
 * Drives `DatabaseEventStream` through a fake `EventSource` and checks what it opens, reports and
 * drops. A test connects a resource and mostly speaks through the newest fake source. It then
 * reads the outcome from the lists that listeners on document and window fill, or from the address
 * that was opened. These lists, the count of revocations and the static list of sources are
 * shared, so each test begins by emptying them.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { OfflineAuthorizationLease } from '../../../contract/core';
import { DatabaseEventStream, databaseAccessChangedEvent } from './change-stream';

/** As the browser's own: an event without an id repeats the one before it. */
class FakeSource extends EventTarget {
  /**
   * The class takes the place of the global `EventSource`, so code that compares `readyState` with
   * `EventSource.CLOSED` finds the standard value here.
   */
  static readonly CLOSED = 2;
  static opened: FakeSource[] = [];
  readyState = 1;
  #lastEventId = '';

  constructor(readonly address: string) {
    super();
    FakeSource.opened.push(this);
  }

  close(): void {
    // Fires no event, as the browser's own doesn't. `send` still works afterwards, which lets a
    // test speak for a stream that was already replaced.
    this.readyState = FakeSource.CLOSED;
  }

  send(name: string, data: unknown, id?: number): void {
    if (id !== undefined) this.#lastEventId = String(id);
    const text = typeof data === 'string' ? data : JSON.stringify(data);
    this.dispatchEvent(new MessageEvent(name, { data: text, lastEventId: this.#lastEventId }));
  }
}

const queryOf = (source: FakeSource | undefined): string => source?.address.split('?')[1] ?? '';

describe('the change stream of a database', () => {
  let stream: DatabaseEventStream;
  let ends: AbortController;
  let revocations: number;
  const changes: unknown[] = [];
  const connections: unknown[] = [];

  const newest = (): FakeSource => {
    const source = FakeSource.opened.at(-1);
    if (!source) throw new Error('No stream was opened.');
    return source;
  };
  const setVisibility = (state: DocumentVisibilityState): void => {
    vi.spyOn(document, 'visibilityState', 'get').mockReturnValue(state);
    // Mocking the getter tells nobody of the change, so the event is sent by hand.
    document.dispatchEvent(new Event('visibilitychange'));
  };

  beforeEach(() => {
    FakeSource.opened = [];
    changes.length = 0;
    connections.length = 0;
    revocations = 0;
    ends = new AbortController();
    // One abort in `afterEach` takes away every listener registered with this signal, so a later
    // test doesn't record twice.
    const { signal } = ends;
    vi.stubGlobal('EventSource', FakeSource);
    const record = (list: unknown[]) => (event: Event) => list.push(event instanceof CustomEvent ? event.detail : null);
    document.addEventListener('lumatra-database-change', record(changes), { signal });
    window.addEventListener('varno-database-stream', record(connections), { signal });
    // Has to come before a test connects: on a hidden page no stream would be opened.
    setVisibility('visible');
    stream = new DatabaseEventStream(() => {
      revocations += 1;
    });
    stream.followPage();
  });

  afterEach(() => {
    stream.close();
    ends.abort();
    vi.restoreAllMocks();
    vi.unstubAllGlobals();
  });

  test('asks after rights that changed unheard, and tells of them once', () => {
    const told = vi.fn();
    document.addEventListener(databaseAccessChangedEvent, told, { signal: ends.signal });
    const lease = { resource_id: 'a', permission_version: 'grant-1' } as OfflineAuthorizationLease;
    window.lumatraOfflineAuthorizationLease = lease;
    stream.connect('a');
    // The rights come from the lease on the window; without a lease the address ends after
    // `live=1`, as in the next test.
    expect(queryOf(newest())).toBe('after=0&live=1&rights=grant-1');
    newest().send('access-changed', { rights: 'grant-2' });
    expect(told).toHaveBeenCalledOnce();
    // Now the lease itself says grant-2, so the same message is no news. The one without rights
    // below can't be compared and is told.
    window.lumatraOfflineAuthorizationLease = { ...lease, permission_version: 'grant-2' };
    newest().send('access-changed', { rights: 'grant-2' });
    expect(told).toHaveBeenCalledOnce();
    newest().send('access-changed', {});
    expect(told).toHaveBeenCalledTimes(2);
    // Unstubbing doesn't reset this property, and a lease left here would add rights to the
    // addresses that later tests compare.
    window.lumatraOfflineAuthorizationLease = null;
  });

  test('is opened once for a resource and replaced for another', () => {
    stream.connect('a/b');
    stream.connect('a/b');
    // The slash is encoded, so the id stays one segment of the path.
    expect(FakeSource.opened.map(({ address }) => address)).toEqual([
      '/api/database-access/resources/a%2Fb/events?after=0&live=1',
    ]);
    stream.connect('second');
    expect(FakeSource.opened).toHaveLength(2);
    expect(FakeSource.opened[0]?.readyState).toBe(FakeSource.CLOSED);
  });

  test('reports each change once and goes on where the page left off', () => {
    stream.connect('one');
    // Moves the position to 9: the change numbered 7 is then old and dropped, while 10 is
    // reported.
    newest().send('database-ready', { event_id: 9 });
    newest().send('database-change', { kind: 'product' }, 7);
    newest().send('database-change', { kind: 'units' }, 10);
    // Repeats id 10 from the change before and is reported all the same, with an empty record in
    // place of the unreadable text.
    newest().send('database-change', 'not json');
    // Neither a negative number nor a number sent as text moves the position; the address opened
    // below still asks from 10.
    newest().send('database-ready', { event_id: -1 });
    newest().send('database-ready', { event_id: '50' });
    expect(changes).toEqual([{ kind: 'units' }, {}]);

    setVisibility('hidden');
    expect(newest().readyState).toBe(FakeSource.CLOSED);
    setVisibility('visible');
    expect(FakeSource.opened).toHaveLength(2);
    expect(queryOf(newest())).toBe('after=10');
  });

  test('waits for a hidden page to be shown', () => {
    setVisibility('hidden');
    stream.connect('one');
    expect(FakeSource.opened).toHaveLength(0);
    setVisibility('visible');
    expect(FakeSource.opened).toHaveLength(1);
    // Leaving the page gives up the first stream, so coming back has to open a second.
    window.dispatchEvent(new Event('pagehide'));
    window.dispatchEvent(new Event('pageshow'));
    expect(FakeSource.opened).toHaveLength(2);
  });

  test('drops what a replaced stream still says', () => {
    stream.connect('one');
    const old = newest();
    stream.connect('two');
    // The old source still has its listeners' chance to speak: its change, its revocation and its
    // error must all leave no trace, or the second database would be taken for changed, revoked or
    // disconnected.
    old.send('database-change', { kind: 'product' }, 5);
    old.send('access-revoked', '');
    old.dispatchEvent(new Event('error'));
    expect([changes, connections, revocations]).toEqual([[], [], 0]);
    newest().dispatchEvent(new Event('open'));
    newest().dispatchEvent(new Event('error'));
    expect(connections).toEqual([
      { resourceId: 'two', connected: true },
      { resourceId: 'two', connected: false },
    ]);
  });

  test('is opened anew after an answer that the browser takes for its end, at longer and longer pauses', () => {
    vi.useFakeTimers();
    const refuse = (): void => {
      // An error on a closed source means that the browser won't connect again by itself, so the
      // stream has to do it.
      newest().close();
      newest().dispatchEvent(new Event('error'));
    };
    stream.connect('one');
    newest().send('database-change', { kind: 'product' }, 7);
    refuse();
    vi.advanceTimersByTime(1000);
    expect([FakeSource.opened.length, queryOf(newest())]).toEqual([2, 'after=7']);
    refuse();
    // The pause has doubled to 2000 ms: after 1999 there are still two sources, and one
    // millisecond more opens the third.
    vi.advanceTimersByTime(1999);
    expect(FakeSource.opened).toHaveLength(2);
    vi.advanceTimersByTime(1);
    // A stream that opened puts the pause back to 1000 ms, so the fourth source comes after one
    // second and not after four.
    newest().dispatchEvent(new Event('open'));
    refuse();
    vi.advanceTimersByTime(1000);
    expect(FakeSource.opened).toHaveLength(4);

    refuse();
    // Hiding the page calls off the waiting attempt; even a minute later there are still four.
    setVisibility('hidden');
    vi.advanceTimersByTime(60_000);
    expect(FakeSource.opened).toHaveLength(4);
    vi.useRealTimers();
  });

  test('ends for good when access is revoked', () => {
    const heard = vi.fn();
    document.addEventListener('lumatra-database-access-revoked', heard, { signal: ends.signal });
    localStorage.setItem('lumatraSelectedDatabaseResource', 'one');
    stream.connect('one');
    newest().send('access-revoked', '');
    expect([revocations, heard.mock.calls.length]).toEqual([1, 1]);
    expect(localStorage.getItem('lumatraSelectedDatabaseResource')).toBeNull();
    // Hiding and showing would otherwise open a new stream; after a revocation the count stays at
    // one.
    setVisibility('hidden');
    setVisibility('visible');
    expect(FakeSource.opened).toHaveLength(1);
  });
});
