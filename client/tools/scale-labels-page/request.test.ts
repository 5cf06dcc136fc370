/*
 * Drives `scaleApiRequest` against a replaced `api`, time limit and identity. A request runs
 * without a pause up to its call of `api`, so a test can start one, then abort it, change the
 * identity or answer it, and await the result last. The page's state is shared by the module, so
 * config and scope are set anew before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ScaleTrackingSettings } from '../../../contract/scale-labels';
import type { ScopedIdentity } from '../../core/identity';
import { ApiError } from '../../core/requests/error';
import type { ApiOptions } from '../../core/requests/options';
import { provide } from '../../core/services';
import { scaleApiRequest } from './request';
import { scalePage, scaleScope } from './state';

let identity: Partial<ScopedIdentity> = {};
/** Ends what is being asked, as its fifteen seconds would. */
let limit = new AbortController();

/** Answers nothing, until the request is given up. */
const silence = ({ signal }: ApiOptions): Promise<never> =>
  new Promise((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason)));

function answerWith(answer: (options: ApiOptions) => unknown): void {
  provide({ api: async <T>(_: string, options: ApiOptions = {}) => (await answer(options)) as T });
}

beforeEach(() => {
  identity = { account_key: '1', store_id: '2', resource_id: '7', lease_id: 'a' };
  // Reads the variable at each call, so a test changes who is signed in by assigning `identity`.
  provide({ currentScopedIdentity: () => identity as ScopedIdentity });
  scalePage.config = {} as ScaleTrackingSettings;
  scalePage.scope = scaleScope();
  limit = new AbortController();
  vi.spyOn(AbortSignal, 'timeout').mockImplementation((ms) => {
    // No test here sends a form, so the longer limit for photos never applies.
    expect(ms).toBe(15_000);
    return limit.signal;
  });
});
afterEach(() => {
  vi.restoreAllMocks();
});

const notReached = '连接请求失败，请检查网络后重试';

test('one sentence says that no answer came, whatever the reason', async () => {
  answerWith(silence);
  const tooLate = scaleApiRequest('/summary');
  limit.abort(new DOMException('signal timed out', 'TimeoutError'));
  await expect(tooLate).rejects.toThrow(notReached);

  // The first limit is spent: a request that got it would fail before `api` was asked.
  limit = new AbortController();
  const caller = new AbortController();
  const givenUp = scaleApiRequest('/summary', 'GET', null, caller.signal);
  caller.abort();
  await expect(givenUp).rejects.toThrow(notReached);
  // The signal is aborted already, so the request has to fail before it calls `api`: `silence`
  // would wait for an event that has passed.
  await expect(scaleApiRequest('/summary', 'GET', null, caller.signal)).rejects.toThrow(notReached);

  answerWith(() => Promise.reject(new TypeError('Failed to fetch')));
  await expect(scaleApiRequest('/summary')).rejects.toThrow(notReached);
});

test("the server's own refusal arrives as it is", async () => {
  const refusal = new ApiError(409, { message: '这张标签已经售出，不能作废。' });
  answerWith(() => Promise.reject(refusal));
  // An `ApiError` counts as an answer, so the same object comes through, even for a POST whose
  // outcome would be in doubt without one.
  await expect(scaleApiRequest('/7/void', 'POST', {})).rejects.toBe(refusal);
});

test('an answer for the shop that was left is refused, and a renewed lease changes nothing', async () => {
  let answer: (reply: string) => void = () => {};
  answerWith(() => new Promise((resolve) => (answer = resolve)));
  const ofSameShop = scaleApiRequest('/summary');
  // None of these three is part of the scope, which is made of account, store and resource.
  identity = { ...identity, lease_id: 'b', device_id: '3', permission_version: '9' };
  answer('counted');
  await expect(ofSameShop).resolves.toBe('counted');

  const ofFormerShop = scaleApiRequest('/summary');
  identity = { ...identity, resource_id: '8' };
  answer('counted');
  await expect(ofFormerShop).rejects.toThrow('已切换');
  // Nothing is asked until the page has been opened again
  const asked = vi.fn();
  // `scalePage.scope` still names resource 7 while the identity says 8, so the request fails
  // before `api`.
  answerWith(asked);
  await expect(scaleApiRequest('/summary')).rejects.toThrow('已切换');
  expect(asked).not.toHaveBeenCalled();
});
