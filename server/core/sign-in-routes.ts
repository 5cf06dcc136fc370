/*
 * Tells a page how things stand, signs people in and out, and creates the first account of an
 * empty server. Login and setup both end in signIn, which replaces the session the browser had,
 * puts the new one on the request and builds the reply from it. The same routes serve the store's
 * own computer and other servers; atStore, fixed when the routes are registered, makes the
 * difference.
 */
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import { type AuthStatus, corePaths, type SignInReply } from '../../contract/core';
import { formerAccount } from '../account/former-ids';
import { isKnownDevice } from '../account/known-devices';
import { oldPasswordHint } from '../account/put-back';
import { invalidInput, notAllowed, Refusal } from '../requests/errors';
import { fieldsOf } from '../requests/input';
import type { Shop } from '../shop';
import { type Account, addAccount, findAccountByName, hasAccounts } from './accounts';
import { checkCaptcha } from './captcha';
import { demoCaptchaPath } from './demo-captcha';
import { storeComputer } from './desktop-routes';
import { mayBegin, refuseFirstFromOutside } from './first-account';
import { hashPassword, isPassword } from './passwords';
import { readNewPassword } from './registration';
import { beginSignIn, endSignIn, endSignIns, type SignInDevice } from './sign-ins';
import { clientSurface, userOf } from './users';

export function signInRoutes(app: FastifyInstance, shop: Shop): void {
  // An unknown name takes as long as a wrong password.
  const nobody = hashPassword('nobody');
  const atStore = app.servedBy === 'host';
  const { turnstile, georefUrl } = shop.settings;

  app.get(corePaths.authStatus, (request): AuthStatus => {
    // Asked once, so that has_accounts, setup_allowed and official_account_required agree within
    // one reply.
    const known = hasAccounts(shop.db);
    return {
      authenticated: request.account !== null,
      official_account_required: atStore && known && request.account === null,
      next: home(),
      is_local_store: atStore,
      has_accounts: known,
      setup_allowed: !known && mayBegin(request),
      client_surface: clientSurface(request),
      turnstile: {
        required: turnstile.siteKey !== '',
        site_key: turnstile.siteKey,
        ...(turnstile.siteKey && !turnstile.verifyUrl ? { script_url: demoCaptchaPath } : {}),
      },
      georef_url: georefUrl || '/georef',
    };
  });

  app.post(corePaths.login, async (request, reply): Promise<SignInReply> => {
    const fields = fieldsOf(request.body);
    const identifier = fields.text('username', { max: 64, message: '请输入用户名或者用户编码。' });
    const password = fields.secret('password');
    // Read before the captcha, so a request without a device key is refused before its captcha
    // token is checked.
    const device = readDevice(request);
    await checkCaptcha(shop.settings, fields.values.turnstile_token, request.ip);

    const account = findAccountByName(shop.db, identifier);
    // Stays undefined for an unknown account or a device new to it. The guard can thereby let a
    // person in at his usual till while guesses from the same address are being refused.
    const knownDevice =
      account && isKnownDevice(shop.db, account.id, device.device_key) ? device.device_key : undefined;
    // Name and number lead to the same account id, so switching between them does not win more
    // guesses. A name nobody has is counted as it was typed.
    const stranger = { address: request.ip, account: account?.id ?? identifier, knownDevice };
    return shop.strangers.password(stranger, async () => {
      // Without an account the password is compared with the hash made for nobody, and the result
      // is dropped by the next line.
      const correct = await isPassword(password, account?.password_hash ?? (await nobody));
      if (account && correct) return signIn(request, reply, account, device);
      const detail = `用户名或密码不正确。${oldPasswordHint(shop.db, shop.now())}`;
      throw new Refusal(400, { detail, code: 'WRONG_CREDENTIALS', field: 'password' });
    });
  });

  /** The first account of a server; it belongs to whoever sets the server up. */
  app.post(corePaths.setup, async (request, reply): Promise<SignInReply> => {
    refuseSecondSetup();
    refuseFirstFromOutside(request);
    const fields = fieldsOf(request.body);
    // At least one character must not be a digit, because login also takes user numbers and
    // '123456' could mean either. The name is kept as typed, unlike in registration, which
    // normalizes it.
    const username = fields.text('username', {
      min: 2,
      max: 64,
      pattern: /\D/,
      message: '用户名至少 2 个字符，且不能只用数字。',
    });
    const password_hash = await hashPassword(readNewPassword(fields, 'password', username));
    const device = atStore ? storeComputer(request) : readDevice(request);
    await checkCaptcha(shop.settings, fields.values.turnstile_token, request.ip);
    // Somebody else may have been quicker.
    refuseSecondSetup();
    // From the second check to the new account nothing waits, so two simultaneous setups cannot
    // both pass.
    const former = formerAccount(shop, username);
    const account = addAccount(
      shop.db,
      { username, role: 'owner', developer_access: true, password_hash, former },
      shop.now(),
    );
    return signIn(request, reply, account, device);
  });

  app.get(corePaths.me, (request) => userOf(request));

  app.post(corePaths.logout, (request, reply) => {
    // Without a session there is nothing to end, and the answer is the same.
    if (request.signIn) endSignIn(reply, request.signIn);
    return { status: 'logged_out' };
  });

  function refuseSecondSetup(): void {
    if (hasAccounts(shop.db)) throw notAllowed('此服务器已经完成首次设置，请直接登录。', 'SETUP_DONE');
  }

  function signIn(request: FastifyRequest, reply: FastifyReply, account: Account, device: SignInDevice): SignInReply {
    // The browser's earlier session would stay open for ever.
    if (request.signIn) endSignIns(shop.db, [request.signIn.id]);
    // Both must be on the request before userOf, which is given nothing else to describe the
    // person from.
    request.signIn = beginSignIn(reply, account, device);
    request.account = account;
    return { user: userOf(request), next: home(), lease_signing_key: shop.leases.key };
  }

  /** A store's computer is of no use before it has a database. */
  function home(): AuthStatus['next'] {
    return atStore && shop.host.resourceId === null ? '/database-setup' : '/app';
  }
}

/**
 * Only a missing device_key is an error. Other values that are absent or not text become empty,
 * and long ones are cut after trimming: a key of 130 characters keeps its first 128.
 */
function readDevice(request: FastifyRequest): SignInDevice {
  const { values } = fieldsOf(request.body);
  const short = (name: string, max: number): string => {
    const value = values[name];
    return typeof value === 'string' ? value.trim().slice(0, max) : '';
  };
  const device_key = short('device_key', 128);
  if (!device_key) throw invalidInput('无法识别当前设备，请刷新页面后重试。', 'device_key');
  return {
    device_key,
    device_name: short('device_name', 120),
    device_info: short('device_info', 500),
    client_platform: short('client_platform', 20),
    client_version: short('client_version', 40),
    address: request.ip,
  };
}
