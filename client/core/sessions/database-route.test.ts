/*
 * Checks which way a request takes, as a pure function of its address, its method and the
 * surroundings passed in, so no page state or server is needed. `around` describes a page
 * connected to database 7 on another host of the store network, and each test changes only what
 * its case depends on. The address check is tested by itself first, because a direct way exists
 * only where it returns an origin.
 */
import { describe, expect, it } from 'vitest';
import { type HostFacts, type RouteSurroundings, routeRequest } from './database-route';
import { safeLanBaseUrl } from './lan-address';

const page = 'http://localhost:3000';
const host = 'http://192.168.1.20:3001';

function around(changes: Partial<RouteSurroundings> = {}): RouteSurroundings {
  return {
    origin: page,
    connection: { mode: 'lan', label: '', reason: '', base_url: host, resource_id: '7' },
    access: null,
    sessionResourceId: '',
    // Two stores are known, each with its own database; any other gives empty text, which never
    // equals a connected id.
    databaseBehindStore: (storeId) => (storeId === 'database:7' ? '7' : storeId === 'database:8' ? '8' : ''),
    ...changes,
  };
}

const remote = around({ connection: { mode: 'remote', label: '', reason: '', resource_id: '7' } });

describe('safeLanBaseUrl', () => {
  // The result is the bare origin, so the trailing slash goes. 172.16 and 172.31 are the two ends
  // of a private range.
  it.each([
    ['http://192.168.1.20:3001/', host],
    ['http://172.16.0.1:3001', 'http://172.16.0.1:3001'],
    ['http://172.31.255.255', 'http://172.31.255.255'],
    ['http://localhost:3001', 'http://localhost:3001'],
    ['http://caja.local:3001', 'http://caja.local:3001'],
  ])('accepts %s', (address, origin) => {
    expect(safeLanBaseUrl(address)).toBe(origin);
  });

  // 172.15 and 172.32 lie just outside that range, and `10.0.0.1.example.com` only begins like a
  // private address. Anything beyond a plain http origin is refused as well.
  it.each([
    'http://172.15.0.1',
    'http://172.32.0.1',
    'http://192.169.1.1',
    'http://8.8.8.8:3001',
    'http://192.168.1.256',
    'http://10.0.0.1.example.com',
    'http://example.com',
    'https://192.168.1.20:3001',
    'http://192.168.1.20:3001/api',
    'http://192.168.1.20:3001/?a=1',
    'http://192.168.1.20:3001/#a',
    'http://user@192.168.1.20:3001',
    '192.168.1.20:3001',
    '',
    null,
  ])('refuses %s', (address) => {
    expect(safeLanBaseUrl(address)).toBe('');
  });
});

describe('routeRequest', () => {
  it('sends database requests straight to a host on the store network', () => {
    expect(routeRequest('/api/pos-products/779?x=1', 'PATCH', around())).toEqual({
      isDirectDatabaseRequest: true,
      isLanDirect: true,
      isLocalOwnerDirect: false,
      base: host,
      resourceId: '7',
      requestUrl: `${host}/api/pos-products/779?x=1`,
    });
  });

  // The flag in the last column tells whether the request is for the database at all, which is
  // separate from its way: three of these are, and still go to the server because no usable base
  // is left.
  it.each([
    ['a database request on a remote connection', '/api/pos-products/779', remote, true],
    ['a request that is not for the database', '/api/account', around(), false],
    ['a print job, which the server must see', '/api/label-print/jobs', around(), true],
    [
      'a database request whose host address leads out of the building',
      '/api/pos-units',
      around({ connection: { mode: 'lan', label: '', reason: '', base_url: 'http://8.8.8.8', resource_id: '7' } }),
      true,
    ],
  ])('leaves %s to the server, address unchanged', (_, path, surroundings, isDirect) => {
    expect(routeRequest(path, 'GET', surroundings)).toMatchObject({
      isDirectDatabaseRequest: isDirect,
      isLanDirect: false,
      requestUrl: path,
    });
  });

  it('reads the catalogue of the connected database from its host, which knows no stores', () => {
    const path = '/api/catalog/products/search?q=a&store_id=database%3A7';
    // `database%3A7` decodes to the store whose database is connected, so the host is asked and
    // `store_id` is removed, while `q` stays.
    expect(routeRequest(path, 'GET', around()).requestUrl).toBe(`${host}/api/catalog/products/search?q=a`);
    // Another database, an unknown store and a remote connection each rule out the host. The
    // address then keeps its `store_id`, which the server needs to tell the stores apart.
    for (const [other, surroundings] of [
      [path.replace('7', '8'), around()],
      [path.replace('database%3A7', 'unknown'), around()],
      [path, remote],
    ] as const) {
      expect(routeRequest(other, 'GET', surroundings)).toMatchObject({
        isDirectDatabaseRequest: false,
        requestUrl: other,
      });
    }
  });

  it('knows the owner at the computer that holds the database', () => {
    // The host address equals the page's own origin, without which the owner flag would be false
    // whatever the access data say.
    const connection = { mode: 'lan', label: '', reason: '', base_url: page, resource_id: '7' } as const;
    const access = (isOwner: boolean, localId: string): HostFacts => ({
      is_store_computer: true,
      local_resource_id: localId,
      resources: [{ id: '7', is_owner: isOwner }],
    });
    const isLocalOwner = (data: HostFacts) =>
      routeRequest('/api/pos-products', 'GET', around({ connection, access: data })).isLocalOwnerDirect;
    // Both facts are required: owning database 7, and this computer holding that same database.
    // Each of the other two cases takes one away.
    expect(isLocalOwner(access(true, '7'))).toBe(true);
    expect(isLocalOwner(access(false, '7'))).toBe(false);
    expect(isLocalOwner(access(true, '8'))).toBe(false);
  });

  it('falls back to the database of the session while nothing is connected', () => {
    // With no connection there is no connected id, so the session's 9 is used, and no direct way
    // either.
    expect(routeRequest('/api/pos-units', 'GET', around({ connection: null, sessionResourceId: '9' }))).toMatchObject({
      isLanDirect: false,
      resourceId: '9',
    });
  });
});
