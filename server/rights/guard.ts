import { timingSafeEqual } from 'node:crypto';
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { headers } from '../../contract/core';
import { recogniseSignIn } from '../core/sign-ins';
import { findAccessSession } from '../database/access-sessions';
import { notAllowed, notSignedIn } from '../requests/errors';
import { header } from './store-access';

/** Answered without a sign-in; `/api/employee/…` has the staff's own sessions. */
const openPaths = /^\/api\/(auth|platform|public|mobile-app|employee)\/|^\/api\/client-releases$/;
/** Of the store's computer, whose page opens before anyone has signed in. */
const openHostPaths = /^\/api\/local-pos-node\/(probe|status|configure|pairing-code)$/;

/** Begin a session of their own, so a browser that lost half of its cookies can still sign in. */
const entrances = /^\/api\/auth\/(login|setup|register|recover-password)$/;

/** Every request under `/api/` needs the sign-in, and every write the token that only the signed-in page can read. */
export function guardRequests(app: FastifyInstance): void {
  app.decorateRequest('account', null);
  app.decorateRequest('signIn', null);
  app.addHook('onRequest', async (request) => {
    const path = pathOf(request);
    if (!path.startsWith('/api/') || isUnknown(request)) return;
    recogniseSignIn(request);
    if (request.signIn && !writesUnseen(request, request.signIn.csrf_token)) return;
    if (request.signIn && !entrances.test(path)) throw notAllowed('页面已过期，请刷新后重试。', 'CSRF_REQUIRED');
    request.signIn = null;
    request.account = null;
    if (!openPaths.test(path) && !(request.server.servedBy === 'host' && openHostPaths.test(path)))
      admitFromStoreNetwork(request);
    else if (comesFromOtherSite(request)) throw notAllowed('请在柏砚的页面上进行此操作。', 'OTHER_SITE');
  });
}

/** The files' route takes whatever no other does. */
const isUnknown = (request: FastifyRequest): boolean => request.is404 || request.routeOptions.url === '/*';

export const pathOf = (request: FastifyRequest): string => request.url.split('?', 1)[0] ?? '';

/** On the store's network a request carries no cookies but the token of its access session. */
function admitFromStoreNetwork(request: FastifyRequest): void {
  const token = header(request, headers.databaseAccess);
  if (request.server.servedBy !== 'host' || !token) throw notSignedIn();
  if (!findAccessSession(request.server.shop, token))
    throw notAllowed('商品数据库的授权已过期，请重新连接。', 'LAN_SESSION_REJECTED');
}

/** Without a sign-in there is no token to ask for; browsers name the page that sent a write. */
function comesFromOtherSite({ method, headers: { origin, host } }: FastifyRequest): boolean {
  return isWrite(method) && origin !== undefined && !(URL.canParse(origin) && new URL(origin).host === host);
}

const isWrite = (method: string): boolean => !['GET', 'HEAD', 'OPTIONS'].includes(method);

/** A write that the signed-in page itself didn't send: it lacks what only that page can read. */
function writesUnseen(request: FastifyRequest, expected: string): boolean {
  if (!isWrite(request.method)) return false;
  const sent = Buffer.from(header(request, headers.csrf) ?? '');
  const token = Buffer.from(expected);
  return sent.length !== token.length || !timingSafeEqual(sent, token);
}
