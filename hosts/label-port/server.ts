import { localizeConnectionError } from '../../client/core/connection-errors';
import { ApiError, errorStatus, readRefusal } from '../../client/core/requests/error';
import { refusedReplyText } from '../../client/core/requests/refusals';
import { cookieValue } from '../../client/core/sessions/cookie-value';
import { csrfCookie, headers } from '../../contract/core';
import { labelPrintPath } from '../../contract/label-print';
import type { Id } from '../../contract/values';
import { wait } from './waiting';

export interface Question {
  resource_id: Id;
  /** Below the path of label printing. */
  path: string;
  /** What the path names with a colon. */
  id?: string;
  /** A question with a body is a write. */
  body?: object;
  limitMs?: number;
}

const longestAnswerMs = 15_000;

/** The app asks with the page's own sign-in, without the page. */
export async function askServer<Answer>(question: Question): Promise<Answer> {
  const { resource_id, path, id = '', body, limitMs = longestAnswerMs } = question;
  const address = labelPrintPath + path.replace(/:\w+/, encodeURIComponent(id));
  const response = await fetch(address, {
    method: body ? 'POST' : 'GET',
    headers: {
      ...window.LumatraPlatform?.requestHeaders(),
      'Content-Type': 'application/json',
      [headers.csrf]: cookieValue(csrfCookie),
      [headers.databaseResource]: resource_id,
    },
    ...(body && { body: JSON.stringify(body) }),
    signal: AbortSignal.timeout(limitMs),
  }).catch((error) => {
    throw localizeConnectionError(error);
  });
  const reply: unknown = await response.json().catch(() => null);
  if (!response.ok) throw new ApiError(response.status, readRefusal(reply, refusedReplyText(response.status)));
  return reply as Answer;
}

/** Nobody is signed in, or somebody else: whose this is may be back tomorrow. */
export const isOtherPeople = (error: unknown): boolean => [401, 403, 404].includes(errorStatus(error));

export const isLineFailure = (error: unknown): boolean =>
  [0, 408, 425, 429].includes(errorStatus(error)) || errorStatus(error) >= 500;

const pausesMs: readonly number[] = [300, 1200];

/** For questions that may arrive twice. */
export async function askAgainIfLost<Answer>(question: Question): Promise<Answer> {
  for (const pause of pausesMs) {
    try {
      return await askServer<Answer>(question);
    } catch (error) {
      if (!isLineFailure(error)) throw error;
      await wait(pause);
    }
  }
  return askServer(question);
}

/** Fails when it is to be told later. A refusal for good is an answer, or it would wait for ever. */
export async function tellServer(question: Question): Promise<ApiError | null> {
  try {
    await askServer(question);
    return null;
  } catch (error) {
    if (error instanceof ApiError && !isLineFailure(error) && !isOtherPeople(error)) return error;
    throw error;
  }
}
