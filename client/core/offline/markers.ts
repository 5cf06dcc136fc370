import type { User } from '../../../contract/core';
import { keepText } from '../kept-texts';

/**
 * Two short texts in device storage tell every page of the product whose data and which lease the device holds. Pages
 * read them again after each wait, so what one page signs out or withdraws ends in the others too.
 */
export const accountMarker = 'varno-offline-account';
export const leaseMarker = 'varno-offline-lease';

/** After a sign-out; no fingerprint looks like it. */
export const clearedAccount = 'signed-out';
export const clearedLease = 'cleared';
export const invalidatedLease = 'invalidated:';
/** Stands for storage that can't be read, so that every comparison fails. */
const unreadable = 'device-storage-unreadable';

/** Null when there is no marker. */
export function readMarker(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return unreadable;
  }
}

/** Whether a page has accepted a lease since; a withdrawal and a sign-out leave marks of their own. */
export function namesLease(marker: string | null): boolean {
  const isOther = marker === null || marker === clearedLease || marker === unreadable;
  return !isOther && !marker.startsWith(invalidatedLease);
}

export function writeMarker(key: string, value: string): void {
  if (!keepText(key, value)) throw new Error('离线存储不可用');
}

/** For what must go on even when the device can't store it. */
export function tryWriteMarker(key: string, value: string): void {
  keepText(key, value);
}

export function accountFingerprint(user: Pick<Partial<User>, 'id' | 'user_number'>): string {
  return JSON.stringify([String(user.id ?? ''), String(user.user_number ?? '')]);
}
