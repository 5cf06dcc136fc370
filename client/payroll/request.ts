/*
 * Sends payroll's requests as JSON with the CSRF token and returns the body of the answer, or
 * throws an `ApiError` with the status and the refusal's words. The helpers beside it build the
 * options of a write and word a failed save.
 */
import { csrfCookie, headers } from '../../contract/core';
import { askAccountServer, readAccountReply } from '../core/requests/account-server';
import { ApiError, isUnanswered, readRefusal } from '../core/requests/error';
import { reasonOf } from '../core/requests/refusals';
import { services } from '../core/services';
import { cookieValue } from '../core/sessions/cookie-value';

/** Asks for the account's wages. */
export async function payrollRequest<Reply>(path: string, options: RequestInit = {}): Promise<Reply> {
  // The caller's headers are set last and win over these. Going through `Headers` accepts an
  // object, a list or another `Headers` alike.
  const sent = new Headers({ 'Content-Type': 'application/json', [headers.csrf]: cookieValue(csrfCookie) });
  new Headers(options.headers).forEach((value, name) => {
    sent.set(name, value);
  });
  const reply = await askAccountServer(path, { ...options, headers: sent });
  const body = await readAccountReply(reply);
  // A 401 isn't ok either, so the caller still gets the error after the sign-in page was asked
  // for.
  if (reply.status === 401) services.openSignInPage({ signedOut: true });
  if (!reply.ok) throw new ApiError(reply.status, readRefusal(body, `工资请求失败（${reply.status}）`));
  // The contract says what each path answers.
  return body as Reply;
}

/** For whoever has gone on to something else by then. */
export const unsavedText = (what: string, error: unknown): string =>
  `${what}${isUnanswered(error) ? '可能' : ''}没有保存：${reasonOf(error)}`;

export const sending = (method: 'POST' | 'PUT', record: unknown): RequestInit => ({
  method,
  body: JSON.stringify(record),
});
