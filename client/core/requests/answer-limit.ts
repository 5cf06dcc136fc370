import { localizeConnectionError } from '../connection-errors';

/** Nobody waits longer for a save: it is given up as not confirmed. Its id makes it safe to send it again. */
const answerLimitMs = 30_000;

/** Some of what a request waits for before it goes out doesn't hear the signal. What is still on its way at the end is dropped. */
export function withinAnswerLimit<Reply>(
  send: (signal: AbortSignal) => Promise<Reply>,
  limitMs = answerLimitMs,
): Promise<Reply> {
  const waiting = new AbortController();
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => {
      const reason = new DOMException('signal timed out', 'TimeoutError');
      reject(localizeConnectionError(reason));
      waiting.abort(reason);
    }, limitMs);
    send(waiting.signal)
      .then(resolve, reject)
      .finally(() => {
        clearTimeout(timer);
        waiting.abort();
      });
  });
}
