/*
 * Exercises how a session's offline lease is verified, kept and withdrawn. Most tests stub an
 * offline module whose promise they settle themselves, hand a session to the services, and then
 * ask which lease is in force. What they observe lives in the shared state and on the window, so
 * both are set up again before each test. On the phone the reply comes before the verdict, so
 * those tests also wait for the pending verification.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { OfflineAuthorizationLease } from '../../../contract/core';
import { leaseTimeIsValid } from '../offline/lease-time';
import { accessSession, openScriptedPage, signIn } from '../requests-under-test';
import { provide, services } from '../services';
import { state } from '../state';
import { whyNoLease } from './lease-bookkeeping';
import { LeaseRefusal } from './lease-refusal';

const minute = 60_000;
const inMinutes = (count: number) => new Date(Date.now() + count * minute).toISOString();

const lease: OfflineAuthorizationLease = {
  lease_id: 'l1',
  user_id: '1',
  resource_id: '7',
  device_id: 'd1',
  grant_id: 'g1',
  grant_version: 1,
  permission_version: '3',
  permissions: ['checkout_sale'],
  staff_role: 'owner',
  database_fingerprint: 'f7',
  issued_at: inMinutes(-1),
  expires_at: inMinutes(60),
  signing_key_id: 'k1',
  public_key: '',
  signature_algorithm: 'Ed25519',
  signature: '',
};
const session = () => accessSession({ offline_lease: lease });
/**
 * Puts the lease into the state directly, past any verification, so that only the checks made on
 * reading decide.
 */
const active = (changes: Partial<OfflineAuthorizationLease> = {}) => {
  state.offlineAuthorizationLease = { ...lease, ...changes };
  // The user's id is a number here and text in the lease: both are compared as text.
  return services.activeOfflineAuthorizationLease({ id: 1 }, { id: '7' });
};
/**
 * Places nothing itself, so it shows what the services left behind.
 */
const present = () => services.activeOfflineAuthorizationLease({ id: '1' }, { id: '7' });

/** An offline module whose verdict the test gives. */
function verifier() {
  // The promise's executor runs at once, so both are replaced before they are handed out.
  let accept = () => {};
  let refuse = () => {};
  const verdict = new Promise<OfflineAuthorizationLease>((resolve, reject) => {
    accept = () => resolve(lease);
    // Only this class makes verifyLease forget the lease that is held; after another error the
    // last one stays.
    refuse = () => reject(new LeaseRefusal('签名无效'));
  });
  const invalidateOfflineLease = vi.fn();
  vi.stubGlobal('LumatraOffline', {
    rememberOfflineLease: () => verdict,
    invalidateOfflineLease,
    // Time never decides here, so a missing lease is due to the verdict or to the bookkeeping.
    leaseTimeIsValid: () => true,
  });
  return { accept, refuse, invalidateOfflineLease };
}

beforeEach(() => {
  openScriptedPage({ databaseAccessSession: null });
  // The floor only rises when a lease is read, and the window's lease is one of the three places
  // searched: left over, either would reach into the next test.
  window.lumatraOfflineTrustedTimeFloorMs = undefined;
  window.lumatraOfflineAuthorizationLease = null;
});
afterEach(() => vi.unstubAllGlobals());

describe('the lease in force', () => {
  // Where no offline module answers, the clocks may differ by five minutes: issued 4 minutes ahead
  // passes, 6 does not.
  test.each([
    ['issued a little ahead of this clock', { issued_at: inMinutes(4) }, true],
    ['issued in the future', { issued_at: inMinutes(6) }, false],
    ['expired', { expires_at: inMinutes(-1) }, false],
    ['of another user', { user_id: '2' }, false],
    ['of another database', { resource_id: '8' }, false],
    ['of no device', { device_id: '' }, false],
  ])('one %s', (_, changes, isValid) => {
    expect(active(changes) !== null).toBe(isValid);
  });

  test('moves the time on that the clock must not go behind', () => {
    window.lumatraOfflineTrustedTimeFloorMs = Date.now() + minute;
    const later = window.lumatraOfflineTrustedTimeFloorMs;
    active();
    expect(window.lumatraOfflineTrustedTimeFloorMs).toBe(later);
    // Far behind the clock, so reading a valid lease must lift it to the present time.
    window.lumatraOfflineTrustedTimeFloorMs = 1;
    active();
    expect(window.lumatraOfflineTrustedTimeFloorMs).toBeGreaterThan(Date.now() - minute);
  });
});

test('why there is none in force', () => {
  const why = (changes: Partial<OfflineAuthorizationLease>, floor: string) => {
    window.lumatraOfflineTrustedTimeFloorMs = Date.parse(floor);
    active(changes);
    return whyNoLease({ id: '1' }, { id: '7' });
  };
  // The real check, because it takes account of the floor, which the page's own fallback does not.
  vi.stubGlobal('LumatraOffline', { leaseTimeIsValid });
  expect(why({}, inMinutes(0))).toBe('none');
  // The floor is 30 minutes ahead of the clock, later than the issue a minute ago, so the clock
  // must be behind.
  expect(why({}, inMinutes(30))).toBe('clock behind');
  // The clock is past both the floor and the issue, so only the end, a minute ago, is left as the
  // reason.
  expect(why({ issued_at: inMinutes(-90), expires_at: inMinutes(-1) }, inMinutes(-2))).toBe('expired');
  // A lease of somebody else is sorted out before its time is looked at, so even a clock that is
  // behind gives no reason.
  expect(why({ user_id: '2' }, inMinutes(30))).toBe('none');
});

