/*
 * Checks how a stored grant turns into flags, words and effective permissions, by plain calls on
 * records built here. The `grant` helper fills both the lists per network and the older flat
 * fields, so a case overrides just the part it is about. The cases go from reading a grant,
 * through its summary text and the flags that are sent, to a database seen over one connection
 * mode and the permission that a request path needs.
 */
import { describe, expect, test } from 'vitest';
import type { DatabaseAccessSession, DatabaseResource, PermissionCode } from '../../../contract/database';
import type { GrantedRecord } from '../../team/services';
import { choices, grantFlags, project, requestPermission, summary, withImpliedRights } from './device-permissions';

/**
 * The flat `permissions` and the scopes, which open the LAN alone, are set beside the network
 * lists but have no effect on the rights until `changes` sets `network_permissions` to undefined.
 */
function grant(lan: PermissionCode[], remote: PermissionCode[], changes: Partial<GrantedRecord> = {}): GrantedRecord {
  const scopes = { lan_read: true, lan_write: true, remote_read: false, remote_write: false };
  return {
    permissions: [...lan, ...remote],
    network_permissions: { lan, remote },
    granted_access_scopes: scopes,
    developer_remote_allowed: true,
    ...changes,
  };
}

/**
 * Names come out in the key order of `grantFlags`, LAN before remote, and `toEqual` compares that
 * order too.
 */
const given = (record: GrantedRecord): string[] =>
  Object.entries(choices(record)).flatMap(([name, isGiven]) => (isGiven ? [name] : []));

describe('the rights of a grant', () => {
  // In the last case the scopes tick both lan_read and lan_write, but the flat list holds
  // view_products alone: reading follows from its flag, while editing lacks a name that counts as
  // writing.
  test.each<[string, GrantedRecord, string[]]>([
    ['follow each network by itself', grant(['view_products'], ['view_sales']), ['lan_read', 'remote_reports']],
    ['take every way to change products for editing', grant(['edit_stock'], []), ['lan_write']],
    ['know the older words for a whole group', grant(['write'], []), ['lan_write', 'lan_reports']],
    [
      'need both the older flag and a permission for editing',
      grant(['view_products'], [], { network_permissions: undefined }),
      ['lan_read'],
    ],
  ])('%s', (_, record, expected) => {
    expect(given(record)).toEqual(expected);
  });

  test('in words say when the account has no remote service, whatever was ticked', () => {
    const record = grant(['view_products', 'edit_product'], ['view_products']);
    expect(summary(record)).toBe('局域网：查看商品、编辑商品；外网远程：查看商品');
    expect(summary({ ...record, developer_remote_allowed: false })).toContain('外网远程：远程服务未开通');
    expect(summary(grant([], []))).toBe('局域网：未开放；外网远程：未开放');
  });

  // The implied right stays on its own network: writing from outside opens remote_read and leaves
  // lan_read false.
  test('that are sent let whoever changes products see them, too', () => {
    const writesRemotely = grantFlags((network, right) => network === 'remote' && right === 'write');
    expect(withImpliedRights(writesRemotely)).toMatchObject({ remote_read: true, remote_write: true, lan_read: false });
  });
});

describe('a database on the way in use', () => {
  const resource: DatabaseResource = JSON.parse(
    '{"id":"7","is_owner":false,"permissions":["view_products","view_sales"],"network_permissions":{"lan":["view_products","view_sales","edit_product"],"remote":["view_products"]}}',
  );
  const session: DatabaseAccessSession = JSON.parse(
    '{"resource_id":"7","remote":false,"permissions":["view_products"]}',
  );

  // In the first row edit_product falls out of the LAN list because the resource's own
  // `permissions` lack it. In the second the session matches database and way, so view_sales goes
  // as well. In the third the session is for the LAN and has no say over the remote list.
  test.each([
    ['lan', null, ['view_products', 'view_sales']],
    ['lan', session, ['view_products']],
    ['remote', session, ['view_products']],
    ['unavailable', null, []],
  ])('on "%s" offers what the owner opened there and the session confirms', (mode, present, expected) => {
    expect(project(resource, mode, present).effective_permissions).toEqual(expected);
  });

  // `toBe` asks for the same object, so an owner's resource gains no `effective_permissions` key.
  test('stays as it is for its owner', () => {
    const own = { ...resource, is_owner: true };
    expect(project(own, 'lan', null)).toBe(own);
  });
});

// Two of the sales paths also lie below /api/pos-products, so these rows hold the order of the two
// checks in place.
test.each([
  ['/api/pos-sales/documents?page=1', 'view_sales'],
  ['/api/pos-products/123/recent-sales', 'view_sales'],
  ['/api/pos-products/sales/summary-batch?codes=1,2', 'view_sales'],
  ['/api/pos-products/123', 'view_products'],
  ['/api/pos-products?limit=5', 'view_products'],
  ['/api/catalog/product?resource_id=7', 'view_products'],
  ['/api/pos-products-of-others', null],
  ['/api/account', null],
])('a request to %s needs %s', (path, permission) => {
  expect(requestPermission(path)).toBe(permission);
});
