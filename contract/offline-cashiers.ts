import type { CashFloat, CashierIdentity, CashierShift } from './checkout';
import type { LeaseSigningKey } from './core';
import type { Cents, Hash, Id, Instant } from './values';

/**
 * How a device knows a cashier's password without having it. The salted key is PBKDF2 of the Base64 text of the password,
 * the client key its HMAC over `clientKeyLabel`, the verifier the digest of the client key; all with SHA-256.
 */
export const offlineVerifier = {
  iterations: 210_000,
  clientKeyLabel: 'Client Key',
  /** What people can type on any keyboard. Other passwords open the till only online. */
  password: /^[ -~]{1,128}$/,
} as const;

export interface OfflineCashierCredential extends CashierIdentity {
  /** Base64. */
  salt: string;
  iterations: typeof offlineVerifier.iterations;
  verifier: Hash;
}

export const offlineGrantKind = 'cashier-offline-v1';
/** Seconds. */
export const longestOfflineGrant = 86_400;

/** Who may open the till on a device while the server can't be asked. Signed like a lease, with a key of its own. */
export interface OfflineCashierGrant extends LeaseSigningKey {
  kind: typeof offlineGrantKind;
  resource_id: Id;
  user_id: Id;
  device_id: Id;
  store_id: Id;
  register_code: string;
  source: string;
  /** Unix seconds, as the end. */
  issued_at: number;
  expires_at: number;
  opening_cash: CashFloat;
  /** Open on this device. */
  current_shift?: CashierShift;
  current_cashier_id?: number;
  cashiers: OfflineCashierCredential[];
  signature: string;
}

export const offlineGrantScheme = 'rsa-oaep-aes-gcm-v1';

/**
 * The grant as it travels: its JSON text sealed with AES-GCM, whose key is sealed for `offline_key` of the request.
 * Additional data: the JSON text of [resource_id, user_id, device_id]. All but the scheme and the key's id in Base64.
 */
export interface OfflineGrantEnvelope {
  scheme: typeof offlineGrantScheme;
  /** Digest of the `offline_key`. */
  key_id: Hash;
  nonce: string;
  wrapped_key: string;
  ciphertext: string;
}

export const offlineProofLabel = 'cashier-offline-entry-v1';

/** Says that somebody who knew the cashier's password opened the till. */
export interface OfflineEntryProof {
  entry_id: Id;
  shift_id: Id;
  cashier_id: number;
  opening_cash_cents: Cents;
  operation_id: Id;
  created_at: Instant;
  /**
   * The client key, each of its bits changed by the verifier's HMAC over the JSON text of [`offlineProofLabel`, the
   * grant's signature, all of the above in their order].
   */
  client_proof: string;
}

export interface OfflineEntrySync {
  resource_id: Id;
  /** As it was issued. */
  grant: OfflineCashierGrant;
  proof: OfflineEntryProof;
}
