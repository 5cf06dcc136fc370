/*
 * Checks which payment policies a till accepts, what it reads from them, and which one it falls
 * back on when the shop can't be reached. The service is a mock, and the tests change `scopeNow`
 * to play a renewed lease, changed rights or another cashier. Many tests first let one refresh
 * succeed, because the later failures are answered from the policy kept then.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { usualPaymentOrder } from '../../../contract/checkout';
import { provide } from '../../core/services';
import { checkoutScopeToken } from '../session/scope';
import { checkout } from '../state';
import { cashierScope, openTillPage, scopeNow } from '../till-under-test';
import { enabledMethods, methodOrder, paymentOrder } from './order';
import { keepPaymentPolicy, refreshPaymentPolicy, validPaymentPolicy } from './policy';
import { policyTaking } from './policy-under-test';

const api = vi.fn();
/**
 * The status is what sets a failing server (500) apart from a shop that says no (403).
 */
const refusal = (status: number): Error => Object.assign(new Error('拒绝'), { status });

beforeEach(() => {
  openTillPage();
  // A full reset also drops answers that were queued but not used, so they can't reach the next
  // test.
  api.mockReset();
  provide({ api });
  Object.assign(checkout, { paymentPolicy: null, liveAvailable: null });
});

const methods = policyTaking().methods;
const scope = policyTaking().scope;

// Each row changes one thing in a valid policy. With eleven methods the orders still hold twelve
// codes, so the counts disagree; with one method twice the count is right, but a code is repeated
// and another is missing.
test.each<[string, boolean, object]>([
  ['of this till', true, {}],
  [
    'without choices for each kind of till',
    true,
    { platform_ordering_supported: false, platform_enabled_supported: false },
  ],
  ['that names no permissions where the till has none', true, { scope: { ...scope, permission_version: 'rights-1' } }],
  ['of an earlier authorization', false, { scope: { ...scope, lease_id: 'lease-0' } }],
  ['of another shop', false, { resource_id: 'shop-2' }],
  ['without a version', false, { version: undefined }],
  ['with eleven methods', false, { methods: methods.slice(1) }],
  ['with one of them twice', false, { methods: [...methods.slice(1), methods[1]] }],
  ['with a tick that is no answer', false, { methods: methods.map((method) => ({ ...method, enabled: 1 })) }],
  ['with half an order', false, { platform_orders: { android: usualPaymentOrder, windows: ['qr'] } }],
])('a policy %s counts: %s', (_, counts, change) => {
  expect(validPaymentPolicy(policyTaking(usualPaymentOrder, change), cashierScope)).toBe(counts);
});

test('each kind of till has its own order and choice; older shops have one for all', () => {
  const android = [...usualPaymentOrder].reverse();
  const platforms = {
    platform_orders: { android, windows: usualPaymentOrder },
    platform_enabled: { android: ['qr'], windows: [] },
  };
  const own = policyTaking([], platforms);
  // An empty choice for windows is a real answer and isn't filled up with the usual methods.
  expect([methodOrder(own, 'android'), enabledMethods(own, 'android'), enabledMethods(own, 'windows')]).toEqual([
    android,
    ['qr'],
    [],
  ]);
  const common = policyTaking(['pesos', 'qr'], {
    platform_ordering_supported: false,
    platform_enabled_supported: false,
  });
  // The common list follows the order of the contract's methods, not the order of the argument:
  // pesos and qr come back as qr, pesos.
  expect([methodOrder(common, 'android')[0], enabledMethods(common, 'android')]).toEqual(['qr', ['qr', 'pesos']]);
  // With qr twice the list can't be relied on, so the usual order replaces it.
  expect(paymentOrder(['qr', 'qr', ...usualPaymentOrder.slice(2)])).toEqual(usualPaymentOrder);
  // Twelve methods against orders of one code each: reading must throw, not offer qr alone.
  const broken = policyTaking([], { platform_orders: { android: ['qr'], windows: ['qr'] } });
  expect(() => methodOrder(broken, 'android')).toThrow();
});

// With more, the unknown code is dropped and the usual order remains. With fewer, the two missing
// methods are added at the end of the order, but they don't become enabled.
test.each<[string, string[], string[]]>([
  ['more', ['of-later', ...usualPaymentOrder], [...usualPaymentOrder]],
  ['fewer', usualPaymentOrder.slice(2), [...usualPaymentOrder.slice(2), ...usualPaymentOrder.slice(0, 2)]],
])('a shop whose release has %s ways to pay is paid by those that both know', (_, codes, order) => {
  const ofBoth = { android: codes, windows: codes };
  const ofShop = { methods: codes.map((code) => ({ code, enabled: true })), platform_orders: ofBoth };
  const policy = policyTaking([], { ...ofShop, platform_enabled: ofBoth });
  const common = codes.filter((code) => code !== 'of-later');
  const ofOlderShop = { platform_ordering_supported: false, platform_enabled_supported: false };
  // The same shop is told once with lists per till and once with the common list; both must give
  // the same result.
  for (const told of [policy, { ...policy, ...ofOlderShop }]) {
    expect(validPaymentPolicy(told, cashierScope)).toBe(true);
    expect([methodOrder(told), enabledMethods(told)]).toEqual([order, common]);
  }
});

