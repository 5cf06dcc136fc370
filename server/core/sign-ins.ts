import { randomUUID } from 'node:crypto';
import type {} from '@fastify/cookie';
import type { Database } from 'better-sqlite3';
import type { FastifyReply, FastifyRequest } from 'fastify';
import { csrfCookie, type LoginDeviceIdentity } from '../../contract/core';
import type { Id } from '../../contract/values';
import { endUnusedDevices, refuseDisabledDevice, rememberSignIn } from '../account/known-devices';
import { notAllowed, notSignedIn, type Refusal } from '../requests/errors';
import { dayMs } from '../store/store-time';
import type { Account } from './accounts';
import { fingerprint, newToken } from './passwords';

export type { Account } from './accounts';

/** One signed-in browser, phone app or desktop shell. */
export interface SignIn {
  id: Id;
  csrf_token: string;
  account_id: Id;
  device_key: string;
  device_name: string;
  device_info: string;
  client_platform: string;
  client_version: string;
  address: string;
  created_at: number;
  last_used_at: number;
  expires_at: number;
}

export interface SignInDevice extends LoginDeviceIdentity {
  client_platform: string;
  client_version: string;
  address: string;
}

declare module 'fastify' {
  interface FastifyRequest {
    /** Who is signed in; null for a stranger. */
    account: Account | null;
    signIn: SignIn | null;
  }
}

const sessionCookie = 'lumatra_session';
/** Without use. */
const keptMs = 180 * dayMs;
/** The time of use is for people to read: once a minute is enough. */
const noteUseEveryMs = 60_000;

export function accountOf(request: FastifyRequest): Account {
  if (!request.account) throw noAccount(request);
  return request.account;
}

export function signInOf(request: FastifyRequest): SignIn {
  if (!request.signIn) throw noAccount(request);
  return request.signIn;
}

/** Staff have none, and need no other sign-in: what wants an account isn't for them. */
const noAccount = ({ staff }: FastifyRequest): Refusal =>
  staff ? notAllowed('店内人员不能使用这项功能，请联系店主。') : notSignedIn();

/** The account and the device it works at; devices are known by the digest of their key. */
export function callerOf(request: FastifyRequest): { accountId: Id; deviceId: string } {
  const signIn = signInOf(request);
  return { accountId: signIn.account_id, deviceId: fingerprint(signIn.device_key) };
}

/** Both cookies are new at every sign-in: the client takes the readable one for the name of the session. */
export function beginSignIn(reply: FastifyReply, account: Account, device: SignInDevice): SignIn {
  const { shop } = reply.server;
  const now = shop.now();
  refuseDisabledDevice(shop.db, account.id, device.device_key);
  shop.db.prepare('DELETE FROM sign_ins WHERE expires_at <= ?').run(now);
  const token = newToken();
  const signIn: SignIn = {
    id: randomUUID(),
    csrf_token: newToken(),
    account_id: account.id,
    ...device,
    created_at: now,
    last_used_at: now,
    expires_at: now + keptMs,
  };
  shop.db
    .prepare(
      `INSERT INTO sign_ins (id, token_hash, csrf_token, account_id, device_key, device_name, device_info,
         client_platform, client_version, address, created_at, last_used_at, expires_at)
       VALUES (@id, @token_hash, @csrf_token, @account_id, @device_key, @device_name, @device_info,
         @client_platform, @client_version, @address, @created_at, @last_used_at, @expires_at)`,
    )
    .run({ ...signIn, token_hash: fingerprint(token) });
  rememberSignIn(shop.db, account.id, device, now);
  endUnusedDevices(shop.db, account, device.device_key);
  setCookies(reply, token, signIn);
  return signIn;
}

function setCookies(reply: FastifyReply, token: string, { csrf_token }: SignIn): void {
  const { protocol, headers } = reply.request;
  const page = headers.origin ?? headers.referer;
  const cookie = {
    path: '/',
    sameSite: 'lax',
    // A proxy may forget to say that it speaks TLS; the browser names its page all the same.
    secure: protocol === 'https' || page?.startsWith('https:') === true,
    maxAge: keptMs / 1000,
  } as const;
  reply.setCookie(sessionCookie, token, { ...cookie, httpOnly: true });
  reply.setCookie(csrfCookie, csrf_token, cookie);
}

export function endSignIn(reply: FastifyReply, signIn: SignIn): void {
  endSignIns(reply.server.shop.db, [signIn.id]);
  reply.clearCookie(sessionCookie, { path: '/' });
  reply.clearCookie(csrfCookie, { path: '/' });
}

export function endSignIns(db: Database, ids: readonly Id[]): void {
  const remove = db.prepare('DELETE FROM sign_ins WHERE id = ?');
  for (const id of ids) remove.run(id);
}

/** The one that the request's cookie stands for. */
export function findSignIn({ cookies, server: { shop } }: FastifyRequest): SignIn | undefined {
  const token = cookies[sessionCookie];
  if (!token) return undefined;
  return shop.db
    .prepare<[string, number], SignIn>('SELECT * FROM sign_ins WHERE token_hash = ? AND expires_at > ?')
    .get(fingerprint(token), shop.now());
}

export function recogniseSignIn(request: FastifyRequest, reply: FastifyReply): void {
  const { shop } = request.server;
  const signIn = findSignIn(request);
  if (!signIn) return;
  const account = shop.db.prepare<[Id], Account>('SELECT * FROM accounts WHERE id = ?').get(signIn.account_id);
  if (!account) return;
  request.signIn = signIn;
  request.account = account;
  if (shop.now() - signIn.last_used_at > noteUseEveryMs) noteUse(reply, signIn);
}

/** Whoever works with it every day is never asked to sign in again; once a day his browser hears of the new end. */
function noteUse(reply: FastifyReply, signIn: SignIn): void {
  const { db, now } = reply.server.shop;
  const isRenewed = signIn.expires_at < now() + keptMs - dayMs;
  const expires_at = isRenewed ? now() + keptMs : signIn.expires_at;
  try {
    db.prepare('UPDATE sign_ins SET last_used_at = ?, expires_at = ? WHERE id = ?').run(now(), expires_at, signIn.id);
  } catch {
    // On a full disk people can still look up their prices.
    return;
  }
  const token = reply.request.cookies[sessionCookie];
  if (isRenewed && token) setCookies(reply, token, signIn);
}
