import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { openScriptedPage } from '../requests-under-test';
import { provide, services } from '../services';
import { state } from '../state';

const hour = 3_600_000;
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
    Object.assign(state, { offlineAuthorizationLease: { ...lease, permissions: null } });
    expect(services.currentScopedIdentity()).toMatchObject({ lease_valid: true, permissions: [] });
  });

  test('has no lease without its database', () => {
    provide({ selectedDatabaseResource: () => null });
    expect(services.currentScopedIdentity()).toMatchObject({ resource_id: '', lease_valid: false, device_id: '' });
    expect(window.lumatraOutageAccountContext?.()).toEqual({ account_key: '1', resource_id: '' });
  });
});

describe('the copy of the catalogue', () => {
  beforeEach(() => {
    provide({ catalogFoundationResource: () => ({ id: '7' }), catalogBackupScopeKey: () => '["7","1"]' });
  });

  test('may be read under the lease, until the server refuses its scope', () => {
    expect(services.catalogBackupContext()).toMatchObject({ key: '["7","1"]', resource: '7', canReadBackup: true });
    vi.stubGlobal('VarnoCatalogReference', { isDenied: (scope: string) => scope === '["7","1"]' });
    expect(services.catalogBackupContext().canReadBackup).toBe(false);
  });

  test('belongs to nobody before the account is known', () => {
    state.account = null;
    expect(services.catalogBackupContext()).toMatchObject({ key: '', canReadBackup: false });
  });
});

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
