/*
 * Checks `fetchWholeFile` with a fake clock and a scripted `fetch`. Each row lists the answers to
 * successive tries and the outcome: the number of bytes read, or the message of the last error.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fetchWholeFile } from './whole-file';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** Sends as many pieces, some seconds apart, and ends then unless it falls silent. */
function sending(pieces: number, everyMs: number, fallsSilent: boolean, signal: AbortSignal): Response {
  let sent = 0;
  const body = new ReadableStream<Uint8Array>({
    // A real `fetch` breaks its body off when the signal aborts; a hand-made stream has to be told
    // to.
    start: (stream) => signal.addEventListener('abort', () => stream.error(signal.reason)),
    async pull(stream) {
      await new Promise((resolve) => setTimeout(resolve, everyMs));
      sent += 1;
      if (sent <= pieces) stream.enqueue(Uint8Array.of(sent));
      else if (fallsSilent) await new Promise(() => {});
      else stream.close();
    },
  });
  return new Response(body);
}
const unanswered = (signal: AbortSignal): Promise<Response> =>
  new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)));

type Answer = (signal: AbortSignal) => Response | Promise<Response>;
/**
 * Twenty pieces and the closing pull take 21 × 9 s = 189 s, yet no gap reaches the 10 s of silence
 * that would abort the try.
 */
const slow: Answer = (signal) => sending(20, 9000, false, signal);
const brokenOff: Answer = (signal) => sending(2, 10, true, signal);
const empty = (): Response => new Response('');
const lost = (): Promise<Response> => Promise.reject(new TypeError('Failed to fetch'));

test.each<[string, Answer[], number | string]>([
  ['a large file may take minutes', [slow], 20],
  ['a lost answer is asked for again', [unanswered, slow], 20],
  ['so is one that falls silent on its way', [brokenOff, brokenOff, slow], 20],
  ['and whatever has lost its connection', [lost, lost, slow], 20],
  ['and whatever has come empty', [empty, slow], 20],
  ['nobody asks for ever', [unanswered, brokenOff, unanswered], 'network error'],
  ['a server that can’t be reached is told', [lost, lost, lost], 'Failed to fetch'],
])('%s', async (_, answers, outcome) => {
  // Takes the answers off the row's own list, so an empty list at the end proves that each one was
  // asked for.
  const fetching = vi.fn((_address: string, { signal }: { signal: AbortSignal }) => answers.shift()?.(signal));
  vi.stubGlobal('fetch', fetching);
  // Both handlers are attached before the clock moves, so a rejection becomes a message instead of
  // going unhandled.
  const heard = fetchWholeFile('/checkout.js').then(
    async (reply) => (await reply.arrayBuffer()).byteLength,
    (error: Error) => error.message,
  );
  // Long enough for the slowest row: two silences of about 10 s and then 189 s.
  await vi.advanceTimersByTimeAsync(300_000);
  expect([await heard, answers]).toEqual([outcome, []]);
  expect(vi.getTimerCount()).toBe(0);
});
