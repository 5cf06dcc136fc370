/*
 * Checks how rights in a store database are laid over the account's own record, and how a user is
 * labelled from the result. The runtime cases hold back the server's reply, so the state before,
 * during and after a refresh can be looked at, also when the choice of database changes in
 * between. The remaining cases call the plain functions with incomplete or odd users.
 */
import { describe, expect, test } from 'vitest';
import type { ScopedCapabilities, User } from '../../../contract/core';
import type { Dashboard } from '../../../contract/database';
import {
  canManageDatabase,
  capabilityPresentation,
  capabilityRoleLabel,
  createScopedCapabilityRuntime,
  hasDeveloperAccess,
  type PresentedUser,
} from './capabilities';

/**
 * All five database rights are true here, so wherever one reads false, merging has switched it
 * off.
 */
const owner: User = {
  id: '7',
  username: 'mei',
  user_number: '100268',
  role: 'owner',
  display_name: '陈美玲',
  developer_access: false,
  store_id: '1',
  staff_role: 'owner',
  capabilities: {
    developer_access: false,
    manage_database: true,
    manage_devices: true,
    manage_staff: true,
    own_database: true,
    work_offline: true,
  },
  is_store_computer: false,
  local_store_access: false,
  client_surface: { mode: 'client', enabled: true },
};

/**
 * Grants only `manage_database`, unlike the record above, which shows whose flags have won.
 */
const rights = (resource_id: string): ScopedCapabilities => ({
  resource_id,
  manage_database: true,
  manage_devices: false,
  manage_staff: false,
  own_database: false,
  work_offline: false,
  staff_role: 'manager',
});

function page() {
  // Keeps the resolver of each request by database id. `refresh` calls `request` before its first
  // await, so `answer` can be used right after `refresh()` has been called.
  const replies = new Map<string, (reply: ScopedCapabilities | null) => void>();
  const shown: (PresentedUser | null)[] = [];
  let chosen: { id: string } | null = { id: 'a' };
  const state: { dashboard: Dashboard | null; account: User | null; scopedCapabilitiesResolved?: boolean } = {
    dashboard: null,
    account: owner,
  };
  const runtime = createScopedCapabilityRuntime({
    state,
    request: (id) => new Promise((resolve) => replies.set(id, resolve)),
    selectedResource: () => chosen,
    applyVisibility: (user) => shown.push(user),
    roleLabel: () => '',
    roleBadge: () => null,
  });
  return {
    runtime,
    state,
    managesDatabase: () => canManageDatabase(state.account),
    // Changes only what `selectedResource` answers; the runtime isn't told and notices when it
    // next asks.
    choose: (id: string | null) => {
      chosen = id ? { id } : null;
    },
    answer: (id: string, reply: ScopedCapabilities | null) => replies.get(id)?.(reply),
  };
}

describe('the rights in a store database', () => {
  test('stay off until the chosen database has answered', async () => {
    const { runtime, managesDatabase, answer } = page();
    const refreshed = runtime.refresh();
    // `refresh` settles on no scope before it asks, so the `true` in the owner's record is already
    // overruled.
    expect(managesDatabase()).toBe(false);
    answer('a', rights('a'));
    await refreshed;
    expect(managesDatabase()).toBe(true);
  });

  test('of a database that is no longer chosen are never granted', async () => {
    const { runtime, managesDatabase, answer, choose } = page();
    const first = runtime.refresh();
    choose('b');
    const second = runtime.refresh();
    // This reply belongs to the first refresh, whose generation 1 has been overtaken by 2, so it
    // is dropped without touching the state.
    answer('a', rights('a'));
    expect(await first).toBeNull();
    expect(managesDatabase()).toBe(false);
    // The current request for `b` gets rights that name `a`; the mismatch of ids leaves everything
    // off and unresolved.
    answer('b', rights('a'));
    expect(await second).toBeNull();
    expect(managesDatabase()).toBe(false);
  });

  test('are settled and off without a database', async () => {
    const { runtime, managesDatabase, state, choose } = page();
    choose(null);
    await runtime.refresh();
    // Having no database is a final answer, so it counts as resolved, unlike a request that
    // failed.
    expect([state.scopedCapabilitiesResolved, managesDatabase()]).toEqual([true, false]);
  });

  test('start from what the server sent, however often they are merged', async () => {
    const { runtime, answer } = page();
    const refreshed = runtime.refresh();
    answer('a', rights('a'));
    await refreshed;
    const once = runtime.merge(owner);
    runtime.clear();
    runtime.apply();
    // `clear` has dropped the scope, so the right that `once` carries as true is written as false
    // again.
    expect(canManageDatabase(runtime.merge(once))).toBe(false);
    expect(once.capabilities.manage_devices).toBe(false);
  });
});

test('a capability counts only when it is exactly true', () => {
  // Parsed from text because the types would not allow a string or a number here.
  const sent = JSON.parse('{"capabilities":{"developer_access":"true","manage_database":1}}');
  expect([hasDeveloperAccess(sent), canManageDatabase(sent)]).toEqual([false, false]);
});

test('a missing user is presented with the two added fields alone', () => {
  expect(capabilityPresentation(null)).toEqual({ legacy_account_type: 'member', offline_session: false });
});

// The order of the checks decides: the developer comes before the owner's rights, and a role in
// the shop counts only once the rights are resolved. The third row has no capabilities at all and
// is still known as staff, from the store computer's own record.
test.each([
  [{ capabilities: { ...owner.capabilities, developer_access: true } }, '开发者'],
  [{ legacy_account_type: 'owner' }, '店主'],
  [{ capabilities: undefined, local_store_access: true, staff_role: 'employee' as const }, '员工'],
  [{ scoped_capabilities_resolved: true, resource_staff_role: 'employee' as const }, '员工'],
  [{ scoped_capabilities_resolved: true }, '普通账号'],
  // The shop hasn't said yet what he is there.
  [{}, '账号'],
])('the role label of %o is %s', (user, label) => {
  expect(capabilityRoleLabel(user)).toBe(label);
});
