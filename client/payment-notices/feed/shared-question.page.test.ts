/*
 * Tests how windows share one question for changes, with this page also playing the window whose
 * turn it is. Before each test it takes the lock of the scope, so askForChanges has to queue. An
 * answer then comes either from a message on the channel or from a request of its own, once
 * endOtherQuestion lets the lock go.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { provide, type Services } from '../../core/services';
import { state } from '../../core/state';
import type { ProjectedDatabaseResource } from '../../database/services';
import { askForChanges } from './shared-question';

/** The other window: it holds the lock under which the windows ask, and tells how far the payments go. */
const scope = 'shop|a';
const lock = `varno-payment-changes:${scope}`;
const channel = new BroadcastChannel('varno-payment-changes');
let endOtherQuestion = (): void => {};

const api = vi.fn(async () => ({ changed: false, cursor: 5, syncing: false }));
const own = (): AbortSignal => AbortSignal.timeout(10_000);

beforeEach(async () => {
  api.mockClear();
  Object.assign(state, { account: { id: 'a' } });
  provide({
    api: api as unknown as Services['api'],
    selectedDatabaseResource: () => ({ id: 'shop' }) as ProjectedDatabaseResource,
  });
  // Waits until the lock is really granted; otherwise askForChanges could get it first and ask at
  // once.
  await new Promise<void>((asking) => {
    void navigator.locks.request(lock, () => {
      asking();
      return new Promise<void>((resolve) => {
        endOtherQuestion = resolve;
      });
    });
  });
});

afterEach(() => endOtherQuestion());

test('a window hears of new payments from the one that asks, without a request of its own', async () => {
  const answer = askForChanges(5, own());
  // Two of the three messages must be passed over: the first has another scope, the second a
  // cursor of 5, which isn't above the 5 already known. Only 6 settles the answer.
  channel.postMessage({ scope: 'another shop|a', cursor: 9 });
  channel.postMessage({ scope, cursor: 5 });
  channel.postMessage({ scope, cursor: 6 });
  expect(await answer).toEqual({ changed: true, cursor: 6, syncing: false });
  expect(api).not.toHaveBeenCalled();
});

test('it asks itself once the other window doesn’t any more', async () => {
  const answer = askForChanges(5, own());
  endOtherQuestion();
  expect(await answer).toEqual({ changed: false, cursor: 5, syncing: false });
  expect(api).toHaveBeenCalledOnce();
});

test('a window that nobody listens in leaves the queue', async () => {
  const listening = new AbortController();
  const answer = askForChanges(5, listening.signal);
  listening.abort();
  await expect(answer).rejects.toThrow();
  // An aborted request must not stay pending, or it would take a turn for nobody.
  const { pending = [] } = await navigator.locks.query();
  expect(pending.filter(({ name }) => name === lock)).toEqual([]);
});
