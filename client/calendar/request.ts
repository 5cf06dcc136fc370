import { csrfCookie, headers } from '../../contract/core';
import { askAccountServer, readAccountReply } from '../core/requests/account-server';
import { ApiError, readRefusal } from '../core/requests/error';
import { services } from '../core/services';
import { cookieValue } from '../core/sessions/cookie-value';

const changing = new Set(['POST', 'PUT', 'PATCH', 'DELETE']);
const toSignIn = '登录已失效，请重新登录。';

/** Asks for the account's calendar. */
export async function calendarRequest<Reply = void>(path: string, options: RequestInit = {}): Promise<Reply> {
  const method = (options.method ?? 'GET').toUpperCase();
  const sent = new Headers(options.headers);
  if (changing.has(method)) sent.set(headers.csrf, cookieValue(csrfCookie));
  const reply = await askAccountServer(path, { ...options, method, headers: sent });
  if (reply.status === 401) {
    services.openSignInPage({ signedOut: true });
    throw new ApiError(401, { message: toSignIn });
  }
  const body = await readAccountReply(reply);
  if (!reply.ok) throw new ApiError(reply.status, readRefusal(body, `日历请求失败（${reply.status}）`));
  // The contract says what each path answers.
  return (reply.status === 204 ? undefined : body) as Reply;
}

/** The options that send a record. */
export const sending = (method: 'POST' | 'PUT', record: unknown): RequestInit => ({
  method,
  headers: { 'Content-Type': 'application/json' },
  body: JSON.stringify(record),
});
