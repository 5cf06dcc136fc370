/*
 * Follows what the phone tells the shop's computer about a label it prints itself, and what it
 * keeps in localStorage until the answer confirms it. The api is a mock that echoes the request; a
 * test replaces its next answer to lose the line or to get a wrong reply. What was sent and which
 * states are kept are checked together, because a record left at pending is one that will be sent
 * again.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { PosProductSaveReply } from '../../../contract/saving';
import type { ApiOptions } from '../../core/requests/options';
import { received } from '../../core/requests/received-under-test';
import { provide, type Services } from '../../core/services';
import { clearPending, clearPrinted, forgetCleared } from './save-route';

/**
 * A pair as JSON text. Its second part, 7, is what the request header has to carry.
 */
const identity = JSON.stringify(['ana', '7']);
const save = { id: 'save-1', identity, barcode: '7790001', action: { target: 'bluetooth' } };
const product = { barcode: '7790001', gid: 42, updated_at: '2026-03-09T10:00:00Z' };
const replyOf = (changes: object = {}) => ({ product: { ...product, ...changes } }) as PosProductSaveReply;
/**
 * What `save` and `product` have to become: the gid and the version come from the server's reply,
 * the id from the save.
 */
const request = {
  ...{ target: 'computer', barcode: '7790001', gid: 42 },
  ...{ expected_version: product.updated_at, save_request_id: 'save-1' },
};

let context: { identity: string; online: boolean };
const api = vi.fn<(path: string, options: ApiOptions) => Promise<unknown>>();
const bodies = () => api.mock.calls.map(([, { json }]) => received(json));
/**
 * Reads everything in localStorage, so nothing but these records may be stored during a test.
 */
const kept = () => Object.values(localStorage).map((text) => JSON.parse(text).state);

beforeEach(() => {
  localStorage.clear();
  vi.resetAllMocks();
  // The echo makes an answer count as confirmed; a result alone would be refused.
  api.mockImplementation(async (_, { json }) => ({ ...received(json), result: 'removed' }));
  context = { identity, online: true };
  provide({
    api: api as unknown as Services['api'],
    productSaveQueueContext: () => ({ ...context, scope: '', editorScope: '' }),
  });
});

test('what the phone prints leaves the list of the computer, and is told once', async () => {
  expect(await clearPrinted(save, replyOf())).toMatchObject({ state: 'removed' });
  expect(api.mock.calls[0]?.[1].headers).toMatchObject({ 'x-lumatra-database-resource': '7' });
  // The record is at removed by now, so neither this call nor the next sends anything.
  await clearPrinted(save, replyOf());
  await clearPending();
  expect(bodies()).toEqual([request]);
  // The same save with another version is refused by comparison with the kept record, without a
  // request.
  await expect(clearPrinted(save, replyOf({ updated_at: 'later' }))).rejects.toThrow('两个不同的商品版本');
});

test.each([
  ['a computer prints', { ...save, action: { target: 'computer' } }, {}, ''],
  ['nobody prints', { ...save, action: undefined }, {}, ''],
  ['has no version', save, { updated_at: '' }, '不完整'],
  ['names no product', save, { gid: 0 }, '不完整'],
  ['names another product', save, { barcode: '7790002' }, '不完整'],
  ['has an impossible id', { ...save, id: 'a b' }, {}, '不完整'],
])('nothing is sent or kept for a save that %s', async (_, given, changes, complaint) => {
  // A save whose label isn't for the phone gives null; one for the phone with unusable data
  // rejects.
  const outcome = clearPrinted(given, replyOf(changes));
  if (complaint) await expect(outcome).rejects.toThrow(complaint);
  else expect(await outcome).toBeNull();
  expect([api.mock.calls.length, kept()]).toEqual([0, []]);
});

test.each<[string, () => unknown, string]>([
  ['there is no network', () => Object.assign(context, { online: false }), ''],
  ['the line is lost', () => api.mockRejectedValueOnce(new Error('网络断开')), '网络断开'],
  [
    'the answer is for another product',
    () => api.mockResolvedValueOnce({ ...request, gid: 43, result: 'removed' }),
    '尚未确认',
  ],
  ['the answer says something else', () => api.mockResolvedValueOnce({ ...request, result: 'maybe' }), '尚未确认'],
  [
    'somebody else signs in before the answer',
    () =>
      api.mockImplementationOnce(async () => {
        // The identity changes while the request is under way, so the record stays pending
        // although the server said removed.
        context.identity = JSON.stringify(['beto', '7']);
        return { ...request, result: 'removed' };
      }),
    '',
  ],
])('it is told again later when %s', async (_, happen, complaint) => {
  happen();
  const outcome = clearPrinted(save, replyOf());
  if (complaint) await expect(outcome).rejects.toThrow(complaint);
  else expect(await outcome).toMatchObject({ state: 'pending' });
  expect(kept()).toEqual(['pending']);
  context = { identity, online: true };
  await Promise.all([clearPending(), clearPending()]);
  expect(kept()).toEqual(['removed']);
  expect(bodies().at(-1)).toEqual(request);
  // At most one call from clearPrinted and one that both passes share. Without a network the first
  // doesn't take place.
  expect(api.mock.calls.length).toBeLessThanOrEqual(2);
});

test('one that can’t be told keeps the others back neither now nor later', async () => {
  context.online = false;
  const own = JSON.stringify(['ana', 'own']);
  // The database name `own` is refused only when sending. Offline the record is therefore kept
  // without complaint, and later, online, clearPending rejects before it calls the api.
  await clearPrinted({ ...save, identity: own }, replyOf());
  context = { identity: own, online: true };
  await expect(clearPending()).rejects.toThrow('没有连接门店电脑');
  expect([api.mock.calls.length, kept()]).toEqual([0, ['pending']]);
});

test('on a full phone the save is not told as if it were kept', async () => {
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  await expect(clearPrinted(save, replyOf())).rejects.toThrow('手机未能保留电脑待打印状态');
  // The record is written before anything is sent, so a failed write stops the request too.
  expect(api).not.toHaveBeenCalled();
  vi.restoreAllMocks();
});

test('records of last month go, but for those that the server hasn’t confirmed', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-01-01') });
  await clearPrinted(save, replyOf());
  context.online = false;
  await clearPrinted({ ...save, id: 'save-2' }, replyOf());
  // Both records are 59 days old now. The confirmed one goes; the pending one stays whatever its
  // age.
  vi.setSystemTime(new Date('2026-03-01'));
  forgetCleared();
  vi.useRealTimers();
  expect(kept()).toEqual(['pending']);
});
