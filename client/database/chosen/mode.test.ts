/*
 * Checks the choices made before a database is opened: which one to use, which way leads to it,
 * and whether a held access session still fits that way. The tables pass plain inputs to the
 * functions of ./mode, with helpers that build granted and owned databases whose scopes are off
 * unless a case turns them on. The last test covers the shortcut that skips searching the store
 * network.
 */
import { describe, expect, it } from 'vitest';
import type { AccessScopes, DatabaseResource } from '../../../contract/database';
import { hasMobileDataOnly } from '../connecting/fast-path';
import { storeDatabase } from '../records-under-test';
import type { ConnectionModeInputs } from '../services';
import { chooseConnectionMode, isSessionReusable, selectPreferredResource } from './mode';

/**
 * lan_access and owner_remote are not listed, so they are absent unless a case sets them.
 */
const noScopes = { lan_read: false, lan_write: false, remote_read: false, remote_write: false };

/**
 * Effective and granted scopes get the same values, since chooseConnectionMode reads the first for
 * owners and the second for everybody else. The changes are spread last, so a case can override
 * the status or anything else.
 */
function database({ scopes, ...changes }: Partial<DatabaseResource> & { scopes?: Partial<AccessScopes> } = {}) {
  const all = { ...noScopes, ...scopes };
  const granted = { is_owner: false, access_status: 'active' } as const;
  return storeDatabase({ ...granted, effective_access_scopes: all, granted_access_scopes: all, ...changes });
}

/**
 * Owners may use the store network without any scope, but need owner_remote for the relay.
 */
const owned = (scopes: Partial<AccessScopes> = {}) => database({ is_owner: true, access_status: 'owner', scopes });
// The ids of the host and of the list come from different programs: one may be a number.
const hostFound = { localResourceId: 7, localStoreAccess: true, lanBaseUrl: 'http://192.168.1.20:3001' };

describe('the way to a database', () => {
  // The expected objects name only the fields that matter to a case. Order matters in the code
  // under test: a pending grant is refused before its scopes are read, and the store network is
  // tried before the question of being online. In the last case lan_access gives the label about
  // waiting and lan_read gives the reason, since no host was found.
  const cases: [string, ConnectionModeInputs, object][] = [
    ['none without a database', {}, { mode: 'unavailable', reason: '请先获得店主授权' }],
    [
      'none while the owner has not agreed, whatever was asked for',
      {
        resource: database({ access_status: 'pending', scopes: { remote_read: true, lan_access: true } }),
        ...hostFound,
      },
      { mode: 'unavailable', reason: '请先获得店主授权' },
    ],
    [
      'the store network where the host was found, even without internet',
      { resource: owned(), ...hostFound, online: false },
      { mode: 'lan', base_url: 'http://192.168.1.20:3001' },
    ],
    [
      'not the store network for a device that may not use it',
      { resource: database({ scopes: { remote_read: true } }), ...hostFound },
      { mode: 'remote' },
    ],
    [
      'not the host of another database',
      { resource: owned({ owner_remote: true }), ...hostFound, localResourceId: '8' },
      { mode: 'remote' },
    ],
    [
      'the relay for a device with the right to it',
      { resource: database({ scopes: { remote_read: true } }) },
      { mode: 'remote' },
    ],
    [
      'no relay where remote service is switched off',
      { resource: database({ scopes: { remote_read: true }, developer_remote_allowed: false }) },
      { mode: 'unavailable' },
    ],
    ['the relay for an owner who has it', { resource: owned({ owner_remote: true }) }, { mode: 'remote' }],
    [
      'no relay without internet',
      { resource: owned({ owner_remote: true }), online: false },
      { mode: 'unavailable', reason: '请检查手机网络后重试' },
    ],
    [
      'none for a device of the store network away from the store',
      { resource: database({ scopes: { lan_read: true, lan_access: true } }) },
      {
        mode: 'unavailable',
        label: '等待店内网络',
        reason: '暂时无法连接商品数据库电脑，请确认电脑柏砚已启动后重试；也可使用本机备份',
      },
    ],
  ];
  it.each(cases)('is %s', (_title, inputs, expected) => {
    // toMatchObject ignores fields that a case leaves out, such as the label in most of them.
    expect(chooseConnectionMode(inputs)).toMatchObject(expected);
  });
});

describe('an access session', () => {
  // A fixed clock makes the one-minute margin exact: 60,001 ms left is enough, 60,000 ms is not.
  const now = Date.parse('2026-09-07T12:00:00Z');
  const session = {
    access_token: 'token',
    resource_id: '7',
    remote: true,
    expires_at: new Date(now + 60_001).toISOString(),
  };
  // Each row spoils one property of a session that is otherwise good for the relay, or asks for
  // the other way. An undefined remote flag must not pass as "not remote", so it is refused on the
  // store network too.
  it.each([
    ['with more than a minute left', {}, 'remote', true],
    ['with exactly a minute left', { expires_at: new Date(now + 60_000).toISOString() }, 'remote', false],
    ['with an unreadable end', { expires_at: 'soon' }, 'remote', false],
    ['of the relay on the store network', {}, 'lan', false],
    ['of the store network on the relay', { remote: false }, 'remote', false],
    ['that does not say which way it is for', { remote: undefined }, 'lan', false],
    ['with a blank token', { access_token: '  ' }, 'remote', false],
    ['of another database', { resource_id: '8' }, 'remote', false],
  ])('%s: reusable %s', (_title, changes, mode, expected) => {
    // The 7 is a number while the session holds '7'; isSessionReusable turns it into text before
    // comparing.
    expect(isSessionReusable({ ...session, ...changes }, 7, mode, now)).toBe(expected);
  });
});

describe('the database to use', () => {
  // Database 1 comes first but is revoked, so it shows whether unusable ones are filtered out
  // before the choice.
  const resources = [database({ id: '1', access_status: 'revoked' }), database({ id: '2' }), database({ id: '3' })];
  // In the last row the saved id 1 finds nothing among the usable ones, 2 and 3, so the first of
  // these is taken.
  it.each([
    ['the one on this network, before the one chosen last', { localResourceId: '3', localStoreAccess: true }, '3'],
    ['the one chosen last when the local one is not among them', { localResourceId: '9', localStoreAccess: true }, '2'],
    ['the first usable one when the last choice was revoked', { savedResourceId: '1' }, '2'],
  ])('is %s', (_title, inputs, expected) => {
    // The inputs are spread last, so a row can replace the saved id 2.
    expect(selectPreferredResource({ resources, savedResourceId: '2', ...inputs })?.id).toBe(expected);
  });
  // An empty list gives null and not undefined, which toBeNull would reject.
  it('is none without a usable one', () => expect(selectPreferredResource({ resources: [] })).toBeNull());
});

it('spares the search of the store network only on a phone whose mobile data work', () => {
  const report = { transport: 'cellular', active_transport: 'cellular' } as const;
  const validated = { internet_validated: true, active_internet_validated: true };
  // Both the reported and the active network are mobile here, and both are validated. Changing the
  // first to wifi, or leaving out the validation of the active one, is enough for false, and the
  // search then isn't spared.
  expect(hasMobileDataOnly({ ...report, ...validated })).toBe(true);
  expect(hasMobileDataOnly({ ...report, ...validated, transport: 'wifi' })).toBe(false);
  expect(hasMobileDataOnly({ ...report, internet_validated: true })).toBe(false);
});
