import type { ScopedCapabilities, ScopedCapabilityFlags, StaffRole, User } from '../../../contract/core';
import type { DatabaseAccessData, DatabaseResource } from '../../../contract/database';
import type { Id } from '../../../contract/values';
import type { AppState } from '../state';

/** A user as the page keeps one: the server's record and what the page has worked out from it. */
export interface PresentedUser extends User {
  legacy_account_type?: string;
  /** Answered by the copy on this device, with the right to work from it. */
  offline_session?: boolean;
  resource_staff_role?: StaffRole | null;
  scoped_capabilities_resolved?: boolean;
  /** The rights as the server sent them, so that merging again starts from there. */
  [sentCapabilities]?: User['capabilities'];
}

const sentCapabilities = Symbol('capabilities as sent');

/** Rights that belong to a store database, not to the account. */
const scopedCapabilities = [
  'manage_database',
  'manage_devices',
  'manage_staff',
  'own_database',
  'work_offline',
] as const satisfies readonly (keyof ScopedCapabilityFlags)[];

export interface CapabilityVisibility {
  developer: boolean;
  host: boolean;
  staff: boolean;
  device: boolean;
  owner: boolean;
}

type MaybeUser = Partial<PresentedUser> | null | undefined;

/** Only exactly true counts: a text or a number is no right. */
function has(user: MaybeUser, capability: keyof User['capabilities']): boolean {
  return user?.capabilities?.[capability] === true;
}

export const hasDeveloperAccess = (user: MaybeUser): boolean => has(user, 'developer_access');
export const canManageDatabase = (user: MaybeUser): boolean => has(user, 'manage_database');
const canManageDeviceAccess = (user: MaybeUser): boolean => has(user, 'manage_devices');
const canManageStoreStaff = (user: MaybeUser): boolean => has(user, 'manage_staff');
export const isDatabaseOwner = (user: MaybeUser): boolean => has(user, 'own_database');

export function capabilityVisibility(user: MaybeUser): CapabilityVisibility {
  return {
    developer: hasDeveloperAccess(user),
    host: canManageDatabase(user),
    staff: canManageStoreStaff(user),
    device: canManageDeviceAccess(user),
    owner: isDatabaseOwner(user),
  };
}

/** The record is this device's copy: what it says was true when the device last had a network. */
export const isFromDeviceCopy = (user: MaybeUser): boolean => user?.offline_session === true;

/** The fields that `api` adds to the signed-in user of a reply. */
export function capabilityPresentation(user: MaybeUser): Partial<PresentedUser> {
  return {
    ...user,
    legacy_account_type: String(user?.role ?? 'member'),
    offline_session: user?.offline_session === true && has(user, 'work_offline'),
  };
}

/** What the user is in this shop, in one word. */
export function capabilityRoleLabel(user: MaybeUser): string {
  const may = capabilityVisibility(user);
  if (may.developer) return '开发者';
  const roleHere = user?.scoped_capabilities_resolved === true ? user.resource_staff_role : null;
  if (roleHere === 'manager') return '店长';
  // The store's own computer knows its staff before the rights in the database have been read.
  const isLocalEmployee = user?.local_store_access === true && user.staff_role === 'employee';
  if (roleHere === 'employee' || isLocalEmployee) return '员工';
  if (user?.legacy_account_type === 'owner' || may.owner) return '店主';
  if (may.host) return '数据库管理员';
  if (may.staff) return '员工管理员';
  if (may.device) return '设备管理员';
  return user?.scoped_capabilities_resolved ? '普通账号' : '账号';
}

/** Whether the shop's database can be looked for on this computer. */
export function hasPossibleDatabaseHost(access: DatabaseAccessData | null): boolean {
  if (!access) return false;
  const { host_pairing, host_detected, host_bound, is_store_computer } = access;
  return is_store_computer === true || (host_pairing === true && (host_detected === true || host_bound === true));
}

/**
 * Whether to offer the binding of a computer; the server decides. The right to manage a database belongs to a database,
 * so by it alone nobody could ever bind the first one.
 */
export function mayBindComputer(user: MaybeUser, access: DatabaseAccessData | null): boolean {
  const isUnknown = user?.scoped_capabilities_resolved !== true;
  return user?.role === 'owner' || canManageDatabase(user) || hasPossibleDatabaseHost(access) || isUnknown;
}

