import { timingSafeEqual } from 'node:crypto';
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { headers } from '../../contract/core';
import { recogniseSignIn } from '../core/sign-ins';
import { findAccessSession } from '../database/access-sessions';
import { notAllowed, notSignedIn } from '../requests/errors';
import { staffOfTicket } from '../requests/inner-request';
import { isOwnPage } from './own-addresses';
import { header } from './store-access';

/** Answered without a sign-in. */
const openRoutes = /^\/api\/(auth|platform|public|mobile-app)\/|^\/api\/client-releases$/;
/** The staff's sessions go by a token that no browser sends by itself: whose cookies come along doesn't count. */
const staffRoutes = /^\/api\/employee\//;
/** Of the store's computer, whose page opens before anyone has signed in. */
const openHostRoutes = /^\/api\/local-pos-node\/(probe|status|configure|pairing-code)$/;

/** Begin a session of their own, so a browser that lost half of its cookies can still sign in. */
const entrances = /^\/api\/auth\/(login|setup|register|recover-password)$/;

/** Every request under `/api/` needs the sign-in, and every write the token that only the signed-in page can read. */
export function guardRequests(app: FastifyInstance): void {
  app.decorateRequest('account', null);
  app.decorateRequest('signIn', null);
  app.decorateRequest('staff', null);
  app.addHook('onRequest', async (request, reply) => {
    const route = routeOf(request);
    if (!route.startsWith('/api/')) return;
    request.staff = staffOfTicket(request);
    if (request.staff || staffRoutes.test(route)) return;
    recogniseSignIn(request, reply);
    if (request.signIn && !writesUnseen(request, request.signIn.csrf_token)) return;
    if (request.signIn && !entrances.test(route)) throw notAllowed('页面已过期，请刷新后重试。', 'CSRF_REQUIRED');
    request.signIn = null;
    request.account = null;
    if (!openRoutes.test(route) && !(request.server.servedBy === 'host' && openHostRoutes.test(route)))
      admitFromStoreNetwork(request);
    else if (isWrite(request.method) && !isOwnPage(request))
      throw notAllowed('请在柏砚的页面上进行此操作。', 'OTHER_SITE');
  });
}

/**
 * The route that will answer, as it was declared; empty for what nobody answers. Whoever decides by the address itself
 * is deceived by one that is written otherwise: "/%61pi/", "http://any.name/api/".
 */
export const routeOf = (request: FastifyRequest): string => request.routeOptions.url ?? '';

/** On the store's network a request carries no cookies but the token of its access session. */
function admitFromStoreNetwork(request: FastifyRequest): void {
  const token = header(request, headers.databaseAccess);
  if (request.server.servedBy !== 'host' || !token) throw notSignedIn();
  if (!findAccessSession(request.server.shop, token))
    throw notAllowed('商品数据库的授权已过期，请重新连接。', 'LAN_SESSION_REJECTED');
}

const isWrite = (method: string): boolean => !['GET', 'HEAD', 'OPTIONS'].includes(method);

/** A write that the signed-in page itself didn't send: it lacks what only that page can read. */
function writesUnseen(request: FastifyRequest, expected: string): boolean {
  if (!isWrite(request.method)) return false;
  const sent = Buffer.from(header(request, headers.csrf) ?? '');
  const token = Buffer.from(expected);
  return sent.length !== token.length || !timingSafeEqual(sent, token);
}
