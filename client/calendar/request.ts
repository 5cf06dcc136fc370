import { csrfCookie, headers } from '../../contract/core';
import { localizeConnectionError } from '../core/connection-errors';
import { ApiError, readRefusal } from '../core/requests/error';
import { unreadable } from '../core/requests/reply';
import { services } from '../core/services';
import { cookieValue } from '../core/sessions/cookie-value';

const changing = new Set(['POST', 'PUT', 'PATCH', 'DELETE']);
/** A slow answer is waited for; one that never comes mustn't keep the page busy for good. */
const longestMs = 60_000;
const toSignIn = '登录已失效，请重新登录。';

/** Asks the server that keeps the account's calendar; it is the same one whatever store is chosen. */
export async function calendarRequest<Reply = void>(path: string, options: RequestInit = {}): Promise<Reply> {
  const method = (options.method ?? 'GET').toUpperCase();
  const sent = new Headers(options.headers);
  if (changing.has(method)) sent.set(headers.csrf, cookieValue(csrfCookie));
  const reply = await fetch(path, {
    credentials: 'same-origin',
    signal: AbortSignal.timeout(longestMs),
    ...options,
    method,
    headers: sent,
  }).catch((error: unknown) => {
    throw localizeConnectionError(error);
  });
  if (reply.status === 401) {
    services.openSignInPage({ signedOut: true });
    throw new ApiError(401, { message: toSignIn });
  }
  if (!reply.ok) {
    const body: unknown = await reply.json().catch(() => null);
    throw new ApiError(reply.status, readRefusal(body, `日历请求失败（${reply.status}）`));
  }
  // The contract says what each path answers.
  return (reply.status === 204 ? undefined : await readBody(reply)) as Reply;
}

const readBody = (reply: Response): Promise<unknown> =>
  reply.json().catch((error: unknown) => {
    throw unreadable(error);
  });

/** The options that send a record. */
export const sending = (method: 'POST' | 'PUT', record: unknown): RequestInit => ({
  method,
  headers: { 'Content-Type': 'application/json' },
  body: JSON.stringify(record),
});
