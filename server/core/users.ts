/*
 * Describes the signed-in user to a client: who he is, what he may manage in a store and whether
 * the page comes from the store's computer. Account and device are taken from the request's
 * sign-in, so a stranger gets an error instead of a user. The rights in a store are reduced to one
 * staff role, from which the management flags follow.
 */
import type { FastifyRequest } from 'fastify';
import type { ClientSurface, ScopedCapabilities, StaffRole, User } from '../../contract/core';
import type { Id } from '../../contract/values';
import { avatarAddress } from '../account/pictures/avatars';
import { type AccountRights, accountRights, type Caller, findResource, firstResource } from '../database/grants';
import type { Shop } from '../shop';
import { accountOf, callerOf } from './sign-ins';

/** The signed-in user as every reply names him. */
export function userOf(request: FastifyRequest): User {
  const { shop, servedBy } = request.server;
  const account = accountOf(request);
  const caller = callerOf(request);
  const resourceId = firstResource(shop.db, caller);
  // The role moves to the top level of the reply and resource_id is left out; the remaining flags
  // become the capabilities.
  const { resource_id: _, staff_role, ...flags } = scopedCapabilities(shop, resourceId ?? '', caller);
  const atStore = servedBy === 'host';
  const hostResource = shop.host.resourceId;
  return {
    id: account.id,
    username: account.username,
    user_number: account.user_number,
    role: account.role,
    display_name: account.display_name,
    avatar_url: avatarAddress(shop.db, account.id),
    developer_access: account.developer_access === 1,
    store_id: (resourceId && findResource(shop.db, resourceId)?.store_id) || null,
    staff_role,
    capabilities: { ...flags, developer_access: account.developer_access === 1 },
    is_store_computer: atStore,
    local_store_access: atStore && hostResource !== null && bestRights(shop, hostResource, caller) !== undefined,
    client_surface: clientSurface(request),
  };
}

interface HostPairing {
  host_pairing: boolean;
  host_detected: boolean;
  host_bound: boolean;
}

/** Whether this page is served by the store's computer, which then can be bound to the account. */
export function hostPairing(request: FastifyRequest): HostPairing {
  const { shop, servedBy } = request.server;
  const { resourceId } = shop.host;
  // A store's computer without a database yet has a null resourceId: then host_pairing is true and
  // the other two are false. The account is asked for only once a resource is found, so without
  // one even a stranger gets an answer.
  const resource = servedBy === 'host' && resourceId !== null ? findResource(shop.db, resourceId) : undefined;
  return {
    host_pairing: servedBy === 'host',
    host_detected: resource !== undefined,
    host_bound: resource !== undefined && resource.owner_id === accountOf(request).id,
  };
}

export function clientSurface(request: FastifyRequest): ClientSurface {
  const { shop, servedBy } = request.server;
  return servedBy === 'host'
    ? { mode: 'store_host', enabled: true, lan_url: shop.host.url }
    : { mode: 'client', enabled: true };
}

/** What a user may manage in one store; all off where he has no rights. */
export function scopedCapabilities(shop: Shop, resourceId: Id, caller: Caller): ScopedCapabilities {
  // A manager gets manage_staff alone of the four management flags, an owner all four. Offline
  // work hangs on view_products and not on the role.
  const rights = bestRights(shop, resourceId, caller);
  const role = staffRole(rights);
  return {
    resource_id: resourceId,
    manage_database: role === 'owner',
    manage_devices: role === 'owner',
    manage_staff: role === 'owner' || role === 'manager',
    own_database: role === 'owner',
    work_offline: rights?.permissions.includes('view_products') ?? false,
    staff_role: role,
  };
}

/**
 * Ownership goes before any role in a grant. Null means no rights, or a grant without a role.
 */
export function staffRole(rights: AccountRights | undefined): StaffRole | null {
  return rights?.isOwner ? 'owner' : (rights?.grant?.staff_role ?? null);
}

/** Over the store's network or, where only that is open, from outside. */
function bestRights(shop: Shop, resourceId: Id, caller: Caller): AccountRights | undefined {
  // The two are not merged: rights from outside are looked up only where the store's network gives
  // none, even if they would hold more.
  return accountRights(shop.db, resourceId, caller, false) ?? accountRights(shop.db, resourceId, caller, true);
}
