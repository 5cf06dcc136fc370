import { csrfCookie, headers } from '../../contract/core';
import { localizeConnectionError } from '../core/connection-errors';
import { ApiError, errorMessage, isUnanswered, readRefusal } from '../core/requests/error';
import { unreadable } from '../core/requests/reply';
import { services } from '../core/services';
import { cookieValue } from '../core/sessions/cookie-value';

/** A slow answer is waited for; one that never comes mustn't keep the key busy for good. */
const longestMs = 60_000;

/** Asks the server that keeps the account's wages; it is the same one whatever store is chosen. */
export async function payrollRequest<Reply>(path: string, options: RequestInit = {}): Promise<Reply> {
  const sent = new Headers({ 'Content-Type': 'application/json', [headers.csrf]: cookieValue(csrfCookie) });
  new Headers(options.headers).forEach((value, name) => {
    sent.set(name, value);
  });
  const reply = await fetch(path, {
    credentials: 'same-origin',
    signal: AbortSignal.timeout(longestMs),
    ...options,
    headers: sent,
  }).catch((error: unknown) => {
    throw localizeConnectionError(error);
  });
  const body = await readBody(reply);
  if (reply.status === 401) services.openSignInPage({ signedOut: true });
  if (!reply.ok) throw new ApiError(reply.status, readRefusal(body, `工资请求失败（${reply.status}）`));
  // The contract says what each path answers.
  return body as Reply;
}

/** Nothing stands in the answer to a deletion. A café network's own page has stored nothing and lists nobody. */
async function readBody(reply: Response): Promise<unknown> {
  try {
    return JSON.parse((await reply.text()) || '{}');
  } catch (error) {
    if (reply.ok) throw unreadable(error);
    return {};
  }
}

/** For whoever has gone on to something else by then. */
export const unsavedText = (what: string, error: unknown): string =>
  `${what}${isUnanswered(error) ? '可能' : ''}没有保存：${errorMessage(error)}`;

export const sending = (method: 'POST' | 'PUT', record: unknown): RequestInit => ({
  method,
  body: JSON.stringify(record),
});
