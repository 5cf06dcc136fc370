/*
 * Serves people who cannot sign in yet: it tells whether a username is free, registers an owner
 * with his business, resets a password with a recovery code, and lists the districts of a
 * province. Registration and recovery both read and check their fields first, then the captcha,
 * and hash the password only inside the shop's guard for strangers. The database is written after
 * the hash, with no wait in between.
 */
import type { FastifyInstance } from 'fastify';
import { normalizeMemberUsername, usernameProblem } from '../../client/core/sign-in/username-rules';
import { corePaths, type Departments, type RegisterReply, type UsernameAvailability } from '../../contract/core';
import { formerAccount } from '../account/former-ids';
import { conflict, invalidInput } from '../requests/errors';
import { fieldsOf } from '../requests/input';
import type { Shop } from '../shop';
import { addAccount, findAccountByName, findAccountByUsername } from './accounts';
import { checkCaptcha } from './captcha';
import { refuseFirstFromOutside } from './first-account';
import { hashPassword } from './passwords';
import { districtsOf } from './provinces';
import { useRecoveryCode } from './recovery';
import { readNewPassword, readRegistration } from './registration';

export function registrationRoutes(app: FastifyInstance, shop: Shop): void {
  const { db } = shop;

  app.get<{ Params: { username: string } }>(`${corePaths.usernames}:username`, (request): UsernameAvailability => {
    const username = normalizeMemberUsername(request.params.username.trim());
    const problem = usernameProblem(username);
    // A malformed name is an ordinary answer here, with occupied false, so that the page can tell
    // it from a name that is taken.
    if (problem) return { available: false, occupied: false, message: problem };
    const occupied = findAccountByUsername(db, username) !== undefined;
    return { available: !occupied, occupied, message: occupied ? '用户名已被占用' : '用户名可以使用' };
  });

  app.post(corePaths.register, async (request): Promise<RegisterReply> => {
    refuseFirstFromOutside(request);
    const { username, password, ...merchant } = readRegistration(request.body);
    await checkCaptcha(shop.settings, fieldsOf(request.body).values.turnstile_token, request.ip);
    refuseTaken(username);
    return shop.strangers.registration(request.ip, async () => {
      const password_hash = await hashPassword(password);
      // Hashing waits, and another request may have taken the name meanwhile. Nothing waits
      // between this check and addAccount.
      refuseTaken(username);
      const account = addAccount(
        db,
        {
          username,
          display_name: merchant.legal_name,
          role: 'owner',
          password_hash,
          merchant,
          former: formerAccount(shop, username),
        },
        shop.now(),
      );
      return { username: account.username, user_number: account.user_number };
    });
  });

  function refuseTaken(username: string): void {
    if (findAccountByUsername(db, username)) throw conflict('用户名已被占用', 'USERNAME_TAKEN', { field: 'username' });
  }

  app.post(corePaths.recoverPassword, async (request): Promise<{ message: string }> => {
    const fields = fieldsOf(request.body);
    const identifier = fields.text('identifier', { max: 64, message: '请填写用户名或用户编码。' });
    const code = fields.text('recovery_code', { max: 32, message: '请填写恢复码。' });
    const account = findAccountByName(db, identifier);
    // Someone may identify himself by his number, so the rule against a username in the password
    // uses the stored name where there is an account.
    const password = readNewPassword(fields, 'new_password', account?.username ?? identifier);
    await checkCaptcha(shop.settings, fields.values.turnstile_token, request.ip);
    return shop.strangers.recoveryCode({ address: request.ip, account: account?.id ?? identifier }, async () => {
      const password_hash = await hashPassword(password);
      // The used code, the new password and the ended sessions are saved together or not at all;
      // an error halfway leaves the code usable. The hash is made before, because a better-sqlite3
      // transaction cannot wait for a promise.
      const changed = db.transaction(() => {
        if (!account || !useRecoveryCode(db, account.id, code, shop.now())) return false;
        db.prepare('UPDATE accounts SET password_hash = ? WHERE id = ?').run(password_hash, account.id);
        // Whoever made the recovery necessary must not stay signed in.
        db.prepare('DELETE FROM sign_ins WHERE account_id = ?').run(account.id);
        return true;
      })();
      if (changed) return { message: '密码已重置，请使用新密码登录。' };
      throw invalidInput(
        '账号或恢复码不正确，或恢复码已失效。如果刚才已经提交过，请先用新密码登录试试。',
        'recovery_code',
      );
    });
  });

  app.get<{ Querystring: { provincia?: string } }>(
    '/georef/api/departamentos',
    (request): Departments => ({
      departamentos: districtsOf(request.query.provincia ?? '').map((nombre) => ({ nombre })),
    }),
  );
}