export interface ScopedCapabilityRuntime {
  merge<T extends MaybeUser>(user: T): T;
  /** Works out the page's users anew and shows what they may see; answers the signed-in one. */
  apply(options?: { tutorial?: boolean }): PresentedUser | null;
  /** Another database, or none: its rights don't count any more. */
  clear(options?: { resolved?: boolean; tutorial?: boolean }): void;
  /** Asks for the rights in a database, by default the chosen one. Never fails. */
  refresh(
    resource?: { id: Id } | null,
    options?: { tutorial?: boolean; isCurrent?: () => boolean },
  ): Promise<ScopedCapabilities | null>;
}

interface ScopedCapabilityCollaborators {
  state: Pick<AppState, 'dashboard' | 'account' | 'scopedCapabilities' | 'scopedCapabilitiesResolved'>;
  request(resourceId: Id): Promise<ScopedCapabilities | null>;
  selectedResource(): Pick<DatabaseResource, 'id'> | null;
  applyVisibility(user: PresentedUser): unknown;
  roleLabel(user: PresentedUser): string;
  roleBadge(): Element | null;
  startTutorial?(user: PresentedUser): void;
}

export function createScopedCapabilityRuntime(page: ScopedCapabilityCollaborators): ScopedCapabilityRuntime {
  const { state } = page;
  state.scopedCapabilities ??= null;
  let generation = 0;

  const selectedId = (): Id => String(page.selectedResource()?.id ?? '');

  /** The rights that count: those of the chosen database, once they are known. */
  const validScope = (): ScopedCapabilities | null => {
    const scope = state.scopedCapabilities;
    const valid =
      state.scopedCapabilitiesResolved && scope && selectedId() && String(scope.resource_id) === selectedId();
    return valid ? scope : null;
  };

  const merge = <T extends MaybeUser>(user: T): T => {
    if (!user) return user;
    const scope = validScope();
    const sent = user[sentCapabilities] ?? { ...user.capabilities };
    const scoped = Object.fromEntries(scopedCapabilities.map((name) => [name, scope?.[name] === true]));
    return {
      ...user,
      [sentCapabilities]: sent,
      capabilities: { ...sent, ...scoped },
      resource_staff_role: scope?.staff_role || null,
      scoped_capabilities_resolved: Boolean(state.scopedCapabilitiesResolved),
    };
  };

  const apply: ScopedCapabilityRuntime['apply'] = ({ tutorial = true } = {}) => {
    if (state.dashboard?.current_user) state.dashboard.current_user = merge(state.dashboard.current_user);
    if (state.account) state.account = merge(state.account);
    const user: PresentedUser | null = state.account ?? state.dashboard?.current_user ?? null;
    if (!user) return null;
    page.applyVisibility(user);
    const badge = page.roleBadge();
    if (badge) badge.textContent = page.roleLabel(user);
    if (tutorial) page.startTutorial?.(user);
    return user;
  };

  const settle = (scope: ScopedCapabilities | null, resolved: boolean, tutorial: boolean): void => {
    state.scopedCapabilities = scope;
    state.scopedCapabilitiesResolved = resolved;
    apply({ tutorial });
  };

  const clear: ScopedCapabilityRuntime['clear'] = ({ resolved = false, tutorial = false } = {}) => {
    generation += 1;
    settle(null, resolved, tutorial);
  };

  const refresh: ScopedCapabilityRuntime['refresh'] = async (
    resource = page.selectedResource(),
    { tutorial = true, isCurrent = () => true } = {},
  ) => {
    const id = String(resource?.id ?? '');
    generation += 1;
    const own = generation;
    settle(null, false, false);
    if (!id) {
      settle(null, true, tutorial);
      return null;
    }
    let reply: ScopedCapabilities | null;
    try {
      reply = await page.request(id);
    } catch {
      // Until the next check these rights stay off.
      if (own === generation) apply({ tutorial: false });
      return null;
    }
    if (!isCurrent() || own !== generation || selectedId() !== id) return null;
    if (!reply || String(reply.resource_id) !== id) {
      settle(null, false, false);
      return null;
    }
    settle(reply, true, tutorial);
    return reply;
  };

  return { merge, apply, clear, refresh };
}