test('without a network the till is paid as the shop said last; a refusal takes that back', async () => {
  api.mockResolvedValueOnce(policyTaking(['pesos']));
  await refreshPaymentPolicy();
  // A server error and a web page in place of a policy are both treated as no answer, so the
  // earlier choice of pesos stays and no error is shown.
  for (const answer of [() => Promise.reject(refusal(500)), () => Promise.resolve(new Response('<!doctype html>'))]) {
    api.mockImplementationOnce(answer);
    expect(await refreshPaymentPolicy()).toMatchObject({ platform_enabled: { windows: ['pesos'] } });
    expect(checkout.paymentPolicyError).toBe('');
  }
  // A refusal and a policy without a version are answers, though bad ones: nothing is left to pay
  // by, and the reason is shown.
  for (const answer of [
    () => Promise.reject(refusal(403)),
    () => Promise.resolve(policyTaking([], { version: undefined })),
  ]) {
    api.mockImplementationOnce(answer);
    expect(await refreshPaymentPolicy()).toBe(null);
    expect(checkout.paymentPolicyError).not.toBe('');
  }
});

test('a till that was opened in a narrow window takes money without a network in a wide one', async () => {
  const { classList } = document.documentElement;
  classList.add('android-native-shell');
  // Fetched as android, but both platforms' choices must be kept: after the shell's class is gone,
  // the till reads the windows choice, coupon, from the same policy.
  api.mockResolvedValueOnce(policyTaking([], { platform_enabled: { android: ['qr'], windows: ['coupon'] } }));
  await refreshPaymentPolicy();
  classList.remove('android-native-shell');
  api.mockRejectedValueOnce(new TypeError('Failed to fetch'));
  const policy = await refreshPaymentPolicy();
  expect(policy && enabledMethods(policy)).toEqual(['coupon']);
});

test('a queue doesn’t wait for a shop that gives no answer', async () => {
  api.mockResolvedValueOnce(policyTaking(['qr']));
  await refreshPaymentPolicy();
  checkout.liveAvailable = false;
  // This promise never settles. With the shop known to be out of reach, the refresh has to finish
  // from the kept policy, or the test would hang here.
  api.mockReturnValueOnce(new Promise(() => {}));
  expect(await refreshPaymentPolicy()).not.toBe(null);
});

test('after a renewal the policy is kept before anybody pays, and an open payment isn’t disturbed', async () => {
  const shown = policyTaking(['pesos']);
  checkout.paymentPolicy = shown;
  // From here on the policy on screen belongs to the lease before the renewal.
  scopeNow.lease_id = 'lease-2';
  const renewed = { scope: { ...scope, lease_id: 'lease-2' } };
  api.mockResolvedValue(policyTaking(['qr'], renewed));
  await keepPaymentPolicy();
  await keepPaymentPolicy();
  // The second call finds the policy already kept for the new lease and asks nothing, and the one
  // on screen is still the old object's content.
  expect([api.mock.calls.length, checkout.paymentPolicy]).toEqual([1, shown]);
  api.mockRejectedValue(new TypeError('Failed to fetch'));
  // The kept policy proves itself once the network fails: the refresh returns the one of lease-2.
  expect(await refreshPaymentPolicy()).toMatchObject(renewed);
});

test('a line that breaks right after a renewal doesn’t stop the till, unless its rights have changed', async () => {
  api.mockResolvedValueOnce(policyTaking(['pesos']));
  await refreshPaymentPolicy();
  api.mockRejectedValue(new TypeError('Failed to fetch'));
  // A new lease with unchanged rights may still use the policy of the lease before it.
  scopeNow.lease_id = 'lease-9';
  expect(await refreshPaymentPolicy()).toMatchObject({ platform_enabled: { windows: ['pesos'] } });
  // Other rights may mean other payments, so the kept policy no longer counts and the refresh
  // gives null.
  scopeNow.permission_version = 'rights-2';
  expect(await refreshPaymentPolicy()).toBe(null);
});

test('an answer for a till that has changed hands is dropped', async () => {
  api.mockImplementation(async () => {
    // The cashier changes while the request is under way, so the answer arrives for a scope that
    // is no longer the current one.
    scopeNow.account_key = 'luis';
    return policyTaking();
  });
  const token = checkoutScopeToken();
  await expect(refreshPaymentPolicy()).rejects.toMatchObject({ name: 'AbortError' });
  // Nothing of the late answer reaches the shared state, and the scope token differs from the one
  // taken before the request.
  expect([checkout.paymentPolicy, token === checkoutScopeToken()]).toEqual([null, false]);
  // A caller can end the refresh in the same way through its own check, here one that says no from
  // the start.
  await expect(refreshPaymentPolicy(() => false)).rejects.toMatchObject({ name: 'AbortError' });
});
