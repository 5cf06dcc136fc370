import { csrfCookie, headers } from '../../../contract/core';
import { type FeedbackMessage, type FeedbackReceipt, releasePaths } from '../../../contract/release';
import { isRecord } from '../../core/json-record';
import { errorStatus } from '../../core/requests/error';
import { services } from '../../core/services';
import { cookieValue } from '../../core/sessions/cookie-value';
import type { FeedbackOptions } from '../services';

export type FeedbackFields = Omit<FeedbackMessage, 'request_id'>;

/** The server has read it and won't take it; after any other failure it may have it. */
const finalStatuses = new Set([400, 413, 415, 422, 429]);
export const isFinalRefusal = (error: unknown): boolean => finalStatuses.has(errorStatus(error));

export const postFeedback = (request: Required<FeedbackOptions>['request'], message: FeedbackMessage) =>
  request(releasePaths.feedback, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(message),
  });

export const lookUpFeedback = (request: Required<FeedbackOptions>['request'], { request_id }: FeedbackMessage) =>
  request(releasePaths.feedbackByRequest + encodeURIComponent(request_id), { method: 'GET' });

export const isFound = (reply: unknown): boolean => isRecord(reply) && reply.found === true;

/** Of the kept feedback; fails for an answer that doesn't confirm it. */
export function receiptId(reply: unknown): FeedbackReceipt['id'] {
  if (!isRecord(reply) || typeof reply.id !== 'string' || !reply.id || reply.status !== 'received')
    throw new Error('尚未确认反馈是否收到，请核对提交结果。');
  return reply.id;
}

export function isSameFeedback(one: FeedbackFields, other: FeedbackFields): boolean {
  return (
    one.contact === other.contact &&
    one.content === other.content &&
    one.images.length === other.images.length &&
    one.images.every((image, index) => image === other.images[index]) &&
    one.video === other.video &&
    one.client.platform === other.client.platform &&
    one.client.version === other.client.version
  );
}

/** How the card reaches the page that it stands in. */
export const pageOptions: Required<FeedbackOptions> = {
  async request(path, options) {
    const api = window.LumatraAppBridge?.api;
    if (!api) throw new Error('请求服务暂时不可用，请刷新页面后重试。');
    return api(path, {
      ...options,
      // A film that didn't get through doesn't mean that the shop has no network.
      connectionDetection: true,
    });
  },
  /** Another one with each account and each sign-in; empty while nobody is known. */
  getScope() {
    try {
      const { account_key } = services.currentScopedIdentity();
      const token = cookieValue(csrfCookie);
      return account_key && `${account_key}|${token && `${csrfCookie}=${token}`}`;
    } catch {
      return '';
    }
  },
  getClient() {
    const client = window.LumatraPlatform?.requestHeaders() ?? {};
    const value = (name: string): string => (client[name] ?? '').slice(0, 64);
    return { platform: value(headers.clientPlatform) || 'WEB', version: value(headers.clientVersion) };
  },
};
