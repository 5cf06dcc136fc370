/*
 * Checks the rules for offering a backup as plain functions, without a page or a dialog: the key
 * that names a scope, the sorting of failed reads, and the test that a snapshot is whole and
 * belongs to the scope.
 */
import { describe, expect, test } from 'vitest';
import type { DatabaseBackupSnapshot } from '../../../contract/backup';
import type { DatabaseBackupScope } from '../services';
import { backupSnapshot as backup, backupScope as scope } from '../snapshot-under-test';
import { backupChoiceKey, isAuthorizationFailure, isOfferableFailure, validBackup } from './rules';

test('a scope without an account or a database allows no backup', () => {
  expect(backupChoiceKey({ ...scope, accountId: '' })).toBe('');
  expect(backupChoiceKey({ ...scope, resourceId: '' })).toBe('');
  // The key holds account, database, device and permission as texts, then whether the scope is
  // authorized.
  expect(backupChoiceKey(scope)).toBe('["1","7","none","none|3",true]');
});

describe('a failed read', () => {
  // It has no status and would pass for a request without a reply; only its name keeps it from
  // being offered.
  const aborted = new DOMException('', 'AbortError');
  test.each([
    ['503', { status: 503 }, 'offered'],
    ['500', { status: 500 }, 'offered'],
    ['408', { status: 408 }, 'offered'],
    ['without a reply', new TypeError('Failed to fetch'), 'offered'],
    ['404', { status: 404 }, 'ignored'],
    ['409', { status: 409 }, 'ignored'],
    ['that was given up', aborted, 'ignored'],
    ['401', { status: 401 }, 'denied'],
    ['403', { status: 0, statusCode: 403 }, 'denied'],
    ['503 for a lease that has run out', { status: 503, code: 'LEASE_EXPIRED' }, 'denied'],
  ])('%s', (_name, failure, outcome) => {
    // Both rules are checked for each failure. 'ignored' means that neither applies: a 404 neither
    // offers the backup nor takes it away.
    expect(isOfferableFailure(failure)).toBe(outcome === 'offered');
    expect(isAuthorizationFailure(failure)).toBe(outcome === 'denied');
  });
});

test.each<[string, Partial<DatabaseBackupSnapshot>, Partial<DatabaseBackupScope>]>([
  ['is unfinished', { complete: false }, {}],
  ['belongs to another account', { accountId: '2' }, {}],
  ['belongs to another database', { resourceId: '8' }, {}],
  ['may not be read here', {}, { authorized: false }],
  ['has an impossible count', { itemCount: -1 }, {}],
  ['has half a product', { itemCount: 2.5 }, {}],
  ['has no readable time', { lastSuccess: 'ayer' }, {}],
])('a backup that %s is no backup', (_name, change, scopeChange) => {
  // The unchanged pair must pass first, so that the refusal below can only come from the one
  // change.
  expect(validBackup(backup, scope)).toBe(true);
  expect(validBackup({ ...backup, ...change }, { ...scope, ...scopeChange })).toBe(false);
});
