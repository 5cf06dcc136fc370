import { corePaths, type ScopedCapabilities } from '../../../contract/core';
import type { DatabaseResource, PermissionCode } from '../../../contract/database';
import { $ } from '../dom';
import { provide, services } from '../services';
import { activeOfflineAuthorizationLease } from '../sessions/lease-bookkeeping';
import { state } from '../state';
import {
  type CapabilityVisibility,
  capabilityRoleLabel,
  capabilityVisibility,
  createScopedCapabilityRuntime,
  hasPossibleDatabaseHost,
  type PresentedUser,
  type ScopedCapabilityRuntime,
} from './capabilities';

declare global {
  interface Window {
    scopedCapabilityRuntime?: ScopedCapabilityRuntime;
  }
}

/**
 * Hides what the chosen database doesn't let this device see: `data-device-permission="owner"` from everybody but its
 * owner, `data-device-permission="sales"` from devices without the right to its sales, `data-device-permission="write"`
 * from those that can't change products, and `data-device-permission="batch"` from those that can't change many at once.
 * `data-device-permission="settings"` is hidden from who sells here for somebody else and changes nothing.
 */
export function applyDeviceVisibility(
  resource: (DatabaseResource & { effective_permissions?: readonly string[] }) | null,
  root: ParentNode = document,
): void {
  const isRestricted = Boolean(resource?.network_permissions) && !resource?.is_owner;
  const seesSales = !isRestricted || resource?.effective_permissions?.includes('view_sales') === true;
  // Without a connection there are no rights in effect: what the owner granted at all tells then.
  const granted = resource?.effective_permissions?.length ? resource.effective_permissions : resource?.permissions;
  const hasNoDatabase = !resource && state.databaseAccess !== null;
  const may = (permission: PermissionCode): boolean =>
    !hasNoDatabase && (!isRestricted || granted?.includes(permission) === true);
  const hide = (mark: string, isHidden: boolean) => {
    for (const element of root.querySelectorAll(`[data-device-permission="${mark}"]`)) {
      element.toggleAttribute('data-device-permission-hidden', isHidden);
    }
  };
  hide('owner', isRestricted);
  hide('sales', !seesSales);
  hide('write', !may('edit_product'));
  hide('batch', !may('batch_price'));
  hide('settings', worksForOthers(resource) && !may('edit_product'));
}

/** Only who works in a shop sells there. */
const worksForOthers = (resource: DatabaseResource | null): boolean =>
  resource?.is_owner === false && resource.permissions.includes('checkout_sale');

/** Without a network nobody answers what a manager may do: the lease says what he was. */
function mayManageTeam(user: Partial<PresentedUser> | null, { staff }: CapabilityVisibility): boolean {
  if (staff || user?.scoped_capabilities_resolved) return staff;
  const lease = activeOfflineAuthorizationLease(user, services.selectedDatabaseResource(state.databaseAccess));
  return lease?.staff_role === 'owner' || lease?.staff_role === 'manager';
}

/**
 * `data-capability="owner"` shows an element to those who have the capability only, `data-without-capability` to the
 * others. A class of its own, because areas hide and show the same elements for reasons of theirs.
 */
export function applyCapabilityVisibility(
  user: Partial<PresentedUser> | null,
  root: ParentNode = document,
): CapabilityVisibility {
  const visibility = capabilityVisibility(user);
  for (const [capability, granted] of Object.entries(visibility)) {
    for (const element of root.querySelectorAll(`[data-capability="${capability}"]`)) {
      element.classList.toggle('capability-hidden', !granted);
    }
    for (const element of root.querySelectorAll(`[data-without-capability="${capability}"]`)) {
      element.classList.toggle('capability-hidden', granted);
    }
  }
  const resource = services.selectedDatabaseResource(state.databaseAccess);
  // An owner without a database finds there how to get one. Everybody who registers is one, also who comes to work for others.
  const isOwner = user?.role === 'owner' && !worksForOthers(resource);
  const mayHost = isOwner || visibility.host || visibility.device || hasPossibleDatabaseHost(state.databaseAccess);
  root.querySelector('#storeHostCard')?.classList.toggle('hidden', !mayHost);
  // Who neither owns a database nor could is spared the cards on which others are let in.
  const mayLetIn = isOwner || Boolean(state.databaseAccess?.authorization_available);
  root.querySelector('#databaseAccessOwnerPanel')?.classList.toggle('hidden', !mayLetIn);
  const managesTeam = mayLetIn || mayManageTeam(user, visibility);
  root.querySelector('#teamWorkspace')?.classList.toggle('hidden', !managesTeam);
  root.querySelector('#databaseAccessNotOwner')?.classList.toggle('hidden', managesTeam);
  applyDeviceVisibility(resource, root);
  return visibility;
}

export function startCapabilities(): void {
  const scopedCapabilityRuntime = createScopedCapabilityRuntime({
    state,
    request: (resourceId) =>
      services.api<ScopedCapabilities>(`${corePaths.capabilities}${encodeURIComponent(resourceId)}`, {
        preserveDatabaseSessionOnForbidden: true,
      }),
    selectedResource: () => services.selectedDatabaseResource(state.databaseAccess),
    applyVisibility: applyCapabilityVisibility,
    roleLabel: capabilityRoleLabel,
    roleBadge: () => $('#accountRoleBadge'),
  });
  provide({ scopedCapabilityRuntime, hasOwnPosBinding: () => Boolean(state.dashboard?.own_pos_store_id) });
  window.scopedCapabilityRuntime = scopedCapabilityRuntime;
}

/** The dashboard draws elements anew; what the user may not see is hidden again afterwards. */
export function keepCapabilityVisibilityAfterLoads(): void {
  const { loadDashboard } = services;
  provide({
    loadDashboard: async (options) => {
      await loadDashboard(options);
      services.scopedCapabilityRuntime.apply();
    },
  });
}
