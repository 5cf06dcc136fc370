/*
 * Lets an owner share a store database by a short code, and lets a guest give up his access or an
 * owner his database. A code row holds the code's fingerprint, the one account it is for, and the
 * rights and role chosen. Claiming it deletes the row and makes a grant for the claiming device,
 * either active or waiting for the owner. Claims and removals also wake whoever waits for changes
 * of that resource.
 */
import { randomUUID } from 'node:crypto';
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { databasePaths, freshSignInRequired } from '../../contract/database';
import type { Id } from '../../contract/values';
import { type Account, findAccountByName } from '../core/accounts';
import { Attempts } from '../core/attempts';
import { digits, fingerprint } from '../core/passwords';
import { accountOf, callerOf, signInOf } from '../core/sign-ins';
import { giveHostedDatabase } from '../host/binding';
import { conflict, invalidInput, notAllowed, notFound, type Refusal, tooOften } from '../requests/errors';
import { writeOnce } from '../requests/idempotency';
import { fieldsOf } from '../requests/input';
import type { Shop } from '../shop';
import { noteAccess } from './audit';
import { readGrantRights } from './grant-routes';
import { type Caller, findGrant, findResource, type Grant, type Resource, requireResource } from './grants';
import { resourceLimit } from './new-resource';
import { instant, resourcesOf } from './resources';
import type { GrantRights } from './rights';
import { giveRole, presentRole, readShopRole, shopRole, storedRole } from './shop-roles';

/**
 * A code's row as it is read at the claim. The rights stay JSON text: addGrant copies that text
 * into the grant and parses it only to see what was chosen.
 */
interface PairingCode {
  resource_id: Id;
  account_id: Id;
  rights: string;
  staff_role: Grant['staff_role'];
}

/** Without a named database the code concerns the account's own computer; that needs a sign-in as fresh as this. */
const freshSignInMs = 30 * 60_000;

