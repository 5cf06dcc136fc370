/*
 * Serves the routes by which a device learns which databases it may use and opens a session for
 * one of them. Opening checks the input, the rights, the state of the database and the connection
 * to its computer, in that order; only then is a token stored and a lease for offline work issued.
 * Uses and refusals are noted for the owner by way of the device's grant. Two smaller routes tell
 * whether a lease still holds and what a user may manage in one store.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { corePaths } from '../../contract/core';
import {
  type AuditEventType,
  type DatabaseAccessData,
  type DatabaseAccessSession,
  databasePaths,
} from '../../contract/database';
import type { Id } from '../../contract/values';
import { type Account, accountOf, callerOf, signInOf } from '../core/sign-ins';
import { hostPairing, scopedCapabilities } from '../core/users';
import { replacedText } from '../host/replaced-shop';
import { damagedDatabase, invalidInput, notAllowed, notReady } from '../requests/errors';
import { fieldsOf } from '../requests/input';
import type { Shop } from '../shop';
import { noteAccount } from '../store/known-accounts';
import { openAccessSession } from './access-sessions';
import { accessEvents, noteAccess } from './audit';
import { grantsOfOwner } from './grant-records';
import { type AccountRights, accountRights, findGrant, type Grant, requireResource } from './grants';
import { legacyConnection } from './host-status';
import { isLeaseCurrent, issueLease } from './leases';
import { resourceLimit } from './new-resource';
import { instant, resourcesOf } from './resources';

export function accessRoutes(app: FastifyInstance, shop: Shop): void {
  app.get(databasePaths.access, (request): DatabaseAccessData => {
    const caller = callerOf(request);
    const resources = resourcesOf(shop, caller);
    // Only databases that the caller owns can be authorized to others, so the flags about grants
    // and the list of resources to choose from follow from these and not from all that he sees.
    const own = resources.filter((resource) => resource.is_owner);
    const isOwner = own.length > 0;
    const atStore = app.servedBy === 'host';
    const hosted = shop.host.resourceId;
    return {
      resources,
      resource_limit: resourceLimit,
      local_resource_id: atStore ? hosted : null,
      local_store_access: atStore && resources.some((resource) => resource.id === hosted),
      is_store_computer: atStore,
      local_legacy_connection: legacyConnection(request),
      grants: grantsOfOwner(shop.db, caller.accountId),
      audit_events: accessEvents(shop.db, caller.accountId),
      ...hostPairing(request),
      authorization_available: isOwner,
      authorization_resources: own.map(({ id, shop_name }) => ({ id, name: shop_name })),
      authorization_allowed: isOwner,
      authorization_locked: false,
      can_revoke_grants: isOwner,
      grants_per_resource: true,
      grant_cards: true,
      can_change_grant_state: isOwner,
      grant_state_supported: true,
      can_delete_grants: isOwner,
    };
  });

  app.post(databasePaths.sessions, (request): DatabaseAccessSession => {
    const fields = fieldsOf(request.body);
    const resourceId = fields.text('resource_id', { max: 80 });
    // There is no default: a missing value or the text "true" is refused, since the rights looked
    // up below differ between the store's network and outside.
    if (typeof fields.values.remote !== 'boolean') throw invalidInput('请说明连接方式。', 'remote');
    const remote = fields.values.remote;
    // Called for its check alone; the result isn't used.
    requireResource(shop.db, resourceId);
    const caller = callerOf(request);
    const rights = accountRights(shop.db, resourceId, caller, remote);
    if (!rights) {
      // Has to come before the throw, or the refusal would leave no event.
      noteRefusal(resourceId, request);
      throw notAllowed('请先获得店主授权。');
    }
    // The relay would lead nowhere; on the store's network the device finds out by itself.
    if (remote && shop.stores.isDamaged(resourceId)) throw damagedDatabase();
    // Over the store's network this isn't asked, as the device reaches the computer without the
    // relay. Where replacedText has something to say about the database, it takes the place of the
    // general message.
    if (remote && !shop.host.isConnected(app.servedBy, rights.resource))
      throw notReady(replacedText(shop, rights.resource) || '数据库电脑没有响应，请确认它已开机、联网并打开柏砚。');
    // The version of the rights is kept with the session, so that a session opened before the
    // owner changed them can be told from a newer one.
    const session = {
      account_id: caller.accountId,
      device_id: caller.deviceId,
      resource_id: resourceId,
      remote,
      permission_version: rights.permissionVersion,
    };
    // Tied to the sign-in: once that is deleted, findAccessSession no longer finds the session.
    const { token, expiresAt } = openAccessSession(shop, signInOf(request).id, session);
    noteUse(rights, request);
    noteName(resourceId, accountOf(request));
    // A till asks through the server from within the shop, too, and mustn't lose there what only the shop's network gives.
    const rightsHere = fields.flag('in_store') ? accountRights(shop.db, resourceId, caller, false) : undefined;
    // The lease may hold more than the session it comes with. A till that asks with remote and
    // in_store both true gets a session with the rights from outside, but a lease with those of
    // the store's network. Where these are missing, the session's own rights serve for both.
    const offline_lease = issueLease(shop, caller, rightsHere ?? rights);
    return {
      access_token: token,
      resource_id: resourceId,
      remote,
      expires_at: instant(expiresAt),
      permissions: [...rights.permissions],
      permission_version: rights.permissionVersion,
      grant_version: rights.grant?.version ?? rights.resource.version,
      ...(offline_lease ? { offline_lease, lease_signing_key: shop.leases.key } : {}),
    };
  });

  function noteName(resourceId: Id, account: Account): void {
    try {
      noteAccount(shop.stores.of(resourceId), account);
    } catch {
      // On a full disk people still connect.
    }
  }

  /** For the owner to see; a device that works all day is one event an hour. */
  function noteUse({ grant }: AccountRights, request: FastifyRequest): void {
    // Rights without a grant, such as an owner's, have no card to note the use on.
    if (!grant) return;
    const now = shop.now();
    // A grant that was never used counts as last used at 0, so its first session is noted.
    if (now - (grant.last_used_at ?? 0) > 3_600_000) note(grant, 'access_session_created', request);
    shop.db.prepare('UPDATE grants SET last_used_at = ? WHERE id = ?').run(now, grant.id);
  }

  /** Of a device that was known here; a stranger is not worth the owner's time. */
  function noteRefusal(resourceId: Id, request: FastifyRequest): void {
    // Looked up by the caller's account and device, since a refusal comes without rights to take
    // the grant from.
    const grant = findGrant(shop.db, resourceId, callerOf(request));
    if (grant) note(grant, 'access_denied', request);
  }

  // Resource and device name come from the grant, the person's name from the account that asks.
  function note({ resource_id, device_name }: Grant, type: AuditEventType, request: FastifyRequest): void {
    const actor_name = accountOf(request).display_name;
    const allowed = type !== 'access_denied';
    noteAccess(shop.db, { resource_id, type, actor_name, device_name, allowed }, shop.now());
  }

  app.post(corePaths.reconcileLease, (request): { status: 'active' | 'reauthorization_required' } => {
    const lease = fieldsOf(request.body).record('lease').values;
    // A lease that no longer holds is an ordinary answer and not an error: the client learns from
    // the status that it must ask for rights again.
    return { status: isLeaseCurrent(shop, callerOf(request), lease) ? 'active' : 'reauthorization_required' };
  });

  app.get<{ Params: { id: string } }>(`${corePaths.capabilities}:id`, (request) =>
    scopedCapabilities(shop, request.params.id, callerOf(request)),
  );
}
