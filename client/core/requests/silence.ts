import { withinLimit } from './answer-limit';
import type { ApiOptions } from './options';

/**
 * Nobody waits longer for an answer, nor for the next piece of one. Who waits for less calls `withinAnswerLimit`: ten to
 * fifteen seconds where somebody stands before the screen, three where a queue of customers waits with him.
 */
const longestMs = 30_000;
/** The server keeps it open for up to 25 seconds. */
const longestHeldMs = 35_000;
/** A photo or a supplier's price list needs its time on a poor mobile line. */
const large = { bytes: 100_000, ms: 60_000, bytesPerMs: 32 };
/** A read that is met with silence is asked once more beside it. */
export const askAgainAfterMs = 8000;

const sizeOf = (body: unknown): number => {
  if (typeof body === 'string') return body.length;
  if (body instanceof Blob) return body.size;
  if (body instanceof FormData) return [...body.values()].reduce((bytes, value) => bytes + sizeOf(value), 0);
  return body instanceof ArrayBuffer || ArrayBuffer.isView(body) ? body.byteLength : 0;
};

/** How long a request is waited for. Its caller can only lengthen that. */
export function longestSilence({
  body,
  heldOpen,
  answerLimitMs = 0,
}: Pick<ApiOptions, 'body' | 'heldOpen' | 'answerLimitMs'>): number {
  const bytes = sizeOf(body);
  const forSize = bytes > large.bytes ? large.ms + bytes / large.bytesPerMs : 0;
  return Math.max(longestMs, heldOpen ? longestHeldMs : 0, forSize, answerLimitMs);
}

interface Question {
  answer: Promise<Response>;
  drop(reason?: DOMException): void;
}

function ask(address: string, { signal, ...request }: RequestInit, limitMs: number): Question {
  const waiting = new AbortController();
  const drop = (reason?: DOMException): void => waiting.abort(reason);
  const heard = signal ? AbortSignal.any([signal, waiting.signal]) : waiting.signal;
  return { drop, answer: withinLimit(fetch(address, { ...request, signal: heard }), limitMs, drop) };
}

function isSilentFor(answer: Promise<unknown>, milliseconds: number): Promise<boolean> {
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, milliseconds, true);
    const hear = (): void => {
      clearTimeout(timer);
      resolve(false);
    };
    answer.then(hear, hear);
  });
}

/** Like `fetch`, but no silence lasts for good: behind a router that has dropped the connection nothing ever fails. */
export async function fetchDespiteSilence(
  address: string,
  request: RequestInit,
  limitMs: number,
  mayAskAgain: boolean,
): Promise<Response> {
  const first = ask(address, request, limitMs);
  if (!mayAskAgain || !(await isSilentFor(first.answer, askAgainAfterMs))) return first.answer;
  // The browser's cache would let the second wait for the first.
  const second = ask(address, { ...request, cache: 'no-store' }, limitMs - askAgainAfterMs);
  const answered = [first, second].map(async (question) => ({ question, reply: await question.answer }));
  const heard = await Promise.any(answered).catch(() => null);
  if (!heard) return first.answer;
  (heard.question === first ? second : first).drop();
  return heard.reply;
}

/** An answer that falls silent on its way ends like one whose line broke. */
async function nextPiece<Piece>(piece: Promise<Piece>, drop: () => void): Promise<Piece> {
  let isSilent = false;
  const giveUp = (): void => {
    isSilent = true;
    drop();
  };
  try {
    return await withinLimit(piece, longestMs, giveUp);
  } catch (error) {
    throw isSilent ? new TypeError('network error', { cause: error }) : error;
  }
}

/** For answers that come in one go. */
export const untilSilence = <Content>(content: Promise<Content>): Promise<Content> => nextPiece(content, () => {});

/** The same reply, for answers that may come for minutes, as long as they come. */
export function heardByPieces(reply: Response): Response {
  const reader = reply.body?.getReader();
  if (!reader) return reply;
  const drop = (): void => void reader.cancel().catch(() => {});
  const pieces = new ReadableStream<Uint8Array>(
    {
      async pull(body) {
        const piece = await nextPiece(reader.read(), drop);
        if (piece.done) body.close();
        else body.enqueue(piece.value);
      },
      cancel: (reason) => reader.cancel(reason),
    },
    { highWaterMark: 0 },
  );
  return new Response(pieces, reply);
}

export const isLargeReply = (reply: Response): boolean => Number(reply.headers.get('Content-Length')) > large.bytes;
