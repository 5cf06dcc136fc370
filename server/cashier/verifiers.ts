import { createHash, createHmac, pbkdf2, randomBytes, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';
import {
  type OfflineCashierCredential,
  type OfflineEntryProof,
  offlineProofLabel,
  offlineVerifier,
} from '../../contract/offline-cashiers';
import type { CashierRow } from './cashiers';

/** What a till needs to recognise a cashier's password while it can't ask, and how it shows later that it did. */

const deriveKey = promisify(pbkdf2);
const keyLength = 32;

const sha256 = (bytes: Buffer): Buffer => createHash('sha256').update(bytes).digest();
const hmac = (key: Buffer, text: string): Buffer => createHmac('sha256', key).update(text).digest();

/** Salt and verifier as they are kept; null for a password that no till can check by itself. */
export async function newVerifier(password: string): Promise<string | null> {
  if (!offlineVerifier.password.test(password)) return null;
  const salt = randomBytes(16);
  const text = Buffer.from(password).toString('base64');
  const saltedKey = await deriveKey(text, salt, offlineVerifier.iterations, keyLength, 'sha256');
  const verifier = sha256(hmac(saltedKey, offlineVerifier.clientKeyLabel));
  return `${salt.toString('base64')}$${verifier.toString('hex')}`;
}

export function credentialOf({ id, number, name, offline_verifier }: CashierRow): OfflineCashierCredential | undefined {
  const [salt, verifier] = offline_verifier?.split('$') ?? [];
  return salt && verifier ? { id, number, name, salt, iterations: offlineVerifier.iterations, verifier } : undefined;
}

/** Whether somebody who knew this cashier's password made the proof, under the grant with this signature. */
export function isProven(proof: OfflineEntryProof, verifier: string, grantSignature: string): boolean {
  const { client_proof, ...said } = proof;
  const storedKey = Buffer.from(verifier, 'hex');
  const sent = Buffer.from(client_proof, 'base64');
  if (storedKey.length !== keyLength || sent.length !== keyLength) return false;
  const { entry_id, shift_id, cashier_id, opening_cash_cents, operation_id, created_at } = said;
  const inOrder = [entry_id, shift_id, cashier_id, opening_cash_cents, operation_id, created_at];
  const mask = hmac(storedKey, JSON.stringify([offlineProofLabel, grantSignature, ...inOrder]));
  const clientKey = sent.map((byte, index) => byte ^ (mask[index] ?? 0));
  return timingSafeEqual(sha256(Buffer.from(clientKey)), storedKey);
}
