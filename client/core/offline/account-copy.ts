/*
 * Takes the signed-in user out of a server reply and stores him in the device's database, with the
 * dashboard or account that came along. Only the dashboard, `me` and `account` addresses yield a
 * user; a reply from elsewhere writes nothing. A change of account is first noted on the device,
 * which raises its generation counters, and the write then runs under a test bound to the new
 * generation, so a later switch outdates it.
 */
import { corePaths, type User } from '../../../contract/core';
import { type Dashboard, databasePaths } from '../../../contract/database';
import { type CurrencyTest, holdCurrent } from '../current';
import { always, type OfflineDevice } from './device';
import { keepRecord, readRecord, removeRecord } from './local-database';
import { accountFingerprint, accountMarker, writeMarker } from './markers';
import { isSameUser, offlineUser } from './offline-user';

/** Keeps who is signed in, with his dashboard and account. Data of another account go first, in the same transaction. */
export async function rememberAccount(
  device: OfflineDevice,
  address: string,
  reply: unknown,
  callerIsCurrent: CurrencyTest = always,
): Promise<boolean> {
  const path = address.split('?')[0];
  const dashboard = path === databasePaths.dashboard && isRecord<Dashboard>(reply) ? reply : null;
  const user = offlineUser(dashboard ? dashboard.current_user : signedInUser(path, reply));
  if (!user || !callerIsCurrent()) return false;
  switchAccount(device, accountFingerprint(user));
  // Has to follow `switchAccount`: held earlier, the test would be outdated by the switch's own
  // raise of the counter.
  const isSameAccount = holdCurrent(() => device.accountGeneration);
  const isCurrent = (): boolean => isSameAccount() && callerIsCurrent();

  await device.database.write(['datasets', 'meta'], isCurrent, async (transaction) => {
    // Read before the new record replaces it below, as this is the only trace here of whose data
    // the stores hold.
    const before = await readRecord(transaction, 'offline_auth');
    if (before?.current_user && !isSameUser(before.current_user, user)) {
      transaction.objectStore('datasets').clear();
      removeRecord(transaction, 'dashboard');
      removeRecord(transaction, 'account');
      removeRecord(transaction, 'offline_authorization_lease');
      window.lumatraOfflineAuthorizationLease = null;
    }
    keepRecord(transaction, 'offline_auth', { current_user: user, cached_at: new Date().toISOString() });
    if (dashboard) keepRecord(transaction, 'dashboard', { ...dashboard, current_user: user });
    if (path === corePaths.account) keepRecord(transaction, 'account', user);
  });
  // Neither awaited nor reported: the records are written by now, and a refusal doesn't change the
  // result.
  askForLastingStorage().catch(() => undefined);
  return true;
}

/** Without it the browser may drop the copy when the disk is full. */
export async function askForLastingStorage(): Promise<void> {
  await navigator.storage?.persist?.();
}

/** Two replies are the user himself. */
function signedInUser(path: string | undefined, reply: unknown): Partial<User> | null {
  return (path === corePaths.me || path === corePaths.account) && isRecord<User>(reply) ? reply : null;
}

/**
 * Checks only for a non-null object, hence `Partial`: callers can't rely on a field being there.
 */
function isRecord<T extends object>(value: unknown): value is Partial<T> {
  return typeof value === 'object' && value !== null;
}

function switchAccount(device: OfflineDevice, fingerprint: string): void {
  if (fingerprint === device.fingerprint) return;
  device.accountGeneration += 1;
  // The first account on a device without a fingerprint raises only `accountGeneration`. The lease
  // is dropped when one account replaces another.
  if (device.fingerprint) {
    device.leaseGeneration += 1;
    window.lumatraOfflineAuthorizationLease = null;
  }
  device.database.abortOutdated();
  writeMarker(accountMarker, fingerprint);
  device.fingerprint = fingerprint;
}
