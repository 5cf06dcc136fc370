/*
 * Checks which account, database, device and rights the page takes itself to work for as its state
 * and services change. Before each test a page is opened and a lease is put into the shared
 * `state`; a test then replaces services or overwrites state and asks again. Where the last known
 * identity matters, a first call has to record it before the database is taken away. The last
 * tests cover the catalogue's copy and a reopened product draft, which rest on the same state.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { openScriptedPage } from '../requests-under-test';
import { provide, services } from '../services';
import { forgetIdentity } from '../sessions/lease-bookkeeping';
import { state } from '../state';

const hour = 3_600_000;
/**
 * Issued an hour ago and running out in an hour, so it is in force by the real clock while the
 * tests run.
 */
const lease = {
  lease_id: 'l1',
  user_id: '1',
  resource_id: '7',
  device_id: 'd1',
  permission_version: '3',
  permissions: ['view_products'],
  issued_at: new Date(Date.now() - hour).toISOString(),
  expires_at: new Date(Date.now() + hour).toISOString(),
};

beforeEach(() => {
  openScriptedPage();
  Object.assign(state, { offlineAuthorizationLease: lease });
});
// Takes the stubbed `VarnoCatalogReference` away again, so that its refusal doesn't reach a later
// test.
afterEach(() => vi.unstubAllGlobals());

describe('the identity under which the page works', () => {
  test('names the device and its rights while a lease is in force', () => {
    expect(services.currentScopedIdentity()).toMatchObject({
      account_key: '1',
      resource_id: '7',
      device_id: 'd1',
      permission_version: '3',
      lease_id: 'l1',
      lease_valid: true,
      permissions: ['view_products'],
    });
    // A lease without a list of permissions stays valid but grants none: the identity answers an
    // empty list instead of null.
    Object.assign(state, { offlineAuthorizationLease: { ...lease, permissions: null } });
    expect(services.currentScopedIdentity()).toMatchObject({ lease_valid: true, permissions: [] });
  });

  test('has no lease without its database', () => {
    // The identity hasn't been asked for yet in this test, so there is no earlier one to fall back
    // on. The account is still named, since it comes from the state.
    provide({ selectedDatabaseResource: () => null });
    expect(services.currentScopedIdentity()).toMatchObject({ resource_id: '', lease_valid: false, device_id: '' });
    expect(window.lumatraOutageAccountContext?.()).toEqual({ account_key: '1', resource_id: '' });
  });
});

describe('an identity that was known', () => {
  const holding = { account_key: '1', resource_id: '7', device_id: 'd1', permission_version: '3', lease_valid: true };

  // Unknown and changed are told apart here. A null account may still be the same person, so the
  // identity holds; account 2 differs from the recorded 1 and ends it. An empty list of databases
  // is a known loss, unlike a selection that merely answers null.
  test.each<[string, Partial<typeof state>, object]>([
    ['holds while the page has lost sight of its database', {}, holding],
    ['holds while nobody knows who is signed in', { account: null }, holding],
    [
      'keeps its device without an authorization',
      { offlineAuthorizationLease: null },
      { ...holding, lease_valid: false },
    ],
    [
      'ends with another account',
      { account: { id: '2' } as never },
      { account_key: '2', resource_id: '', device_id: '' },
    ],
    [
      'ends when the account has no database any more',
      { databaseAccess: { resources: [] } as never },
      { resource_id: '', device_id: '', lease_valid: false },
    ],
  ])('%s', (_, change, expected) => {
    // More than a check: this call records the last known identity, on which the second call falls
    // back.
    expect(services.currentScopedIdentity()).toMatchObject(holding);
    provide({ selectedDatabaseResource: () => null });
    Object.assign(state, change);
    expect(services.currentScopedIdentity()).toMatchObject(expected);
  });

  test('ends with the sign-out, whoever the page still shows', () => {
    // Called for its effect alone, so that there is a recorded identity to forget.
    services.currentScopedIdentity();
    provide({ selectedDatabaseResource: () => null });
    // The state still names the same account, so comparing accounts wouldn't end the identity; the
    // record itself has to go.
    forgetIdentity();
    expect(services.currentScopedIdentity()).toMatchObject({ resource_id: '', device_id: '', lease_valid: false });
  });
});

describe('the copy of the catalogue', () => {
  beforeEach(() => {
    provide({ catalogFoundationResource: () => ({ id: '7' }), catalogBackupScopeKey: () => '["7","1"]' });
  });

  test('may be read under the lease, until the server refuses its scope', () => {
    expect(services.catalogBackupContext()).toMatchObject({ key: '["7","1"]', resource: '7', canReadBackup: true });
    // The lease is still in force, so the refusal of this very scope key is what turns the answer.
    vi.stubGlobal('VarnoCatalogReference', { isDenied: (scope: string) => scope === '["7","1"]' });
    expect(services.catalogBackupContext().canReadBackup).toBe(false);
  });

  test('belongs to nobody before the account is known', () => {
    // The stub would still give a key, yet the context's key must come out empty.
    state.account = null;
    expect(services.catalogBackupContext()).toMatchObject({ key: '', canReadBackup: false });
  });
});

// The draft's base returns as captured, but the counters move on from their present values: the
// generation, set to 4 after the capture, becomes 5, and the request number goes from 2 to 3.
// Going back to captured numbers could let replies to older work match again.
test('a reopened draft stops the editor work of an earlier opening', () => {
  const base = { barcode: '779' };
  Object.assign(state, { onlineProductDraftBase: base, posRecentSalesRequestId: 2 });
  const context = services.captureProductDraftContext();
  Object.assign(state, { onlineProductDraftBase: null, posEditorOpenGeneration: 4, posEditorSavePending: true });
  services.restoreProductDraftContext(context);
  expect(state).toMatchObject({
    onlineProductDraftBase: base,
    posEditorOpenGeneration: 5,
    posRecentSalesRequestId: 3,
    posEditorSavePending: false,
  });
});
