import { localizeConnectionError } from '../connection-errors';

/** Nobody waits longer for a save: it is given up as not confirmed. Its id makes it safe to send it again. */
const answerLimitMs = 30_000;

/** Fails once the time is over, and has whatever is still on its way dropped. */
export function withinLimit<Reply>(
  reply: Promise<Reply>,
  limitMs: number,
  drop: (reason: DOMException) => void,
): Promise<Reply> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => {
      const reason = new DOMException('signal timed out', 'TimeoutError');
      reject(localizeConnectionError(reason));
      drop(reason);
    }, limitMs);
    const end = (): void => clearTimeout(timer);
    reply.then(resolve, reject).then(end, end);
  });
}

/** Some of what a request waits for before it goes out doesn't hear the signal. */
export async function withinAnswerLimit<Reply>(
  send: (signal: AbortSignal) => Promise<Reply>,
  limitMs = answerLimitMs,
): Promise<Reply> {
  const waiting = new AbortController();
  try {
    return await withinLimit(send(waiting.signal), limitMs, (reason) => waiting.abort(reason));
  } finally {
    waiting.abort();
  }
}