describe('a session with a lease', () => {
  test('opens nothing offline before the lease is verified', async () => {
    const { accept } = verifier();
    const remembered = services.rememberDatabaseAccessSession(session());
    // The plain session is in place before the first wait, so requests can go out while the lease
    // is being verified.
    expect(state.databaseAccessSession?.access_token).toBe('token-1');
    expect(present()).toBeNull();
    accept();
    expect(await remembered).toMatchObject({ offline_lease: lease });
    expect(present()).toEqual(lease);
  });

  test('goes on without it when it is refused, or verified too late', async () => {
    const refused = verifier();
    const first = services.rememberDatabaseAccessSession(session());
    refused.refuse();
    expect(await first).not.toHaveProperty('offline_lease');
    expect(present()).toBeNull();

    let isCurrent = true;
    const late = verifier();
    const second = services.rememberDatabaseAccessSession(session(), () => isCurrent);
    // It has to turn only after the call: a call that is outdated from the start answers null and
    // verifies nothing.
    isCurrent = false;
    late.accept();
    expect(await second).not.toHaveProperty('offline_lease');
    expect(present()).toBeNull();
  });

  test('for the checkout leaves the session of the page alone', async () => {
    // Another token than that of the session handed over shows that a refusal strips the lease and
    // keeps the rest.
    state.databaseAccessSession = { ...session(), access_token: 'own' };
    verifier().refuse();
    await services.rememberOfflineAuthorizationLease(session());
    expect(state.databaseAccessSession).toEqual(accessSession({ access_token: 'own', expires_at: expect.anything() }));
    expect(present(), 'a forged lease leaves none in force').toBeNull();
  });
});

describe('on the phone', () => {
  beforeEach(() => vi.stubGlobal('VarnoAndroid', { getProductBackupStatus: () => '' }));

  test('work goes on while the lease is verified', async () => {
    const { accept } = verifier();
    // Older than the new lease, which therefore comes first once both are held.
    const last = { ...lease, lease_id: 'l0', issued_at: inMinutes(-30) };
    state.offlineAuthorizationLease = last;
    expect(await services.rememberDatabaseAccessSession(session())).not.toHaveProperty('offline_lease');
    expect(state.pendingLeaseVerification?.isCurrent()).toBe(true);
    expect(present()).toEqual(last);
    state.androidCatalogDeniedScope = 'refused under the last lease';
    accept();
    await state.pendingLeaseVerification?.promise;
    expect(present()).toEqual(lease);
    expect(services.resumeAndroidCatalogRead).toHaveBeenCalled();
    expect(state.androidCatalogDeniedScope).toBe('');
  });

  test('the line may drop while the lease is verified: the copy is needed all the more', async () => {
    const { accept } = verifier();
    // Taken before the replacement, which would otherwise call itself. The generation in it
    // changes with the line, so the test fails if currency ever rests on more of the context than
    // the database.
    const context = services.databaseBackupApiContext();
    provide({ databaseBackupApiContext: () => ({ ...context, generation: state.connectionGeneration ?? 0 }) });
    await services.rememberDatabaseAccessSession(session());
    state.connectionGeneration = (state.connectionGeneration ?? 0) + 1;
    accept();
    await state.pendingLeaseVerification?.promise;
    expect(present()).toEqual(lease);
  });

  test('the verdict is dropped when somebody else has signed in', async () => {
    const { accept } = verifier();
    await services.rememberDatabaseAccessSession(session());
    signIn('second');
    // Held here because the state drops its reference as soon as the verification has settled.
    const pending = state.pendingLeaseVerification;
    expect(pending?.isCurrent()).toBe(false);
    accept();
    await pending?.promise;
    expect(present()).toBeNull();
  });

  test('a session without a lease withdraws the last one; elsewhere it does not', async () => {
    const { invalidateOfflineLease } = verifier();
    // The lease stands in the page's session as well, so clearing the state alone would not
    // withdraw it.
    state.databaseAccessSession = session();
    state.offlineAuthorizationLease = lease;
    await services.rememberOfflineAuthorizationLease(accessSession({ access_token: 'checkout' }));
    expect(present()).toBeNull();
    expect(invalidateOfflineLease).toHaveBeenCalledOnce();

    // Off the phone, a reply without a lease leaves the held one as it is.
    vi.stubGlobal('VarnoAndroid', undefined);
    state.offlineAuthorizationLease = lease;
    await services.rememberDatabaseAccessSession(accessSession());
    expect(present()).toEqual(lease);
  });
});
