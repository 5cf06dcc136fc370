import type { Database } from 'better-sqlite3';
import { deviceDisabled } from '../../contract/team';
import type { Id } from '../../contract/values';
import type { Account } from '../core/accounts';
import type { SignIn, SignInDevice } from '../core/sign-ins';
import { notAllowed } from '../requests/errors';

/** At so many devices an account may be signed in; developers look after many shops. */
export const mostDevices = 10;

/** Where an account has given its right password, whether it is signed in there now or not. */
export function isKnownDevice(db: Database, accountId: Id, deviceKey: string): boolean {
  const known = db.prepare('SELECT 1 FROM known_devices WHERE account_id = ? AND device_key = ?');
  return known.get(accountId, deviceKey) !== undefined;
}

export function refuseDisabledDevice(db: Database, accountId: Id, deviceKey: string): void {
  const disabled = db.prepare('SELECT 1 FROM known_devices WHERE account_id = ? AND device_key = ? AND disabled = 1');
  if (disabled.get(accountId, deviceKey)) throw notAllowed('这台设备已被禁用，不能使用此账号。', deviceDisabled.code);
}

export function rememberSignIn(db: Database, accountId: Id, device: SignInDevice, now: number): void {
  db.prepare(
    `INSERT INTO known_devices (account_id, device_key, device_name, device_info, client_platform, client_version, address,
       first_signed_in_at, last_signed_in_at)
     VALUES (@account_id, @device_key, @device_name, @device_info, @client_platform, @client_version, @address, @now, @now)
     ON CONFLICT DO UPDATE SET device_name = excluded.device_name, device_info = excluded.device_info,
       client_platform = excluded.client_platform, client_version = excluded.client_version, address = excluded.address,
       last_signed_in_at = excluded.last_signed_in_at`,
  ).run({ ...device, account_id: accountId, now });
}

/** A device too many ends the sign-ins at the one that was unused longest, never at the one that has just come. */
export function endUnusedDevices(db: Database, account: Account, newestKey: string): void {
  if (account.developer_access) return;
  db.prepare(
    `DELETE FROM sign_ins WHERE account_id = @id AND device_key IN (
       SELECT device_key FROM sign_ins WHERE account_id = @id AND device_key <> @newestKey
       GROUP BY device_key ORDER BY MAX(last_used_at) DESC, MAX(created_at) DESC LIMIT -1 OFFSET @others)`,
  ).run({ id: account.id, newestKey, others: mostDevices - 1 });
}

/** Ends all sign-ins of the account but this one; answers at how many other devices. */
export function endOtherSignIns(db: Database, { id, account_id, device_key }: SignIn): number {
  const ended = db
    .prepare<[Id, Id], { device_key: string }>(
      'DELETE FROM sign_ins WHERE account_id = ? AND id <> ? RETURNING device_key',
    )
    .all(account_id, id);
  const others = new Set(ended.map((signIn) => signIn.device_key));
  others.delete(device_key);
  return others.size;
}
