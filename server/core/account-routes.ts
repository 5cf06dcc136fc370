/*
 * Answers who is signed in, and lets a terminal describe itself. The account reply is put together
 * for each request from the account row, the user's fields, the host pairing and the state of the
 * store's computer; the terminal route writes to the sign-in that made the request.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { corePaths } from '../../contract/core';
import { type Account, teamPaths } from '../../contract/team';
import { findResource } from '../database/grants';
import { ownHostStatus } from '../database/host-status';
import { instant } from '../database/resources';
import { fieldsOf } from '../requests/input';
import type { Shop } from '../shop';
import { findAccount } from './accounts';
import { accountOf, signInOf } from './sign-ins';
import { hostPairing, userOf } from './users';

/**
 * Thirty days in milliseconds, the unit of `username_changed_at` and `shop.now()`.
 */
const usernameRestMs = 30 * 86_400_000;

export function accountRoutes(app: FastifyInstance, shop: Shop): void {
  app.get(corePaths.account, (request): Account => {
    const { username_changed_at } = accountOf(request);
    // A name that was never changed counts as free since time 0. One changed on day 10 is free
    // again from day 40 on, that moment included; until then the reply carries the date.
    const changeable = username_changed_at === null ? 0 : username_changed_at + usernameRestMs;
    return {
      ...userOf(request),
      has_avatar: false,
      avatar_url: null,
      can_change_username: changeable <= shop.now(),
      username_change_available_at: changeable <= shop.now() ? null : instant(changeable),
      ...hostPairing(request),
      own_database_host: ownHostStatus(request),
      host_owner: hostOwner(request),
    };
  });

  app.post(teamPaths.currentTerminal, (request, reply) => {
    const fields = fieldsOf(request.body);
    // Longer names are cut to their first 120 characters rather than refused for it.
    const device_name = fields.text('device_name', { min: 0, max: 500 }).slice(0, 120);
    const device_info = fields.text('device_info', { min: 0, max: 500 });
    shop.db
      .prepare('UPDATE sign_ins SET device_name = ?, device_info = ?, last_used_at = ? WHERE id = ?')
      .run(device_name, device_info, shop.now(), signInOf(request).id);
    return reply.status(204).send();
  });

  // Null unless this app serves as the host, has a resource, and that resource's owner is found
  // among the accounts here. Each step can come up empty, so the page must cope with null.
  function hostOwner(request: FastifyRequest): Account['host_owner'] {
    if (app.servedBy !== 'host' || shop.host.resourceId === null) return null;
    const ownerId = findResource(shop.db, shop.host.resourceId)?.owner_id;
    const owner = ownerId ? findAccount(shop.db, ownerId) : undefined;
    if (!owner) return null;
    return {
      username: owner.username,
      user_number: owner.user_number,
      is_other_account: owner.id !== accountOf(request).id,
    };
  }
}
