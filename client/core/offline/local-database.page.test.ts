/*
 * Checks that an opening which never answers fails its callers within the limit, and that the same
 * object works once the late success event arrives.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { LocalDatabase } from './local-database';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('a database that does not open holds nobody up for long, and serves once it has opened', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  // Its event has passed already: who asks for it now waits until the test sends another.
  const opening = indexedDB.open('slow-database');
  await new Promise((resolve) => opening.addEventListener('success', resolve));
  vi.spyOn(indexedDB, 'open').mockReturnValue(opening);

  const kept = new LocalDatabase();
  // The expectation is attached before the clock moves, so the rejection finds a handler.
  const first = expect(kept.open()).rejects.toThrow('没有响应');
  await vi.advanceTimersByTimeAsync(3000);
  await first;
  // It meets the same limit promise, already rejected, so the clock need not move again.
  await expect(kept.open(), 'nobody waits a second time').rejects.toThrow('没有响应');

  opening.dispatchEvent(new Event('success'));
  await vi.waitFor(async () => expect(await kept.open()).toBe(opening.result));
});
