/*
 * Checks that a repair is given more time for its answer than a refresh, with a pretended worker
 * and a clock moved by hand.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { applyUpdate } from './worker';

// Only these two are faked, so messages between the ports still travel as usual.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
afterEach(() => void vi.useRealTimers());

/** A worker that answers as soon as it has fetched what it was asked for. */
function workerThatTakes(seconds: number): ServiceWorker {
  const postMessage = (_: unknown, [port]: MessagePort[]): void => {
    setTimeout(() => port?.postMessage({ ok: true }), seconds * 1000);
  };
  return { postMessage } as unknown as ServiceWorker;
}

test('over a slow line a repair may take longer than a refresh, which has nothing to fetch', async () => {
  const repair = applyUpdate(workerThatTakes(100), '1.0.0', true);
  // The expectation is attached before the clock moves, so the rejection finds a handler waiting.
  const refresh = expect(applyUpdate(workerThatTakes(100), '1.0.0', false)).rejects.toThrow('没有回应');
  // 100 seconds lie between the 15 allowed for a refresh and the 180 for a repair.
  vi.advanceTimersByTime(100_000);
  await Promise.all([repair, refresh]);
});
