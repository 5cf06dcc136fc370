import { localizeConnectionError } from '../connection-errors';
import { ApiError } from './error';

/** Nobody waits longer for a save: it is given up as not confirmed. Its id makes it safe to send it again. */
const answerLimitMs = 30_000;

/** Fails once the time is over, and has whatever is still on its way dropped. */
export function withinLimit<Reply>(
  reply: Promise<Reply>,
  limitMs: number,
  drop: (reason: DOMException) => void,
  tooLate = '',
): Promise<Reply> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => {
      const reason = new DOMException('signal timed out', 'TimeoutError');
      reject(tooLate ? new ApiError(408, { message: tooLate }) : localizeConnectionError(reason));
      drop(reason);
    }, limitMs);
    const end = (): void => clearTimeout(timer);
    reply.then(resolve, reject).then(end, end);
  });
}

interface Asker {
  /** He may give up before the time is over. */
  signal?: AbortSignal | null;
  /** What he reads then, in place of the usual words. */
  tooLate?: string;
}

/** Some of what a request waits for before it goes out doesn't hear the signal. */
export async function withinAnswerLimit<Reply>(
  send: (signal: AbortSignal) => Promise<Reply>,
  limitMs = answerLimitMs,
  { signal, tooLate }: Asker = {},
): Promise<Reply> {
  signal?.throwIfAborted();
  const waiting = new AbortController();
  const heard = signal ? AbortSignal.any([signal, waiting.signal]) : waiting.signal;
  try {
    return await withinLimit(untilAborted(send(heard), heard), limitMs, (reason) => waiting.abort(reason), tooLate);
  } finally {
    waiting.abort();
  }
}

function untilAborted<Reply>(reply: Promise<Reply>, signal: AbortSignal): Promise<Reply> {
  return new Promise((resolve, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason), { once: true });
    reply.then(resolve, reject);
  });
}
