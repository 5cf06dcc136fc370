import {
  createPrivateKey,
  createPublicKey,
  generateKeyPairSync,
  type KeyObject,
  randomUUID,
  sign,
  verify,
} from 'node:crypto';
import type { Database } from 'better-sqlite3';
import type { LeaseSigningKey, OfflineAuthorizationLease } from '../../contract/core';
import { staffRole } from '../core/users';
import { canonicalJson } from '../requests/idempotency';
import type { Shop } from '../shop';
import { type AccountRights, accountRights, type Caller } from './grants';

/** A long weekend without a connection must not close the shop. */
const lastsMs = 7 * 86_400_000;
const keyName = 'lease_signing_key';

/** Devices accept only the first key that they met, so the server keeps it for good. */
export class LeaseSigner {
  private readonly privateKey: KeyObject;
  readonly key: LeaseSigningKey;

  constructor(db: Database) {
    const known = db.prepare<[string], { value: string }>('SELECT value FROM settings WHERE name = ?').get(keyName);
    const pem = known?.value ?? newKey(db);
    this.privateKey = createPrivateKey(pem);
    const { x } = createPublicKey(this.privateKey).export({ format: 'jwk' });
    const publicKey = Buffer.from(x ?? '', 'base64url');
    this.key = {
      signature_algorithm: 'Ed25519',
      signing_key_id: publicKey.toString('hex').slice(0, 16),
      public_key: publicKey.toString('base64'),
    };
  }

  sign(lease: Omit<OfflineAuthorizationLease, 'signature' | keyof LeaseSigningKey>): OfflineAuthorizationLease {
    const content = { ...lease, ...this.key };
    const signature = sign(null, Buffer.from(canonicalJson(content)), this.privateKey).toString('base64');
    return { ...content, signature };
  }

  isGenuine(lease: Record<string, unknown>): boolean {
    const { signature, ...content } = lease;
    if (typeof signature !== 'string') return false;
    const bytes = Buffer.from(canonicalJson(content));
    return verify(null, bytes, createPublicKey(this.privateKey), Buffer.from(signature, 'base64'));
  }
}

function newKey(db: Database): string {
  const pem = generateKeyPairSync('ed25519').privateKey.export({ format: 'pem', type: 'pkcs8' }).toString();
  db.prepare('INSERT INTO settings (name, value) VALUES (?, ?)').run(keyName, pem);
  return pem;
}

/** What a device may go on doing without a connection; nothing for those who may not even read products. */
export function issueLease(shop: Shop, caller: Caller, rights: AccountRights): OfflineAuthorizationLease | undefined {
  if (!rights.permissions.includes('view_products')) return undefined;
  const now = shop.now();
  return shop.leases.sign({
    lease_id: randomUUID(),
    user_id: caller.accountId,
    resource_id: rights.resource.id,
    device_id: caller.deviceId,
    grant_id: rights.grant?.id ?? `owner-${rights.resource.id}`,
    grant_version: rights.grant?.version ?? rights.resource.version,
    permission_version: rights.permissionVersion,
    permissions: [...rights.permissions],
    staff_role: staffRole(rights) ?? 'employee',
    database_fingerprint: rights.resource.database_fingerprint,
    issued_at: new Date(now).toISOString(),
    expires_at: new Date(now + lastsMs).toISOString(),
  });
}

/** Whether a device's authorization still says what the account may do. */
export function isLeaseCurrent(shop: Shop, caller: Caller, lease: Record<string, unknown>): boolean {
  if (!shop.leases.isGenuine(lease)) return false;
  const { user_id, device_id, resource_id, permission_version, expires_at } = lease;
  if (user_id !== caller.accountId || device_id !== caller.deviceId) return false;
  if (typeof resource_id !== 'string' || typeof expires_at !== 'string') return false;
  if (Date.parse(expires_at) <= shop.now()) return false;
  return [false, true].some(
    (remote) => accountRights(shop.db, resource_id, caller, remote)?.permissionVersion === permission_version,
  );
}
