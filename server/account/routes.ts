/*
 * Lets people read their own account and change its password and username. The handlers take the
 * account from the request, not from an id in the body. Either change may arrive twice: a repeat
 * whose first answer was lost is recognised by its result and answered as a success. One
 * calculation of the thirty-day wait serves both the account page and the refusal, and a changed
 * password also ends the account's other sign-ins.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { normalizeMemberUsername, usernameProblem } from '../../client/core/sign-in/username-rules';
import { corePaths } from '../../contract/core';
import { type Account, type PasswordChange, teamPaths, usernameTaken } from '../../contract/team';
import { type Account as AccountRecord, findAccount } from '../core/accounts';
import { hashPassword, isPassword } from '../core/passwords';
import { readNewPassword } from '../core/registration';
import { accountOf, type SignIn, signInOf } from '../core/sign-ins';
import { hostPairing, userOf } from '../core/users';
import { findResource } from '../database/grants';
import { ownHostStatus } from '../database/host-status';
import { instant } from '../database/resources';
import { conflict, invalidInput } from '../requests/errors';
import { type Fields, fieldsOf } from '../requests/input';
import type { Shop } from '../shop';
import { endOtherSignIns } from './known-devices';
import { pictureRoutes } from './pictures/routes';
import { putBackRoutes } from './put-back';
import { terminalRoutes } from './terminal-routes';

const usernameRestMs = 30 * 86_400_000;

/** What people see and change of their own account. */
export function accountRoutes(app: FastifyInstance, shop: Shop): void {
  const { db } = shop;
  terminalRoutes(app, shop);
  pictureRoutes(app, shop);
  putBackRoutes(app, shop);

  app.get(corePaths.account, (request): Account => {
    const user = userOf(request);
    const changeable = usernameFreeAt(accountOf(request));
    return {
      ...user,
      has_avatar: Boolean(user.avatar_url),
      avatar_url: user.avatar_url ?? null,
      can_change_username: changeable <= shop.now(),
      username_change_available_at: changeable <= shop.now() ? null : instant(changeable),
      ...hostPairing(request),
      own_database_host: ownHostStatus(request),
      host_owner: hostOwner(request),
    };
  });

  app.put(teamPaths.password, async (request, reply) => {
    const account = accountOf(request);
    const signIn = signInOf(request);
    const fields = fieldsOf(request.body);
    const current = fields.secret('current_password' satisfies keyof PasswordChange, '请输入现在的密码。');
    const next = readNewPassword(fields, 'new_password' satisfies keyof PasswordChange, account.username);
    // Whoever finds an open page must not find out the password there.
    const tried = { address: request.ip, account: account.id, knownDevice: signIn.device_key };
    // The callback returns nothing, so a throw is how `shop.strangers.password` learns of a failed
    // attempt. The new password is hashed only once the current one has proved right. A repeated
    // change fails that first check, as the account by then carries the new hash, and is measured
    // against the row read afresh.
    await shop.strangers.password(tried, async () => {
      const isChanged =
        (await isPassword(current, account.password_hash)) && changePassword(account, await hashPassword(next), signIn);
      // A browser sends a change again whose answer was lost with the line: it finds itself made.
      if (!isChanged && !(await isPassword(next, findAccount(db, account.id)?.password_hash ?? '')))
        throw wrongPassword();
    });
    return reply.status(204).send();
  });

  app.put(teamPaths.username, (request): { username: string } => {
    const account = accountOf(request);
    const username = readUsername(fieldsOf(request.body), account);
    // Sent again, because its answer was lost
    if (username === account.username) return { username };
    // Has to follow the check for the same name: the first request has already started the thirty
    // days, and its repeat would be refused here.
    if (usernameFreeAt(account) > shop.now()) throw invalidInput('用户名每 30 天只能修改一次。', 'username');
    try {
      // SQLite works out the right-hand sides from the old row, so display_name is compared with
      // the username before the change. Whoever is shown as `ana` and signs in as `ana` is renamed
      // in both; a different display name stays.
      db.prepare(
        `UPDATE accounts SET username = @username, username_changed_at = @now,
           display_name = CASE WHEN display_name = username THEN @username ELSE display_name END WHERE id = @id`,
      ).run({ id: account.id, username, now: shop.now() });
    } catch (error) {
      if (!isTaken(error)) throw error;
      throw conflict(usernameTaken, 'USERNAME_TAKEN', { field: 'username' });
    }
    return { username };
  });

  /** False when another page has changed it in the meantime. */
  function changePassword(account: AccountRecord, password_hash: string, signIn: SignIn): boolean {
    // The row is found only while it still holds the hash that was checked. Of two pages that
    // change it at once, the second gets 0 changes and ends no sign-ins.
    return db.transaction(() => {
      const { changes } = db
        .prepare('UPDATE accounts SET password_hash = ? WHERE id = ? AND password_hash = ?')
        .run(password_hash, account.id, account.password_hash);
      if (changes > 0) endOtherSignIns(db, signIn);
      return changes > 0;
    })();
  }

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

const isTaken = (error: unknown): boolean =>
  error instanceof Error && 'code' in error && error.code === 'SQLITE_CONSTRAINT_UNIQUE';

const wrongPassword = () => invalidInput('现在的密码不正确。', 'current_password');

/**
 * Zero means free at once, as it lies before the present. A change at 1_000_000_000_000 frees the
 * name again at 1_002_592_000_000, and that millisecond itself already counts as free.
 */
function usernameFreeAt({ username_changed_at, developer_access }: AccountRecord): number {
  return username_changed_at === null || developer_access ? 0 : username_changed_at + usernameRestMs;
}

/**
 * With developer access the member rules don't apply, but one character must be something other
 * than a digit: `12a` passes, `123` doesn't.
 */
function readUsername(fields: Fields, { developer_access }: AccountRecord): string {
  const message = '用户名不能为空，也不能只用数字。';
  // Digits alone would be somebody's number.
  if (developer_access) return fields.text('username', { max: 64, pattern: /\D/, message });
  const username = normalizeMemberUsername(fields.text('username', { max: 64, message }));
  const problem = usernameProblem(username);
  if (problem) throw invalidInput(problem, 'username');
  return username;
}
