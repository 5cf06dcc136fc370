/*
 * Checks a typed password against the verifier in a grant and makes the proof that goes with an
 * opening. The keys derived in the check are handed on to proofOf only on a match. The proof is
 * clientKey under a mask made with storedKey, so whoever has storedKey can lift the mask, hash the
 * result and compare.
 */
import {
  type OfflineCashierCredential,
  type OfflineEntryProof,
  offlineProofLabel,
  offlineVerifier,
} from '../../../contract/offline-cashiers';
import { type Bytes, fromBase64, toBase64, toHex, utf8 } from '../../core/bytes';

/** Recognises a cashier's password without having it, and shows the server later that it was typed. */

export interface KnownPassword {
  clientKey: Bytes;
  storedKey: Bytes;
}

async function hmac(key: ArrayBuffer | Bytes, text: string): Promise<Bytes> {
  const imported = await crypto.subtle.importKey('raw', key, { name: 'HMAC', hash: 'SHA-256' }, false, ['sign']);
  return new Uint8Array(await crypto.subtle.sign('HMAC', imported, utf8(text)));
}

/** Null when it is another password. */
export async function checkPassword(
  password: string,
  { salt, verifier }: OfflineCashierCredential,
): Promise<KnownPassword | null> {
  // The derivation takes the Base64 text, not the password: 4711 goes in as NDcxMQ==. A verifier
  // made otherwise would never match.
  const typed = utf8(toBase64(utf8(password)));
  const imported = await crypto.subtle.importKey('raw', typed, 'PBKDF2', false, ['deriveBits']);
  const { iterations, clientKeyLabel } = offlineVerifier;
  const use = { name: 'PBKDF2', hash: 'SHA-256', salt: fromBase64(salt), iterations };
  const clientKey = await hmac(await crypto.subtle.deriveBits(use, imported, 256), clientKeyLabel);
  const storedKey = new Uint8Array(await crypto.subtle.digest('SHA-256', clientKey));
  return isSame(toHex(storedKey), verifier) ? { clientKey, storedKey } : null;
}

/** Takes as long for the first difference as for the last. */
function isSame(one: string, other: string): boolean {
  // Different lengths already count as a difference. Beyond the end of `other` charCodeAt gives
  // NaN, which XOR takes as 0.
  let difference = one.length ^ other.length;
  for (let index = 0; index < one.length; index += 1) difference |= one.charCodeAt(index) ^ other.charCodeAt(index);
  return difference === 0;
}

export async function proofOf(
  opening: Omit<OfflineEntryProof, 'client_proof'>,
  { clientKey, storedKey }: KnownPassword,
  grantSignature: string,
): Promise<OfflineEntryProof> {
  const { entry_id, shift_id, cashier_id, opening_cash_cents, operation_id, created_at } = opening;
  // The order belongs to the proof: the same values in another order give another mask.
  const said = [entry_id, shift_id, cashier_id, opening_cash_cents, operation_id, created_at];
  const mask = await hmac(storedKey, JSON.stringify([offlineProofLabel, grantSignature, ...said]));
  const client_proof = toBase64(clientKey.map((byte, index) => byte ^ (mask[index] ?? 0)));
  return { entry_id, shift_id, cashier_id, opening_cash_cents, operation_id, created_at, client_proof };
}
