/*
 * Tests the deletion queue, the attendance reports and the opening cash against a mocked shop.
 * Requests of the first two pass through `api` into the `answer` mock, whose recorded calls show
 * what was sent and in which order. The opening cash gets its own `api` through `provide`, because
 * it takes it from the services instead of a parameter.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { CashierDeletionEvent } from '../../../contract/cashier';
import type { CashierEntryResult } from '../../../contract/checkout';
import type { CheckoutApi } from '../../checkout/services';
import type { ScopedIdentity } from '../../core/identity';
import { received } from '../../core/requests/received-under-test';
import { provide } from '../../core/services';
import { attendance } from './attendance';
import { deletions } from './deletions';
import { followTypedAmounts, openingCash } from './opening-cash';

const tillScope: ScopedIdentity = {
  account_key: 'ana',
  store_id: 'store-1',
  resource_id: 'shop-1',
  device_id: 'device-1',
  permission_version: 'rights-1',
  lease_id: 'lease-1',
  lease_valid: true,
  permissions: ['checkout_sale'],
  offline_lease: null,
};
const signedIn: CashierEntryResult = {
  entry_id: 'entry-1',
  shift: {
    id: 'shift-1',
    resource_id: 'shop-1',
    user_id: 'ana',
    device_id: 'device-1',
    store_id: 'store-1',
    register_code: '98',
    opening_cash_cents: 0,
    status: 'open',
    opened_at: '2026-05-07T12:00:00.000Z',
  },
  cashier: { id: 7, number: '7', name: '林小红' },
  opening_cash_cents: 0,
};
const answer = vi.fn<(path: string, body: { operation_id: string }) => unknown>();
const api = (async (path: string, options) => answer(path, received(options?.json ?? {}))) as CheckoutApi;
const event = (operation_id: string, total_cents = 100): CashierDeletionEvent => ({
  operation_id,
  entry_id: 'entry-1',
  receipt_number: 'TD-1',
  kind: 'item',
  occurred_at: '2026-05-07T12:00:00.000Z',
  total_cents,
  items: [],
});
const sent = (): string[] => answer.mock.calls.map(([, body]) => body.operation_id);

beforeEach(() => {
  // Resetting drops recorded calls and one-time answers left from the test before. The default
  // then confirms whatever operation it is asked about, for shop-1.
  answer.mockReset();
  answer.mockImplementation(async (_, { operation_id }) => ({ accepted: true, resource_id: 'shop-1', operation_id }));
});

test('what was deleted is sent once and in order, and waits after the first that is not confirmed', async () => {
  for (const id of ['a', 'b', 'c']) await deletions.enqueue(tillScope, event(id));
  // The same event again is accepted silently, while the same operation with another total is
  // refused.
  await deletions.enqueue(tillScope, event('a'));
  await expect(deletions.enqueue(tillScope, event('a', 999))).rejects.toThrow('删除记录保存失败');
  // This event belongs to another account, so its key lies outside the range of `tillScope` and it
  // must not show up among those sent.
  await deletions.enqueue({ ...tillScope, account_key: 'luis' }, event('luis'));
  // The first answer confirms 'a' and the second fails for 'b'; after these two the default answer
  // applies again.
  answer.mockImplementationOnce(async () => ({ accepted: true, resource_id: 'shop-1', operation_id: 'a' }));
  answer.mockRejectedValueOnce(new Error('没有网络'));
  // Both flushes share one pass: 'a' goes out once, 'b' fails, and 'c' isn't tried.
  await Promise.all([deletions.flush(tillScope, api), deletions.flush(tillScope, api)]);
  expect(sent()).toEqual(['a', 'b']);
  // A flush that is no longer current sends nothing. The next one begins with 'b' again and goes
  // on to 'c', and the last finds nothing waiting.
  await deletions.flush(tillScope, api, () => false);
  await deletions.flush(tillScope, api);
  await deletions.flush(tillScope, api);
  expect(sent()).toEqual(['a', 'b', 'b', 'c']);
  // Without a device the scope key is empty, so the event can't be queued.
  await expect(deletions.enqueue({ ...tillScope, device_id: '' }, event('d'))).rejects.toThrow('没有记录');
});

test('the shop hears every 45 seconds who works at the till, until somebody else does or the user signs out', async () => {
  // The clock is replaced before `start`, so that the waiting time can be skipped instead of
  // spent.
  vi.useFakeTimers();
  const session = { api, scope: () => tillScope, expectedScope: tillScope };
  const paths = (): string[] => answer.mock.calls.map(([path]) => path.split('/').at(-1) ?? '');
  answer.mockResolvedValueOnce({ state: 'active' }).mockResolvedValueOnce({ state: 'replaced' });
  attendance.start(signedIn, session);
  // Five periods pass, yet only two reports are expected: the second is answered with 'replaced',
  // which stops the rest.
  await vi.advanceTimersByTimeAsync(5 * 45_000);
  expect(paths()).toEqual(['activity', 'activity']);

  // The generation is taken before `end` changes it. The last `start` below passes the old number,
  // and the expected paths show no further 'activity' after it.
  const generation = attendance.generation();
  attendance.start(signedIn, { ...session, generation });
  await attendance.end('logout');
  expect(paths().at(-1)).toBe('end');
  // This sign-in had begun before the user left.
  attendance.start(signedIn, { ...session, generation });
  await vi.advanceTimersByTimeAsync(45_000);
  expect(paths()).toEqual(['activity', 'activity', 'end', 'end']);
  vi.useRealTimers();
});

test('the shop’s opening cash fills the field, unless somebody has typed into it', async () => {
  followTypedAmounts();
  provide({ api: (async () => ({ resource_id: 'shop-1', configured: true, total_cents: 2_000_050 })) as CheckoutApi });
  document.body.innerHTML = '<form><input value="0"><input value="0"></form>';
  // Only `typed` gets an input event. It bubbles because the listener sits on the document.
  const [fresh, typed] = document.querySelectorAll('input');
  typed?.dispatchEvent(new Event('input', { bubbles: true }));
  expect(await openingCash.applyDefault(typed, 'shop-1')).toBe(false);
  // The answer names shop-1, so asking for shop-2 leaves the field alone.
  expect(await openingCash.applyDefault(fresh, 'shop-2')).toBe(false);
  expect([await openingCash.applyDefault(fresh, 'shop-1'), fresh?.value, typed?.value]).toEqual([
    true,
    '20000.50',
    '0',
  ]);
  // The reset event takes the form's fields out of `touched`, and the value is '0', so the default
  // may be filled in again.
  typed?.form?.reset();
  expect(await openingCash.applyDefault(typed, 'shop-1')).toBe(true);
});
