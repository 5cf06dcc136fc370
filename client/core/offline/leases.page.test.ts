/*
 * Takes the offline lease through its life: accepted, read back, refused, replaced, reconciled and
 * withdrawn. Several clients in one test stand for open pages or for a reload; they share the
 * database, the markers and the window, so what a new client answers must come from what the
 * device has kept. The published lease on the window is checked apart from that, since it can
 * differ from the stored one. Before each test the stores are emptied, a new signing key is made
 * and the first user is remembered.
 */
import { afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import type { User } from '../../../contract/core';
import { InstallCard } from '../install/prompt';
import { accessSession } from '../requests-under-test';
import type { OfflineClient } from '../services';
import { state } from '../state';
import { acceptReturnedKey, fragmentWithTicket } from './accepted-key';
import { type TestSigner, testSigner } from './lease-under-test';
import { LocalDatabase } from './local-database';
import { createOffline } from './start';

const ana = { id: 'u1', user_number: '100001', username: 'ana' } satisfies Partial<User>;
const luis = { id: 'u2', user_number: '100002', username: 'luis' } satisfies Partial<User>;

/** Another page of the product on the same device. */
const openPage = (): OfflineClient => createOffline(new InstallCard());

// A page gives up on storage that takes long to open; a busy browser does so the first time.
beforeAll(() => vi.waitFor(() => new LocalDatabase().open()));

describe('the offline lease of a device', () => {
  let signer: TestSigner;
  let page: OfflineClient;

  beforeEach(async () => {
    page = openPage();
    await page.clear();
    localStorage.clear();
    // The floor on the window outlives a test. One left by a test that moved the clock hours ahead
    // would make good leases look out of time.
    window.lumatraOfflineTrustedTimeFloorMs = undefined;
    signer = await testSigner();
    // A client reads the account marker while it is being made, so the one under test is opened
    // only after the markers are gone.
    page = openPage();
    await page.rememberAuthenticatedData('/api/auth/me', ana);
  });
  afterEach(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
    vi.restoreAllMocks();
  });

  test('lets its user work offline, also after a reload', async () => {
    const lease = await signer.sign();
    expect(await page.rememberOfflineLease(lease, signer.key)).toEqual(lease);
    expect(window.lumatraOfflineAuthorizationLease).toEqual(lease);
    expect(await openPage().currentOfflineLease('u1')).toEqual(lease);
    expect(await openPage().currentOfflineLease('u2')).toBeNull();
  });

  test('counts on the page that got it, also when the device has no room to keep it', async () => {
    const lease = await signer.sign();
    // Only this kind of error is forgiven: the lease is published with its issue time as the
    // floor. Any other failure to write rejects the call.
    const full = vi
      .spyOn(LocalDatabase.prototype, 'write')
      .mockRejectedValue(new DOMException('', 'QuotaExceededError'));
    await page.rememberOfflineLease(lease, signer.key);
    full.mockRestore();
    expect(window.lumatraOfflineAuthorizationLease).toEqual(lease);
    expect(await openPage().currentOfflineLease('u1')).toBeNull();
  });

  test('is refused when altered, expired, incomplete or signed by another key', async () => {
    const lease = await signer.sign();
    const stranger = await testSigner('key-2');
    // This one is properly signed and fails on time alone. The others stop earlier: at a missing
    // field, at a key that differs from the one in the lease, or at the signature.
    const expired = await signer.sign({ expires_at: new Date(Date.now() - 1).toISOString() });
    await expect(page.rememberOfflineLease({ ...lease, user_id: 'u2' }, signer.key)).rejects.toThrow('签名无效');
    await expect(page.rememberOfflineLease(lease, stranger.key)).rejects.toThrow('密钥不一致');
    await expect(page.rememberOfflineLease(expired, signer.key)).rejects.toThrow('已过期');
    await expect(page.rememberOfflineLease({ ...lease, device_id: '' }, signer.key)).rejects.toThrow(
      '离线授权内容不完整或已过期',
    );
    expect(window.lumatraOfflineAuthorizationLease).toBeNull();
    expect(await page.currentOfflineLease()).toBeNull();
  });

  test('keeps the device to the first signing key', async () => {
    await page.rememberOfflineLease(await signer.sign(), signer.key);
    const stranger = await testSigner('key-2');
    const forged = await stranger.sign({ lease_id: 'lease-2' });
    await expect(page.rememberOfflineLease(forged, stranger.key)).rejects.toThrow('密钥已更换');
    // The first lease is still stored, but the refusal wrote lease-2 into the lease marker. A
    // stored lease whose id differs from the marker doesn't count.
    expect(await page.currentOfflineLease()).toBeNull();

    // A link from elsewhere, as it might follow somebody's own way through the sign-in.
    const bring = (ticket: string) => {
      const key = JSON.stringify([stranger.key.signing_key_id, stranger.key.public_key]);
      history.replaceState(null, '', `#${new URLSearchParams({ 'sign-in': ticket, 'signing-key': key })}`);
      return acceptReturnedKey();
    };
    const ownTicket = () => new URLSearchParams(fragmentWithTicket().slice(1)).get('sign-in') ?? '';
    // Asks for a ticket first, so that the made-up one is tried while this page does expect
    // somebody to return.
    ownTicket();
    await bring('made-up');
    await expect(page.rememberOfflineLease(forged, stranger.key)).rejects.toThrow('密钥已更换');
    await bring(ownTicket());
    expect(await page.rememberOfflineLease(forged, stranger.key)).toEqual(forged);
    expect(location.hash).toBe('');
  });

  test('is not brought back by setting the clock back', async () => {
    const lease = await signer.sign();
    await page.rememberOfflineLease(lease, signer.key);
    const start = Date.now();
    // Only Date is faked; the database and the cryptography still need real timers to finish.
    vi.useFakeTimers({ toFake: ['Date'] });
    vi.setSystemTime(start + 30 * 60_000);
    // This reading also raises the stored floor to 30 minutes after the start. Back at 20 minutes,
    // the allowance reaches only 25, so the lease is refused though it hasn't expired.
    expect(await page.currentOfflineLease()).toEqual(lease);
    vi.setSystemTime(start + 20 * 60_000);
    expect(await page.currentOfflineLease()).toBeNull();
    // Emptied so that the text found below must come from the new page's own reading.
    state.offlineLeaseError = '';
    expect(await openPage().currentOfflineLease()).toBeNull();
    expect(state.offlineLeaseError).toContain('时间慢了');
    expect(page.leaseTimeIsValid(lease)).toBe(false);
    // The device already keeps this very lease, so its issue time proves nothing new and the
    // stored floor stands.
    await expect(page.rememberOfflineLease(lease, signer.key)).rejects.toThrow('本机时间');
  });

  test('counts for nothing from the moment it is withdrawn', async () => {
    await page.rememberOfflineLease(await signer.sign(), signer.key);
    // The page locks its lease at once, before the database has removed it. Waiting for the
    // removal matters only to the new page further down.
    const { done } = page.invalidateOfflineLease();
    expect(window.lumatraOfflineAuthorizationLease).toBeNull();
    expect(await page.currentOfflineLease()).toBeNull();
    await done;
    expect(await openPage().currentOfflineLease()).toBeNull();
    const next = await signer.sign({ lease_id: 'lease-2' });
    await page.rememberOfflineLease(next, signer.key);
    expect(await page.currentOfflineLease()).toEqual(next);
  });

  test('ends in every open page when one of them withdraws it or signs out', async () => {
    const other = openPage();
    for (const end of [() => page.lockOfflineLease(), () => page.clear()]) {
      // Signing out ends the account as well, so each round starts by remembering it again.
      await page.rememberAuthenticatedData('/api/auth/me', ana);
      await page.rememberOfflineLease(await signer.sign(), signer.key);
      // Shows that the other page did count the lease, or the null below would prove nothing.
      // Nobody notifies that page; it reads the shared records and markers whenever it is asked.
      expect(await other.currentOfflineLease()).not.toBeNull();
      await end();
      expect(await other.currentOfflineLease()).toBeNull();
    }
  });

  test('is the newest of several that a page gets at once; two pages agree on one', async () => {
    const [first, second, third] = await Promise.all(['a', 'b', 'c'].map((lease_id) => signer.sign({ lease_id })));
    if (!first || !second || !third) throw new Error('Three leases were signed.');
    // The second call raises the page's count while the first is still being verified, which makes
    // the first stale. The third belongs to another page with a count of its own.
    const outcomes = await Promise.allSettled([
      page.rememberOfflineLease(first, signer.key),
      page.rememberOfflineLease(second, signer.key),
      openPage().rememberOfflineLease(third, signer.key),
    ]);
    expect(outcomes.map(({ status }) => status)).toEqual(['rejected', 'fulfilled', 'fulfilled']);
    // Two pages keep theirs one after the other; what the last of them has kept counts for both.
    const kept = await page.currentOfflineLease();
    // Which page writes last isn't fixed, so either lease may win, but both pages must then name
    // the same one.
    expect([second, third]).toContainEqual(kept);
    expect(await openPage().currentOfflineLease()).toEqual(kept);
  });

  test.each(['the line drops', 'the device’s storage fails'])(
    'counts on, here and after a reload, when %s while the next is checked',
    async (reason) => {
      const lease = await signer.sign();
      await page.rememberOfflineLease(lease, signer.key);
      const next = await signer.sign({ lease_id: 'lease-2' });
      let isConnected = true;
      // Only one write fails: the one that would keep the next lease. Later readings write the
      // floor and must succeed.
      if (reason !== 'the line drops') vi.spyOn(LocalDatabase.prototype, 'write').mockRejectedValueOnce(new Error());
      const checked = page.rememberOfflineLease(next, signer.key, { isCurrent: () => isConnected });
      expect(window.lumatraOfflineAuthorizationLease).toEqual(lease);
      if (reason === 'the line drops') isConnected = false;
      // Neither failure is a LeaseRefusal, so the last lease isn't dropped. The published one
      // would be replaced only after both the check and the write had succeeded.
      await expect(checked).rejects.toThrow();
      expect(window.lumatraOfflineAuthorizationLease).toEqual(lease);
      expect(await page.currentOfflineLease()).toEqual(lease);
      expect(await openPage().currentOfflineLease('u1')).toEqual(lease);
    },
  );

  test('proves the time to a device whose clock was fast', async () => {
    // Ten hours, so that the lease is still good when the clock runs two hours fast.
    const expires_at = new Date(Date.now() + 10 * 3_600_000).toISOString();
    const lease = await signer.sign({ expires_at });
    await page.rememberOfflineLease(lease, signer.key);
    const start = Date.now();
    vi.useFakeTimers({ toFake: ['Date'] });
    vi.setSystemTime(start + 2 * 3_600_000);
    expect(await page.currentOfflineLease()).toEqual(lease);
    // The clock is right again, but the floor stands at two hours: 1 minute plus the allowance of
    // 5 is far behind it.
    vi.setSystemTime(start + 60_000);
    expect(await page.currentOfflineLease()).toBeNull();
    const next = await signer.sign({ lease_id: 'lease-2' });
    // A lease with a new id brings its own issue time as the floor and replaces the one two hours
    // ahead. The next two lines check this on the window and in the database.
    await page.rememberOfflineLease(next, signer.key);
    expect(page.leaseTimeIsValid(next)).toBe(true);
    expect(await openPage().currentOfflineLease()).toEqual(next);
  });

  test('is dropped when the account changes while it is checked', async () => {
    const accepting = page.rememberOfflineLease(await signer.sign(), signer.key);
    // The expectation is attached before the account changes, so that the rejection finds a
    // handler whenever it comes.
    const refused = expect(accepting).rejects.toThrow();
    await page.rememberAuthenticatedData('/api/auth/me', luis);
    await refused;
    expect(await page.currentOfflineLease()).toBeNull();
  });

  test('is handed over unpublished on request', async () => {
    const lease = await signer.sign();
    window.lumatraOfflineAuthorizationLease = null;
    const accepted = await page.rememberOfflineLease(lease, signer.key, { publish: false });
    expect(accepted.lease).toEqual(lease);
    expect(accepted.trustedFloorMs).toBeGreaterThan(Date.now() - 60_000);
    expect(window.lumatraOfflineAuthorizationLease).toBeNull();
    expect(accepted.isCurrent()).toBe(true);
    // The test handed over with the lease is tied to the lease generation, which a withdrawal
    // raises at once, before anything is removed.
    page.invalidateOfflineLease();
    expect(accepted.isCurrent()).toBe(false);
  });

  test('is locked when the server no longer stands by it', async () => {
    const api = vi.fn();
    vi.stubGlobal('lumatraApi', api);
    // Without a lease there is nothing to ask about, so the server isn't called.
    expect(await page.reconcileOfflineLease()).toBeNull();
    expect(api).not.toHaveBeenCalled();

    const lease = await signer.sign();
    await page.rememberOfflineLease(lease, signer.key);
    api.mockResolvedValueOnce({ status: 'active' });
    expect(await page.reconcileOfflineLease()).toEqual({ status: 'active' });
    expect(api.mock.calls[0]?.[1].json).toEqual({ lease });
    expect(await page.currentOfflineLease()).toEqual(lease);
    // So says the sign-in page of a public network.
    api.mockResolvedValueOnce(new Response('<html></html>'));
    // A Response has a status too, but a number. Were it taken for an answer, 200 would differ
    // from 'active' and lock a good lease.
    expect(await page.reconcileOfflineLease()).toBeNull();
    expect(await page.currentOfflineLease()).toEqual(lease);

    api.mockResolvedValueOnce({ status: 'reauthorization_required' });
    state.databaseAccessSession = accessSession({ offline_lease: lease });
    await page.reconcileOfflineLease();
    expect(await page.currentOfflineLease()).toBeNull();
    // The session in memory holds a copy of the lease, which has to go along with the stored one.
    expect(state.databaseAccessSession).not.toHaveProperty('offline_lease');
  });
});
