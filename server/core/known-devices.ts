import type { Database } from 'better-sqlite3';
import type { LoginDeviceIdentity } from '../../contract/core';
import type { Id } from '../../contract/values';

type Device = Pick<LoginDeviceIdentity, 'device_key'>;

/** Devices where an account has given its right password, whether it is signed in there now or not. */
export function isKnownDevice(db: Database, accountId: Id, { device_key }: Device): boolean {
  const known = db.prepare('SELECT 1 FROM known_devices WHERE account_id = ? AND device_key = ?');
  return known.get(accountId, device_key) !== undefined;
}

export function rememberDevice(db: Database, accountId: Id, { device_key }: Device): void {
  db.prepare('INSERT OR IGNORE INTO known_devices (account_id, device_key) VALUES (?, ?)').run(accountId, device_key);
}