/** An owner lets one account use a database from one more device, with a code that only this account can enter. */
export function pairingRoutes(app: FastifyInstance, shop: Shop): void {
  const { db } = shop;

  app.post<{ Querystring: { resource_id?: Id } }>(databasePaths.pairingCodes, (request) => {
    const owner = accountOf(request);
    const fields = fieldsOf(request.body);
    const named = request.query.resource_id;
    // A named database must belong to the caller. Without a name the replace flag has to be set
    // and the sign-in has to be recent, or ownHost refuses.
    const resource = named ? ownedResource(owner, named) : ownHost(request, fields.flag('replace_existing_host'));
    const expected = fields.text('expected_user_number', { max: 64, message: '请填写对方的用户编号或用户名。' });
    const minutes = fields.whole('expires_minutes', { min: 1, max: 60 });
    const rights = readGrantRights(fields);
    const guest = findAccountByName(db, expected);
    if (!guest) throw notFound('没有找到此用户编号或用户名。');
    if (guest.id === owner.id) throw invalidInput('这是您自己的账号，无需授权。', 'expected_user_number');

    // A role sent with the request wins; without one, presentRole supplies it. The claim later
    // hands the stored role to giveRole, so it has to be settled here.
    const role = readShopRole(fields) ?? presentRole(db, resource.id, guest.id);

    const expiresAt = shop.now() + minutes * 60_000;
    // Clears expired codes of every store, and this guest's earlier code for this one, before the
    // new code goes in. A guest thus has at most one open code for each store, and a failed insert
    // brings the old one back.
    const pairing_code = db.transaction(() => {
      db.prepare('DELETE FROM pairing_codes WHERE expires_at <= ? OR (resource_id = ? AND account_id = ?)').run(
        shop.now(),
        resource.id,
        guest.id,
      );
      // A fingerprint that is already taken makes the insert change 0 rows, which tells newCode to
      // draw again.
      return newCode((hash) =>
        db
          .prepare(
            `INSERT OR IGNORE INTO pairing_codes (code_hash, resource_id, account_id, rights, staff_role, expires_at)
             VALUES (?, ?, ?, ?, ?, ?)`,
          )
          .run(hash, resource.id, guest.id, JSON.stringify(rights), storedRole(role), expiresAt),
      );
    })();
    noteAccess(
      db,
      { resource_id: resource.id, type: 'pairing_code_created', actor_name: owner.display_name },
      shop.now(),
    );
    return { pairing_code, expires_at: instant(expiresAt) };
  });

  const attempts = new Attempts({ allowed: 10, withinMs: 10 * 60_000 });
  app.post(databasePaths.claimPairingCode, (request) => {
    const account = accountOf(request);
    const code = fieldsOf(request.body).text('pairing_code', { pattern: /^\d{8}$/, message: '请输入 8 位数授权码。' });
    // Counted for each account before the code is looked up. Input that isn't eight digits was
    // refused above and uses up no attempt.
    if (!attempts.begin(account.id, shop.now())) throw tooOften('授权码错误次数过多，请十分钟后再试。');
    const caller = callerOf(request);
    // A device that didn't get the answer enters the code again and hears that it was accepted.
    const claim = { id: `pairing-code ${fingerprint(code)} ${caller.deviceId}`, accountId: account.id, request: code };
    // The lookup, the deletion of the code and the new grant belong together in this callback. Run
    // a second time it would refuse, since the code's row is gone; the repeated claim must
    // therefore get the kept reply.
    const reply = writeOnce(db, claim, () => {
      const pairing = db
        .prepare<[string, Id, number], PairingCode>(
          'SELECT * FROM pairing_codes WHERE code_hash = ? AND account_id = ? AND expires_at > ?',
        )
        .get(fingerprint(code), account.id, shop.now());
      // A wrong code, an expired one and one made for another account all get the same answer.
      if (!pairing) throw unknownCode();
      // Must come before the code is deleted: a guest without room can disconnect a database and
      // enter the same code again.
      requireRoom(caller, pairing.resource_id);
      db.prepare('DELETE FROM pairing_codes WHERE code_hash = ?').run(fingerprint(code));
      const active = addGrant(request, pairing);
      shop.changes.wake(pairing.resource_id);
      return {
        message: active ? '授权成功，可以使用此商品数据库。' : '申请已提交，请等待店主批准。',
        resource: { id: pairing.resource_id },
      };
    });
    // What it gave was withdrawn or given up since.
    if (!findGrant(db, reply.resource.id, caller)) throw unknownCode();
    // Reached only once the grant is found to exist, so a claim whose access has since ended
    // doesn't clear the count.
    attempts.forget(account.id);
    return reply;
  });

  // Defined after the handler that uses it, which works because handlers run only when requests
  // arrive.
  const unknownCode = (): Refusal => invalidInput('授权码不正确、已过期，或不是为此账号生成的。', 'pairing_code');

  // The database being claimed is left out, so that pairing again works at the limit, and requests
  // still waiting for approval don't count. Four others leave room for this one; five are refused.
  function requireRoom(caller: Caller, resourceId: Id): void {
    const others = resourcesOf(shop, caller).filter(
      ({ id, is_owner, access_status }) => id !== resourceId && (is_owner || access_status === 'active'),
    );
    if (others.length >= resourceLimit)
      throw conflict(`最多可以连接 ${resourceLimit} 个商品数据库，请先断开一个。`, 'RESOURCE_LIMIT');
  }

  /** Gives up one's access; an owner gives up the database, whose products stay on its computer. */
  app.delete<{ Params: { id: Id } }>(`${databasePaths.resources}:id`, (request, reply) => {
    const { id } = request.params;
    const resource = requireResource(db, id);
    const grant = findGrant(db, id, callerOf(request));
    const isOwner = resource.owner_id === accountOf(request).id;
    // Asked again by a device that didn't hear the answer, there is nothing left to do.
    if (!grant && !isOwner) return reply.status(204).send();
    // Noted while the resource and the grant are still at hand; the removal follows.
    noteAccess(
      db,
      {
        resource_id: id,
        type: 'pairing_revoked_by_user',
        actor_name: accountOf(request).display_name,
        device_name: isOwner ? resource.computer_name : grant?.device_name,
      },
      shop.now(),
    );
    // A guest loses the one grant that findGrant picked. If it has any_device set, his other
    // devices lose it too.
    if (isOwner) giveHostedDatabase(shop, resource, null);
    else if (grant) db.prepare('DELETE FROM grants WHERE id = ?').run(grant.id);
    shop.changes.wake(id);
    return reply.status(204).send();
  });

  function ownedResource(owner: Account, id: Id): Resource {
    const resource = findResource(db, id);
    // An unknown id has no owner to compare and so gets the same refusal as somebody else's
    // database.
    if (resource?.owner_id !== owner.id) throw notAllowed('只有店主可以授权其他账号。');
    return resource;
  }

  function ownHost(request: FastifyRequest, replacing: boolean): Resource {
    const owner = accountOf(request);
    const resource = db.prepare<[Id], Resource>('SELECT * FROM resources WHERE owner_id = ?').get(owner.id);
    if (!resource) throw notAllowed('只有店主可以授权其他账号。');
    // A sign-in 31 minutes old is refused, one 29 minutes old is accepted. This stands ahead of
    // the deletion below, so a stale sign-in can't end any codes.
    if (shop.now() - signInOf(request).created_at > freshSignInMs)
      throw notAllowed('为保护商品数据库，请重新登录后再生成授权码。', freshSignInRequired.code);
    if (!replacing) throw conflict('您的账号已经有一台数据库主机。', 'DATABASE_HOST_EXISTS');
    // Codes that were made out for the former computer end with it.
    db.prepare('DELETE FROM pairing_codes WHERE resource_id = ?').run(resource.id);
    return resource;
  }

  /** The owner chose the rights with the code; where he chose none, he decides when he sees who asks. */
  function addGrant(request: FastifyRequest, { resource_id, rights, staff_role }: PairingCode): boolean {
    const account = accountOf(request);
    const signIn = signInOf(request);
    const chosen: GrantRights = JSON.parse(rights);
    // One chosen right is enough: lan_read alone makes the grant active, while six times false
    // leaves it pending.
    const active = Object.values(chosen).some(Boolean);
    const { deviceId } = callerOf(request);
    // Pairing the same device again replaces its grant instead of adding a second. The new row has
    // a new id, so the permission version changes as well.
    db.prepare('DELETE FROM grants WHERE resource_id = ? AND account_id = ? AND device_id = ?').run(
      resource_id,
      account.id,
      deviceId,
    );
    // A pending grant keeps its rights all false and asks for lan_read in requested_rights.
    // any_device is 0, which ties the grant to the device that entered the code.
    db.prepare(
      `INSERT INTO grants (id, resource_id, account_id, status, staff_role, rights, requested_rights, device_id,
         device_name, device_model, any_device, created_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, 0, ?)`,
    ).run(
      randomUUID(),
      resource_id,
      account.id,
      active ? 'active' : 'pending_owner_review',
      staff_role,
      rights,
      active ? null : JSON.stringify({ ...chosen, lan_read: true }),
      deviceId,
      signIn.device_name,
      signIn.device_info.slice(0, 120),
      shop.now(),
    );
    giveRole(db, resource_id, account.id, shopRole({ staff_role }));
    noteAccess(
      db,
      {
        resource_id,
        type: active ? 'pairing_activated' : 'pairing_requested',
        actor_name: account.display_name,
        device_name: signIn.device_name,
      },
      shop.now(),
    );
    return active;
  }
}

/** Eight digits that no other open code has. */
export function newCode(insert: (hash: string) => { changes: number }): string {
  // Ends at the first insert that changes exactly one row. The callback may therefore report 0
  // only for a fingerprint already taken; any lasting cause would keep the loop going.
  for (;;) {
    const code = digits(8);
    if (insert(fingerprint(code)).changes === 1) return code;
  }
}
