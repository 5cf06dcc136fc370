/*
 * Checks when pressing the checkout tab really opens the checkout and what is said when it does
 * not. Identity, pending verification and connection are set for each case, then `pressCheckout`
 * switches the tab and moves a fake clock on by five seconds. The outcome is read from calls to
 * `open`, which stands in for the checkout, and from the messages shown.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ScopedIdentity } from '../../../core/identity';
import { services } from '../../../core/services';
import { state } from '../../../core/state';
import { identity, openFrame } from './frame-under-test';

/**
 * Shared by all tests, so its calls are cleared before each one.
 */
const open = vi.fn(async () => true);
const verifying = (promise: Promise<unknown>) => ({ isCurrent: () => true, promise });
const noLease = { ...identity, lease_valid: false, permissions: [] };

beforeEach(() => {
  open.mockClear();
  // The gate waits up to five seconds, which a fake clock passes at once.
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

async function pressCheckout(): Promise<void> {
  // Not awaited yet: the promise may depend on timers that move only with the next line, and
  // awaiting it first would hang.
  const pressed = services.switchTab('outage');
  await vi.advanceTimersByTimeAsync(5000);
  await pressed;
}

function openFrameWithCheckout(answers: Parameters<typeof openFrame>[0] = {}): string[] {
  const { said } = openFrame(answers);
  window.OutageCheckout = { open, close: () => true };
  return said;
}

test('the checkout opens over the page that is shown', async () => {
  const said = openFrameWithCheckout();
  await pressCheckout();
  expect(open).toHaveBeenCalledOnce();
  expect([said, document.querySelector('.tab-panel.active')?.id]).toEqual([[], 'overview']);
});

test.each([
  ['an authorization that is still being verified after five seconds', noLease, '还在准备'],
  ['an account that may not sell', { ...identity, permissions: [] }, '没有收银权限'],
])('%s keeps it closed and is named', async (_, present, text) => {
  const said = openFrameWithCheckout({ currentScopedIdentity: () => present });
  // This promise does not settle, so only the time limit can end the wait. In the second case the
  // lease is valid and the missing permission is named instead.
  state.pendingLeaseVerification = verifying(new Promise(() => {}));
  await pressCheckout();
  expect(open).not.toHaveBeenCalled();
  expect(said).toEqual([expect.stringContaining(text)]);
});

test.each([
  ['is asked for', async () => identity, 1, []],
  ['is refused', async () => Promise.reject(new Error('403')), 0, [expect.stringContaining('还没有')]],
  ['gets no answer', () => new Promise<ScopedIdentity>(() => {}), 0, [expect.stringContaining('还在准备')]],
])('an authorization that no connection brought %s', async (_, ask, openings, words) => {
  let present: ScopedIdentity = noLease;
  // The identity changes only once `ask` succeeds. When it rejects or stays open, `present`
  // remains without a lease and the checkout has to stay closed.
  const mobilePostingAuthorization = vi.fn(async () => {
    present = await ask();
    return JSON.parse('{}');
  });
  const said = openFrameWithCheckout({ currentScopedIdentity: () => present, mobilePostingAuthorization });
  await pressCheckout();
  expect(mobilePostingAuthorization).toHaveBeenCalledExactlyOnceWith(true);
  expect([open.mock.calls.length, said]).toEqual([openings, words]);
});

test('another tab chosen meanwhile ends the attempt without a word', async () => {
  const said = openFrameWithCheckout({ currentScopedIdentity: () => noLease });
  // Verification takes one second, and the other tab is chosen before it ends. When it ends, the
  // attempt is outdated and must neither open the checkout nor complain.
  state.pendingLeaseVerification = verifying(new Promise((resolve) => setTimeout(resolve, 1000)));
  const pressed = services.switchTab('outage');
  await services.switchTab('labels', { load: false });
  await vi.advanceTimersByTimeAsync(1000);
  await pressed;
  expect([open.mock.calls, said]).toEqual([[], []]);
});

test('a database that can not be reached shows how the connection stands', async () => {
  const loadDatabaseAccess = vi.fn(async () => Promise.reject(new Error('超时')));
  const said = openFrameWithCheckout({ loadDatabaseAccess });
  const feedback = { render: vi.fn(), open: vi.fn(), networkState: vi.fn() };
  window.VarnoDatabaseFeedback = feedback;
  state.databaseConnection = { mode: 'unavailable', label: '', reason: '' };
  await pressCheckout();
  // The connection is checked by force, not taken from an earlier result. The failure then opens
  // the connection panel once and adds no message of its own.
  expect(loadDatabaseAccess).toHaveBeenCalledWith({ trigger: 'checkout-open', force: true });
  expect([feedback.open.mock.calls.length, open.mock.calls.length, said]).toEqual([1, 0, []]);
  delete window.VarnoDatabaseFeedback;
});

test('without a network the authorization on this device alone decides; what is wrong with it is said', async () => {
  const loadDatabaseAccess = vi.fn(async () => Promise.reject(new Error('没有网络')));
  const currentOfflineLease = async (): Promise<null> => {
    state.offlineLeaseError = '这台设备的时间慢了';
    return null;
  };
  vi.stubGlobal('LumatraOffline', { isOffline: true, currentOfflineLease });
  // The order matters, because `open` is not cleared between the two rounds: no call after the
  // first, one after the second. Reversed, the round without a lease would still count the earlier
  // call.
  for (const present of [noLease, identity]) {
    const showVarnoHelp = vi.fn(async () => true);
    openFrameWithCheckout({ loadDatabaseAccess, currentScopedIdentity: () => present, showVarnoHelp });
    state.databaseConnection = null;
    await pressCheckout();
    const said = [[expect.objectContaining({ message: '这台设备的时间慢了' })]];
    expect([open.mock.calls.length, showVarnoHelp.mock.calls]).toEqual(present.lease_valid ? [1, []] : [0, said]);
  }
  vi.unstubAllGlobals();
});
