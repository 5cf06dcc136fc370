/*
 * Makes the user record kept for offline pages and compares users by fingerprint; in both, a
 * missing or empty id means no user.
 */
import type { User } from '../../../contract/core';
import type { OfflineUser } from './local-database';
import { accountFingerprint } from './markers';

/** A record without an id is no user. */
export function offlineUser(user: Partial<User> | null | undefined): OfflineUser | null {
  return hasId(user) ? { ...user, developer_access: false, offline_session: true } : null;
}

/**
 * Two missing users are not the same: null against null gives false.
 */
export function isSameUser(one: Partial<User> | null | undefined, other: Partial<User> | null | undefined): boolean {
  return hasId(one) && hasId(other) && accountFingerprint(one) === accountFingerprint(other);
}

function hasId(user: Partial<User> | null | undefined): user is User {
  return Boolean(user?.id);
}
