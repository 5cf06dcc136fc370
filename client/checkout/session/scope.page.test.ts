import { beforeEach, expect, test, vi } from 'vitest';
import { provide } from '../../core/services';
import { state } from '../../core/state';
import { checkout } from '../state';
import { cashierScope, openShift, openTillPage, scopeNow, signedIn } from '../till-under-test';
import { receiptInCurrentShift, receiptMatchesScope } from './belonging';
import { checkoutApi } from './request';
import {
  assertCheckoutScope,
  checkoutScopeToken,
  hasAuthorizedDatabaseScope,
  resetStateForCurrentScope,
  unauthorizedText,
} from './scope';

const line = { id: 'a', barcode: '1', name: 'Yerba', quantity: 1, unit_price_cents: 100 };

// The emptied scope key can't equal the present one, which contains separators, so the reset
// doesn't return early as it would for an unchanged till.
beforeEach(() => {
  openTillPage();
  checkout.activeScopeKey = '';
  checkout.cashierEntry = signedIn;
  resetStateForCurrentScope();
});

// The last three rows each break one condition of an otherwise valid scope. An empty device id
// fails because every part of the identity must be filled. The changes go into a copy, so
// `scopeNow` stays as it is.
test.each([
  ['a valid authorization', true, {}],
  ['one that has run out', false, { lease_valid: false }],
  ['no right to sell', false, { permissions: ['product_edit'] }],
  ['no known device', false, { device_id: '' }],
])('with %s the till may be used: %s', (_, mayUse, change) => {
  expect(hasAuthorizedDatabaseScope({ ...cashierScope, ...change })).toBe(mayUse);
});

// The lease id is part of the step token but not of the scope key. So `lease-2` makes the old
// token fail, while the reset finds an equal key and returns false. The account is part of both,
// so `luis` clears the cart. The last call finds the new key already taken over and returns false.
test('a renewed authorization keeps the order and ends running steps; another account starts anew', () => {
  checkout.cart.set('a', { ...line, specification: '', unit: '', promotion_rules: [], source: '', scale_barcode: '' });
  const token = checkoutScopeToken();
  scopeNow.lease_id = 'lease-2';
  expect(() => assertCheckoutScope(token)).toThrow(expect.objectContaining({ name: 'AbortError' }));
  // Array items are evaluated from left to right, so the size is read after the reset has run.
  expect([resetStateForCurrentScope(), checkout.cart.size]).toEqual([false, 1]);
  scopeNow.account_key = 'luis';
  expect([resetStateForCurrentScope(), checkout.cart.size]).toEqual([true, 0]);
  expect(resetStateForCurrentScope()).toBe(false);
});

/**
 * The account isn't among these values: a test that applies them still has an account until it
 * sets another one.
 */
const nobodyKnows = { lease_valid: false, lease_id: '', device_id: '', permission_version: '', permissions: [] };

// Missing parts alone don't make the till another's: the reset returns before it touches the cart
// or its key. A different account does, even with the rest missing. The cart key is then empty,
// because `cartStorageKey` needs account, database and device.
test('while it isn’t known whose till it is, the order stays, and nothing is kept for anybody', () => {
  checkout.cart.set('a', { ...line, specification: '', unit: '', promotion_rules: [], source: '', scale_barcode: '' });
  const kept = checkout.activeCartKey;
  Object.assign(scopeNow, nobodyKnows, { resource_id: '' });
  expect([resetStateForCurrentScope(), checkout.cart.size, checkout.activeCartKey]).toEqual([false, 1, kept]);
  Object.assign(scopeNow, { account_key: 'luis' });
  expect([resetStateForCurrentScope(), checkout.cart.size, checkout.activeCartKey]).toEqual([true, 0, '']);
});

test('a till that may not sell says whether its clock or its authorization is to blame', () => {
  const at = (minutes: number): string => new Date(Date.now() + minutes * 60_000).toISOString();
  // Copied before `nobodyKnows` blanks them, so that the lease still names the device and rights
  // it was issued for.
  const { account_key: user_id, resource_id, device_id, permission_version, lease_id } = scopeNow;
  const lease = { user_id, resource_id, device_id, permission_version, lease_id, issued_at: at(-600) };
  Object.assign(scopeNow, nobodyKnows);
  expect(unauthorizedText()).toContain('重新连接门店数据库');
  Object.assign(state, { offlineAuthorizationLease: { ...lease, expires_at: at(-1) } });
  // The lease ran out one minute ago in both cases. With the time floor two minutes back, the
  // clock is believed and the lease counts as expired. With the floor 90 minutes ahead, the clock
  // is behind a time already known, and that is the reason given.
  window.lumatraOfflineTrustedTimeFloorMs = Date.parse(at(-2));
  expect(unauthorizedText()).toContain('已到期');
  window.lumatraOfflineTrustedTimeFloorMs = Date.parse(at(90));
  expect(unauthorizedText()).toContain('时间慢了');
  window.lumatraOfflineTrustedTimeFloorMs = 0;
  state.offlineAuthorizationLease = null;
});

// A change of lease or store leaves a receipt with the till, but another device doesn't. For the
// shift, the ids at the top level and in the payload both count: a receipt with two different ones
// isn't in the shift.
test.each<[string, boolean, boolean, object]>([
  ['of this till and shift', true, true, {}],
  ['sent under another authorization', true, true, { lease_id: 'older', store_id: 'other' }],
  ['of another device', false, false, { device_id: 'device-2' }],
  ['of an earlier shift', true, false, { payload: { shift_id: 'shift-0' } }],
  ['that names two shifts', true, false, { shift_id: 'shift-0', payload: { shift_id: 'shift-1' } }],
])('a receipt %s belongs to the till: %s, and to the shift: %s', (_, isOurs, isInShift, change) => {
  const receipt = { ...cashierScope, payload: { shift_id: openShift.id }, ...change };
  expect([receiptMatchesScope(receipt), receiptInCurrentShift(receipt)]).toEqual([isOurs, isInShift]);
});

// `checkoutApi` takes its token before the call, so the account changed inside `api` makes the
// comparison afterwards fail with an abort. A rejected call never gets as far as that comparison.
// Its error object is passed on itself, which `toBe` checks, so status and code survive.
test('an answer for another account is dropped, and a refusal keeps its status', async () => {
  const api = vi.fn(async () => {
    scopeNow.account_key = 'luis';
    return {};
  });
  provide({ api: api as never });
  await expect(checkoutApi('/a')).rejects.toMatchObject({ name: 'AbortError' });
  const refusal = Object.assign(new Error('拒绝'), { status: 409, code: 'SHIFT' });
  provide({ api: vi.fn().mockRejectedValue(refusal) });
  await expect(checkoutApi('/a')).rejects.toBe(refusal);
});
