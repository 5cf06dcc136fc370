/*
 * Sends the device page's requests and turns each reply into a record or an Error with a message
 * to show.
 */
import { csrfCookie, headers } from '../../../contract/core';
import { isRecord } from '../../core/json-record';
import { fetchDespiteSilence, longestSilence, untilSilence } from '../../core/requests/silence';
import { cookieValue } from '../../core/sessions/cookie-value';

const readMethods = new Set(['GET', 'HEAD', 'OPTIONS']);

/** A request to this computer's own service. A failure's message is meant for the user. */
export async function request<T extends object>(address: string, options: RequestInit = {}): Promise<Partial<T>> {
  // Upper case is needed because the set above compares exactly; a lower-case get would otherwise
  // count as a write.
  const method = (options.method ?? 'GET').toUpperCase();
  const isRead = readMethods.has(method);
  const sent = new Headers(options.headers);
  const csrf = cookieValue(csrfCookie);
  if (!isRead && csrf) sent.set(headers.csrf, csrf);
  const question: RequestInit = { ...options, method, headers: sent, credentials: 'same-origin' };
  const response = await fetchDespiteSilence(address, question, longestSilence({}), isRead);
  // A body that is not JSON, or is null, becomes an empty record, so callers must expect missing
  // fields even on success. An HTML page with status 502 ends as 请求失败 (502).
  const record: Partial<T> & { detail?: unknown } = (await untilSilence(response.json()).catch(() => null)) ?? {};
  if (response.ok) return record;
  throw new Error(detailOf(record.detail) || `请求失败 (${response.status})`);
}

/**
 * Takes the detail as plain text or as a record with a message; anything else gives '', which
 * makes the caller fall back to the status code.
 */
function detailOf(detail: unknown): string {
  const text = isRecord(detail) ? detail.message : detail;
  return typeof text === 'string' ? text : '';
}
