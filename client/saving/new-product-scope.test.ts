/*
 * Tests for whom offlineNewProductScope yields a key, and when it yields null. The provided
 * services read scope, resource and lease at each call, so a test changes a variable and calls
 * key() again without providing anew. The module under test also remembers the last key it
 * granted, and that memory outlives a single test. beforeEach therefore rebuilds the variables and
 * clears the pending verification.
 */
import { beforeEach, expect, test } from 'vitest';
import type { OfflineAuthorizationLease } from '../../contract/core';
import type { DatabaseBackupScope } from '../backup/services';
import { provide } from '../core/services';
import { state } from '../core/state';
import type { ProjectedDatabaseResource } from '../database/services';
import { offlineNewProductScope } from './new-product-scope';

let scope: DatabaseBackupScope;
let resource: Partial<ProjectedDatabaseResource>;
let lease: Partial<OfflineAuthorizationLease> | null;

/** An employee’s phone, on which the owner lets him create products. */
beforeEach(() => {
  scope = {
    ...{ accountId: '1', resourceId: '7', deviceId: 'phone', permissionKey: '1|3' },
    ...{ authorized: true, android: true },
  };
  resource = { id: '7', database_fingerprint: 'f7', permissions: [], is_owner: false };
  lease = { permissions: ['view_products', 'create_product'], staff_role: 'employee', database_fingerprint: 'f7' };
  // With no verification pending, a missing lease means null, even if an earlier test left a
  // granted key behind.
  state.pendingLeaseVerification = null;
  provide({
    currentDatabaseBackupScope: () => scope,
    selectedDatabaseResource: () => resource as ProjectedDatabaseResource,
    activeOfflineAuthorizationLease: () => lease as OfflineAuthorizationLease | null,
  });
});

const key = () => offlineNewProductScope()?.key;

test('new products belong to one account, database and device, whatever else changes', () => {
  const own = key();
  // permissionKey isn't part of the key, so changed rights don't cut a user off from the products
  // he already keeps.
  scope = { ...scope, permissionKey: '2|4' };
  expect(key()).toBe(own);
  for (const change of [{ accountId: '2' }, { resourceId: '8' }, { deviceId: 'other' }]) {
    const before = scope;
    scope = { ...scope, ...change };
    // Undefined is ruled out too: a refusal would also differ from the first key, yet prove
    // nothing about the key's parts.
    expect([undefined, own]).not.toContain(key());
    scope = before;
  }
});

test.each<[string, () => unknown, boolean]>([
  ['the right to create lies in the lease', () => {}, true],
  ['the lease lacks the right', () => Object.assign(lease ?? {}, { permissions: ['view_products'] }), false],
  [
    'the database lists the right',
    () => {
      Object.assign(lease ?? {}, { permissions: ['view_products'] });
      // Rights listed by the database can stand in for create_product, but view_products must
      // still be in the lease.
      resource.effective_permissions = ['create_product'];
    },
    true,
  ],
  ['the owner', () => Object.assign(lease ?? {}, { permissions: ['view_products'], staff_role: 'owner' }), true],
  ['the lease is for another database', () => Object.assign(lease ?? {}, { database_fingerprint: 'f8' }), false],
  ['the copy may not be read', () => Object.assign(scope, { authorized: false }), false],
  ['there is no lease', () => (lease = null), false],
  [
    'the desktop needs none',
    () => {
      lease = null;
      // Without android the lease isn't looked at.
      scope.android = false;
    },
    true,
  ],
])('%s', (_when, change, isAllowed) => {
  change();
  expect(key() !== undefined).toBe(isAllowed);
});

test('while a new lease is verified, the last one counts', () => {
  // This call makes the module remember the key as granted; the next one, without a lease, is
  // compared with it.
  const own = key();
  lease = null;
  state.pendingLeaseVerification = { promise: Promise.resolve() } as unknown as typeof state.pendingLeaseVerification;
  expect(key()).toBe(own);
  // The other account gives another key, which no lease has granted.
  scope.accountId = '2';
  expect(key()).toBeUndefined();
});
