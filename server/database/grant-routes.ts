/*
 * Lets an owner list, approve, edit, suspend, resume, end and delete the grants on his databases.
 * Routes that name a grant find it through ownedGrant, so another owner's is reported as not
 * found. A new status, new rights or a new role go through one function, which writes the row,
 * raises its version, notes the event and wakes the shop; deletion does the last two by itself.
 * Suspending, resuming and deleting also need an operation_id, which goes to writeOnce, and the
 * version that the page last saw.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { type AuditEventType, type DeviceGrantRecord, databasePaths, type ShopRole } from '../../contract/database';
import type { Id } from '../../contract/values';
import { accountOf } from '../core/sign-ins';
import { conflict, invalidInput, notFound } from '../requests/errors';
import { canonicalJson, writeOnce } from '../requests/idempotency';
import { type Fields, fieldsOf } from '../requests/input';
import type { Shop } from '../shop';
import { noteAccess } from './audit';
import { grantRecord, grantsOfOwner, ownedGrant } from './grant-records';
import type { Grant } from './grants';
import { type GrantRights, grantRights, heldRights } from './rights';
import { giveRole, readShopRole, shopRole, storedRole } from './shop-roles';

type GrantRequest = FastifyRequest<{ Params: { id: Id } }>;

/** How an owner watches over the devices that may use his databases. */
export function grantRoutes(app: FastifyInstance, shop: Shop): void {
  const { db } = shop;

  app.get(databasePaths.grants, (request) => ({
    items: grantsOfOwner(db, accountOf(request).id).map(({ id, resource_id, device_id, last_used_at }) => ({
      id,
      resource_id,
      device_id,
      last_used_at,
    })),
  }));

  /** Approves a request, or changes the rights of a device that already has some and what its account is in the shop. */
  app.put(`${databasePaths.grants}/:id`, (request: GrantRequest): { grant: DeviceGrantRecord } => {
    const grant = ownedGrant(db, request.params.id, accountOf(request).id);
    const fields = fieldsOf(request.body);
    if (!fields.flag('approve')) throw invalidInput('请说明是否批准此授权。', 'approve');
    const live = grant.status === 'active' || grant.status === 'suspended';
    const role = readShopRole(fields) ?? shopRole(grant);
    // The presence of lan_read decides for the whole set of rights: with it they are all read from
    // the body. Without it an approval gives what the device asked for, or else what the grant
    // already holds.
    const asked = fields.has('lan_read') ? readGrantRights(fields) : (grant.requested_rights ?? grant.rights);
    const rights = heldRights(asked, role !== 'external');
    const editing = fields.flag('edit_permissions_only');
    // The same once more, from a page that didn't hear the answer.
    const isDone =
      (editing ? live : grant.status === 'active') &&
      canonicalJson(rights) === canonicalJson(grant.rights) &&
      role === shopRole(grant);
    // Must come before the check below: an approval sent twice finds the grant active the second
    // time and would be refused as a conflict. Here it gets its answer, and the version isn't
    // raised again.
    if (isDone) return { grant: grantRecord(db, grant) };
    // Editing needs a grant that is active or suspended, approving one that is neither.
    if (editing !== live) throw conflict('此授权的状态已变化，请刷新后核对。');
    // An edit leaves a suspended grant suspended and, having no event, adds nothing to the audit;
    // the shop is woken all the same.
    return {
      grant: change(request, grant, live ? null : 'grant_approved', {
        status: live ? grant.status : 'active',
        rights,
        role,
      }),
    };
  });

  app.put(`${databasePaths.grants}/:id/state`, (request: GrantRequest) => {
    const fields = fieldsOf(request.body);
    const operation_id = fields.text('operation_id', { max: 80 });
    if (!fields.has('enabled')) throw invalidInput('请说明启用还是停用。', 'enabled');
    const enabled = fields.flag('enabled');
    return once(request, operation_id, (grant) => {
      expectVersion(grant, fields);
      // Only active and suspended turn into each other here, so a pending grant can't be enabled
      // past its approval.
      if (grant.status !== (enabled ? 'suspended' : 'active')) throw conflict('此授权的状态已变化，请刷新后核对。');
      const record = change(request, grant, enabled ? 'grant_resumed' : 'grant_suspended', {
        status: enabled ? 'active' : 'suspended',
      });
      return { operation_id, grant: record };
    });
  });

  app.post(`${databasePaths.grants}/:id/delete`, (request: GrantRequest) => {
    const fields = fieldsOf(request.body);
    const operation_id = fields.text('operation_id', { max: 80 });
    const resource_id = fields.text('resource_id', { max: 80 });
    return once(request, operation_id, (grant) => {
      if (grant.resource_id !== resource_id) throw notFound('此授权不属于所选的商品数据库。');
      expectVersion(grant, fields);
      db.prepare('DELETE FROM grants WHERE id = ?').run(grant.id);
      // The row is gone by now; the grant that was read before still has what the audit needs.
      tell(request, grant, 'grant_deleted');
      return { deleted: true, operation_id, grant_id: grant.id, resource_id };
    });
  });

  app.delete(`${databasePaths.grants}/:id`, (request: GrantRequest, reply) => {
    const grant = ownedGrant(db, request.params.id, accountOf(request).id);
    // Asking again changes nothing. Unlike the delete route above, this one keeps the row and only
    // ends its status.
    if (grant.status === 'revoked' || grant.status === 'rejected') return reply.status(204).send();
    const refused = grant.status === 'pending' || grant.status === 'pending_owner_review';
    change(request, grant, refused ? 'grant_rejected' : 'grant_revoked', { status: refused ? 'rejected' : 'revoked' });
    return reply.status(204).send();
  });

  function once<Reply>(request: GrantRequest, id: string, write: (grant: Grant) => Reply): Reply {
    const accountId = accountOf(request).id;
    // The grant is looked up inside the callback: after a deletion, a lookup ahead of writeOnce
    // would turn the repeated request away as not found.
    return writeOnce(db, { id, accountId, request: [request.url, request.body] }, () =>
      write(ownedGrant(db, request.params.id, accountId)),
    );
  }

  /** A new version ends the access sessions and offline authorizations that were given under the old one. */
  function change(
    request: FastifyRequest,
    grant: Grant,
    event: AuditEventType | null,
    {
      status,
      rights = grant.rights,
      role = shopRole(grant),
    }: { status: Grant['status']; rights?: GrantRights; role?: ShopRole },
  ): DeviceGrantRecord {
    const staff_role = storedRole(role);
    // The grant and the account's role in the shop are written together or not at all. The audit
    // entry follows only when both have succeeded.
    db.transaction(() => {
      db.prepare(
        `UPDATE grants SET status = ?, rights = ?, staff_role = ?, requested_rights = NULL, version = version + 1
         WHERE id = ?`,
      ).run(status, JSON.stringify(rights), staff_role, grant.id);
      if (role !== shopRole(grant)) giveRole(db, grant.resource_id, grant.account_id, role);
    })();
    tell(request, grant, event);
    // Put together from what was just written, without reading the row again, so the version here
    // has to match the step in the UPDATE.
    return grantRecord(db, {
      ...grant,
      status,
      rights,
      staff_role,
      requested_rights: null,
      version: grant.version + 1,
    });
  }

  function tell(request: FastifyRequest, grant: Grant, type: AuditEventType | null): void {
    const { resource_id, device_name } = grant;
    const actor_name = accountOf(request).display_name;
    if (type) noteAccess(db, { resource_id, type, actor_name, device_name }, shop.now());
    shop.changes.wake(resource_id);
  }
}

/**
 * If the page showed version 3 and another change has made it 4, the request is refused, so nobody
 * acts on a state he hasn't seen.
 */
function expectVersion(grant: Grant, fields: Fields): void {
  if (fields.whole('expected_grant_version', { min: 1 }) !== grant.version)
    throw conflict('此授权已在别处修改，请刷新后核对。');
}

export const readGrantRights = (fields: Fields): GrantRights => grantRights((name) => fields.flag(name));
