import { readJson, readText, removeStored, writeJson, writeText } from '../storage';

/** A request for a device code that waits, in this tab, for the owner to sign in again. */
const DATABASE_PAIRING_REAUTH_KEY = 'varno-database-pairing-reauth';
const requesterKey = 'varno-database-pairing-requester';

export function keepInterruptedPairing(request: unknown, userId: string): void {
  writeJson(DATABASE_PAIRING_REAUTH_KEY, request, 'session');
  writeText(requesterKey, userId, 'session');
}

export function forgetInterruptedPairing(): void {
  removeStored(DATABASE_PAIRING_REAUTH_KEY, 'session');
  removeStored(requesterKey, 'session');
}

/**
 * Answers the request once, and only to the person who made it: somebody else who signs in next must not hand out a
 * code for their own database. Fails when the record can't be read.
 */
export function takeInterruptedPairing(userId: string): unknown {
  const text = readText(DATABASE_PAIRING_REAUTH_KEY, 'session');
  const request = readJson(DATABASE_PAIRING_REAUTH_KEY, 'session');
  const requester = readText(requesterKey, 'session');
  forgetInterruptedPairing();
  if (!text || requester !== userId) return null;
  if (typeof request !== 'object' || request === null) throw new Error('保存的授权申请无法读取，请重新填写。');
  return request;
}
