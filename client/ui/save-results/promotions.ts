/*
 * Puts a wrapper in place of the `api` function of the bridge object on the window. Calls pass
 * through it, and a write to a promotion rule also goes through `reportWrite`, which turns the
 * result or error into a text and a kind for the toast. A counter of writes and the account key
 * decide whether an answer still counts when it arrives. The pending flag outlives the call: it
 * stays until a later write brings a result that counts, or until `forgetPendingPromotion` clears
 * it.
 */
import { isAbortError } from '../../core/connection-errors';
import { holdCurrent } from '../../core/current';
import type { ApiOptions } from '../../core/requests/options';
import { isInDoubt, withDoubt } from '../../core/requests/refusals';
import type { Services } from '../../core/services';
import { showResult } from './toast';

type Api = Services['api'];

/**
 * Matches the list or a single rule, with or without a query: `/api/pos-promotions/rules/7?x=1`
 * fits, `/api/pos-promotions/rules/7/copy` does not.
 */
const rulePath = /^\/api\/pos-promotions\/rules(?:\/[^/?]+)?(?:\?.*)?$/;
const writes = ['POST', 'PUT', 'PATCH'];
const failurePrefix = '活动保存失败：';
const noDetail = '请稍后重试';
const stillRunning = /queued|pending|sending|waiting|unknown|review|checking|submitted/;

const wrapped = new WeakSet<object>();
let newestWrite = 0;
let pending = false;

/** The newest write of a promotion rule has no final result yet. */
export const promotionIsPending = (): boolean => pending;

export function forgetPendingPromotion(): void {
  pending = false;
}

const member = (record: unknown, name: string): unknown =>
  typeof record === 'object' && record !== null ? Reflect.get(record, name) : undefined;
const textOf = (...values: unknown[]): string => String(values.find(Boolean) ?? '');

function resultIsPending(result: unknown): boolean {
  const status = textOf(member(result, 'status'), member(result, 'state'));
  if (stillRunning.test(status.toLowerCase())) return true;
  if (member(result, 'confirmed') === false || member(result, 'pending') === true) return true;
  if (member(result, 'result_unknown') === true) return true;
  // A job without a status was accepted, not finished: `{ job_id: 7 }` is pending, `{ job_id: 7,
  // status: 'done' }` is not.
  return !status && Boolean(member(result, 'job_id') || member(result, 'task_id'));
}

function outcomeOf(result: unknown): [text: string, kind: string] {
  const message = member(result, 'message');
  // Asked before failure, so `{ success: false, status: 'unknown' }` is told as waiting, not as
  // failed.
  if (resultIsPending(result)) return [textOf(message, '活动已提交，等待确认'), 'pending'];
  const status = textOf(member(result, 'status'), member(result, 'state'));
  const failed = member(result, 'success') === false || ['failed', 'error', 'denied', 'rejected'].includes(status);
  if (failed) return [failurePrefix + textOf(message, member(result, 'error'), noDetail), 'error'];
  return ['活动已保存', 'success'];
}

function whyNotSaved(error: unknown): string {
  const reason = withDoubt(error);
  const message = textOf(member(reason, 'message'), noDetail);
  // An error in doubt keeps its own message, without the prefix that says the save failed.
  return isInDoubt(reason) ? message : failurePrefix + message;
}

function accountKey(): string {
  try {
    // An identity function that is absent, throws or returns nothing gives the same empty key, so
    // that asking for the account can't make a write fail.
    return window.currentScopedIdentity?.().account_key ?? '';
  } catch {
    return '';
  }
}

/** Only the newest write of a promotion rule, under the same account, tells its outcome. */
async function reportWrite<T>(send: () => Promise<T>): Promise<T> {
  newestWrite += 1;
  const isCurrent = holdCurrent(() => newestWrite, accountKey);
  const report = (text: string, kind: string): void => {
    // The caller deals with the result first.
    setTimeout(() => {
      if (isCurrent()) showResult(text, kind, 'promotion-api');
    });
  };
  try {
    const result = await send();
    if (isCurrent()) pending = resultIsPending(result);
    report(...outcomeOf(result));
    return result;
  } catch (error) {
    if (!isAbortError(error)) report(whyNotSaved(error), 'error');
    throw error;
  }
}

function isRuleWrite(path: unknown, method: unknown): boolean {
  // A call without a method counts as a GET and goes unreported.
  return writes.includes(String(method ?? 'GET').toUpperCase()) && rulePath.test(String(path));
}

function reporting(api: Api): Api {
  return <T>(path: string, options?: ApiOptions): Promise<T> =>
    isRuleWrite(path, options?.method) ? reportWrite(() => api<T>(path, options)) : api<T>(path, options);
}

/** Once for each bridge object that the page publishes, whenever that is. */
export function wrapAppBridge(): void {
  const bridge = window.LumatraAppBridge;
  if (typeof bridge?.api !== 'function' || wrapped.has(bridge)) return;
  wrapped.add(bridge);
  const api = reporting(bridge.api);
  // A frozen bridge refuses the new function. Then a copy takes its place on the window, marked as
  // wrapped too, or the next page change would wrap the wrapper again.
  if (Reflect.set(bridge, 'api', api) && bridge.api === api) return;
  const copy = { ...bridge, api };
  if (Reflect.set(window, 'LumatraAppBridge', copy)) wrapped.add(copy);
}
