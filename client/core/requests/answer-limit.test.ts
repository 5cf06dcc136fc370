/*
 * Holds withinAnswerLimit to its promises with work that never settles, under a faked clock.
 * Running out of time has to give a connection failure in the right words and abort the work; a
 * caller's abort has to end the wait at once and keep later work from starting.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { connectionErrorText, isConnectionFailure } from '../connection-errors';
import { withinAnswerLimit } from './answer-limit';

const deaf = (): Promise<never> => new Promise(() => {});

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test.each([
  ['the usual words', undefined, '连接请求超时，请检查网络后重试'],
  ['words of its own', '核对没有回应', '核对没有回应'],
])('what comes too late is a failed connection, in %s', async (_name, tooLate, text) => {
  const work = vi.fn((_signal: AbortSignal) => deaf());
  // Caught before the clock moves, so the rejection already has a handler when it comes and is
  // handed on as a value.
  const outcome = withinAnswerLimit(work, 1000, { tooLate }).catch((error: unknown) => error);
  await vi.advanceTimersByTimeAsync(1000);
  const error = await outcome;
  expect([isConnectionFailure(error), connectionErrorText(error), work.mock.lastCall?.[0].aborted]).toEqual([
    true,
    text,
    true,
  ]);
});

test('whoever gives up isn’t held by work that doesn’t listen, and has none begun afterwards', async () => {
  const asker = new AbortController();
  const { signal } = asker;
  const reading = withinAnswerLimit(deaf, 1000, { signal });
  asker.abort();
  await expect(reading).rejects.toMatchObject({ name: 'AbortError' });
  const work = vi.fn(deaf);
  await expect(withinAnswerLimit(work, 1000, { signal })).rejects.toMatchObject({ name: 'AbortError' });
  expect(work).not.toHaveBeenCalled();
});
