/*
 * Drives the guard against a hand-made page object whose context, checks and last error the tests
 * change directly. The page hands out copies of one shared `context`, so changing that object
 * plays the part of something happening on the page. Both kinds of check return a promise that
 * stays open until `endCheck` settles it. A typical test therefore starts a read, ends the check
 * with an outcome, and only then awaits the read.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { DatabaseReadContext } from '../services';
import { createDatabaseReadGuard } from './read-guard';

const url = '/api/pos-products/779';
/**
 * The code alone marks this refusal as stale: the guard compares the message only when a refusal
 * has no code.
 */
const staleGrant = { status: 403, code: 'GRANT_STALE', message: '' };

let context: DatabaseReadContext;
/** Ends the running check, or the one that the guard asked for. */
let endCheck: (outcome?: Partial<DatabaseReadContext>, error?: Error) => void;
let page: Parameters<typeof createDatabaseReadGuard>[0];

beforeEach(() => {
  // `Date.now()` is faked along with `setTimeout`, so the guard's deadline and the timer that
  // enforces it move together.
  vi.useFakeTimers();
  context = {
    android: true,
    accountId: '1',
    accountScope: 'a',
    resourceId: '7',
    hidden: false,
    pending: false,
    ready: true,
    session: null,
    generation: 1,
  };
  // A promise's executor runs at once, and `beforeRead` reaches its check before its first await.
  // So `endCheck` is already set when `beforeRead` returns, and tests may call it on the next
  // line.
  const check = () =>
    new Promise((resolve, reject) => {
      endCheck = (outcome, error) => {
        // The context changes before the promise settles, because the guard reads it again on
        // waking. An outcome with `pending: true` overrides the default and stands for a further
        // check that follows directly.
        Object.assign(context, { pending: false }, outcome);
        if (error) reject(error);
        else resolve(null);
      };
    });
  page = {
    context: () => ({ ...context }),
    protectedRead: (address) => address === url,
    waitForConnection: vi.fn(check),
    reconnect: vi.fn(check),
    lastError: () => null,
  };
});
afterEach(() => vi.useRealTimers());

const guard = () => createDatabaseReadGuard(page);

test('only protected reads of the phone wait', async () => {
  expect(guard().applies(url)).toBe(true);
  expect(guard().applies(url, { method: 'post' })).toBe(false);
  expect(guard().applies(url, { connectionDetection: true })).toBe(false);
  expect(guard().applies('/api/account')).toBe(false);
  context.android = false;
  context.ready = false;
  expect(await guard().beforeRead(url)).toBeNull();
});

describe('a read that has to wait', () => {
  test('goes with the connection that the running check finds', async () => {
    // Without a database at the start, finding '7' is no change of scope: the guard adopts the
    // first one it sees.
    Object.assign(context, { pending: true, ready: false, resourceId: '' });
    const read = guard().beforeRead(url);
    endCheck({ ready: true, resourceId: '7', generation: 2 });
    expect(await read).toMatchObject({ resourceId: '7', generation: 2 });
    expect(page.reconnect).not.toHaveBeenCalled();
  });

  test('asks for one check itself, and fails with its reason', async () => {
    context.ready = false;
    page.lastError = () => new Error('数据库电脑没有开机');
    const read = guard().beforeRead(url);
    endCheck();
    await expect(read).rejects.toThrow('数据库电脑没有开机');
    expect(page.reconnect).toHaveBeenCalledOnce();
    const failing = guard().beforeRead(url);
    // A check that rejects passes its own error on, so `lastError` has no say here.
    endCheck({}, new Error('检查超时'));
    await expect(failing).rejects.toThrow('检查超时');
  });

  test('never waits longer than 25 seconds, however many checks follow one another', async () => {
    Object.assign(context, { pending: true, ready: false });
    const read = guard().beforeRead(url);
    // The expectation is attached before time moves on, so that the rejection already has a
    // handler when it comes.
    const outcome = expect(read).rejects.toMatchObject({ status: 503, code: 'DATABASE_READ_TIMEOUT' });
    await vi.advanceTimersByTimeAsync(20_000);
    endCheck({ pending: true });
    // The second wait gets only what is left of the limit: 25,000 - 20,000 = 5,000 ms.
    await vi.advanceTimersByTimeAsync(5000);
    await outcome;
    expect(vi.getTimerCount()).toBe(0);
  });

  test.each([
    ['another account', { accountScope: 'b' }, 'scope'],
    ['another database', { resourceId: '8' }, 'scope'],
    ['a page in the background', { hidden: true }, 'background'],
  ])('is dropped for %s', async (_, change, databaseReadReason) => {
    Object.assign(context, { pending: true, ready: false });
    const read = guard().beforeRead(url);
    // Each outcome says ready, so the read would succeed if the guard didn't compare scope and
    // visibility first.
    endCheck({ ready: true, ...change });
    await expect(read).rejects.toMatchObject({ name: 'AbortError', databaseReadReason });
  });

  test('ends at once when its caller gives up', async () => {
    Object.assign(context, { pending: true, ready: false });
    const caller = new AbortController();
    const read = guard().beforeRead(url, { signal: caller.signal });
    caller.abort();
    await expect(read).rejects.toMatchObject({ name: 'AbortError', databaseReadReason: 'cancelled' });
    expect(vi.getTimerCount()).toBe(0);
  });
});

describe('a read refused under rights that have changed', () => {
  test('is repeated when the connection was renewed under it', async () => {
    const sent = { ...context };
    // Generation 1 on both sides and no check running: the same connection would refuse again.
    expect(await guard().recover(sent, url, {}, staleGrant)).toBe(false);
    context.generation = 2;
    expect(await guard().recover(sent, url, {}, staleGrant)).toBe(true);
    expect(await guard().recover(sent, url, { databaseReadAuthorizationRetried: true }, staleGrant)).toBe(false);
    expect(await guard().recover(sent, url, {}, { ...staleGrant, code: 'PERMISSION_REQUIRED' })).toBe(false);
    expect(page.reconnect).not.toHaveBeenCalled();
  });

  test('waits for a running check, and is final when that renews nothing', async () => {
    const sent = { ...context };
    // A running check is reason enough to wait, but afterwards the generation is still 1 and the
    // session still null, so nothing was renewed.
    Object.assign(context, { pending: true, ready: false });
    const recovery = guard().recover(sent, url, {}, staleGrant);
    endCheck({ ready: true });
    expect(await recovery).toBe(false);
  });
});
