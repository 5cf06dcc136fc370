import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import type { AccessScopes, DatabaseResource, InquiryStore } from '../../../contract/database';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { leavePage, openPageAt, ScriptedStore } from '../connection-under-test';
import { accessData, overview, storeDatabase } from '../records-under-test';

const none: AccessScopes = { lan_read: false, lan_write: false, remote_read: false, remote_write: false };

function listed(id: string, changes: Partial<InquiryStore> = {}): InquiryStore {
  return {
    id,
    name: `门店${id}`,
    owner_user_id: '1',
    owner_username: 'lin',
    database_resource_id: '',
    database_access_granted: false,
    database_is_owner: false,
    database_lan_url: '',
    lan_url: '',
    row_count: 0,
    source_type: 'own',
    can_upload: true,
    ...changes,
  };
}

/** Someone else's database, opened to this device as the scopes say. */
function shared(id: string, scopes: Partial<AccessScopes>, changes: Partial<DatabaseResource> = {}): DatabaseResource {
  const granted = { ...none, ...scopes };
  return storeDatabase({
    id,
    shop_name: `分享${id}`,
    owner_user_id: `owner-${id}`,
    is_owner: false,
    access_status: 'active',
    effective_access_scopes: granted,
    granted_access_scopes: granted,
    ...changes,
  });
}

function connect(mode: 'lan' | 'remote', resourceId: string): void {
  state.databaseConnection = { mode, label: '', reason: '', resource_id: resourceId };
}

beforeEach(() => {
  openPageAt(new ScriptedStore());
  document.body.innerHTML = '<select id="priceStoreSelect"></select><p id="priceStoreSourceNote"></p>';
});
afterEach(leavePage);

const selector = () => document.querySelector<HTMLSelectElement>('#priceStoreSelect');
const note = () => document.querySelector('#priceStoreSourceNote');

describe('the stores of the inquiry', () => {
  beforeEach(() => {
    state.databaseAccess = accessData({
      resources: [
        storeDatabase(),
        shared('8', { remote_read: true }),
        shared('9', { lan_write: true }),
        shared('10', { lan_read: true }, { access_status: 'suspended' }),
      ],
    });
    const stores = [listed('a', { database_resource_id: '7' }), listed('b', { owner_user_id: 'stranger' })];
    state.dashboard = overview({ stores });
  });

  it('take in what other owners opened for reading, once', () => {
    const merged = services.mergeAuthorizedInquiryStores(state.dashboard?.stores ?? [], state.databaseAccess);
    expect(merged.map(({ id, name }) => [id, name])).toEqual([
      ['a', '门店a'],
      ['b', '门店b'],
      ['database:8', '分享8'],
    ]);
    expect(services.mergeAuthorizedInquiryStores(merged, state.databaseAccess)).toEqual(merged);
  });

  it('are offered by source; the connected one is shown, and its note says when it cannot be read', () => {
    const stores = services.mergeAuthorizedInquiryStores(state.dashboard?.stores ?? [], state.databaseAccess);
    state.dashboard = overview({ stores });
    connect('remote', '8');
    localStorage.setItem('lumatraInquiryStore', 'a');
    services.renderStoreCatalogs(stores);
    const groups = [...document.querySelectorAll('optgroup')].map(({ label, textContent }) => [label, textContent]);
    expect(groups).toEqual([
      ['我的门店', '门店a'],
      ['其他门店', '分享8'],
    ]);
    expect(selector()?.value).toBe('database:8');
    expect(note()?.classList.contains('hidden')).toBe(true);

    connect('lan', '7');
    services.updatePriceStoreSourceNote();
    expect(note()?.textContent).toBe('这家门店的数据库还没有连接');
    services.renderStoreCatalogs(stores);
    expect(document.querySelector('optgroup')?.label).toBe('局域网已连接');
    expect(selector()?.value).toBe('a');
  });

  it('show names as they are, whatever stands in them', () => {
    services.renderStoreCatalogs([listed('a', { database_resource_id: '7', name: '<b>"Don José" & Cía</b>' })]);
    expect(selector()?.selectedOptions[0]?.textContent).toBe('<b>"Don José" & Cía</b>');
  });
});

describe('what the chosen store allows', () => {
  const cases: [string, DatabaseResource, 'lan' | 'remote', { session?: boolean; other?: boolean }, string][] = [
    ['reading only, over the way that was opened', shared('7', { remote_read: true }), 'remote', {}, 'read'],
    ['nothing without a session', shared('7', { remote_read: true }), 'remote', { session: false }, ''],
    ['nothing over another way', shared('7', { remote_read: true, remote_write: true }), 'lan', {}, 'may'],
    [
      'nothing while the page is connected to another database',
      shared('7', { lan_read: true, lan_write: true }),
      'lan',
      { other: true },
      'may',
    ],
    [
      'no reading where the owner withholds the products',
      shared('7', { lan_read: true }, { network_permissions: { lan: ['view_sales'], remote: [] } }),
      'lan',
      {},
      'denied',
    ],
    [
      'everything to the owner, even with such a list',
      storeDatabase({ network_permissions: { lan: [], remote: [] } }),
      'lan',
      {},
      'read write create suppliers may',
    ],
  ];
  it.each(cases)('is %s', (_title, resource, mode, { session = true, other = false }, expected) => {
    state.databaseAccess = accessData({ resources: [resource] });
    state.dashboard = overview({ stores: [listed('a', { database_resource_id: '7' })] });
    connect(mode, other ? '6' : '7');
    if (session) Object.assign(state, { databaseAccessSession: { access_token: 'token' } });
    selector()?.append(new Option('门店', 'a'));
    const rules = {
      read: services.canUseSelectedDatabaseRead('a'),
      write: services.canUseSelectedDatabaseWrite('a'),
      create: services.canCreateProductInSelectedDatabase('a'),
      suppliers: services.canManagePosSuppliers(),
      may: services.selectedDatabaseMayWrite('a'),
      denied: services.matrixProductReadDenied(),
    };
    const allowed = Object.entries(rules).flatMap(([rule, holds]) => (holds ? [rule] : []));
    expect(allowed.join(' ')).toBe(expected);
  });
});
