import { timingSafeEqual } from 'node:crypto';
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { headers } from '../../contract/core';
import { recogniseSignIn } from '../core/sign-ins';
import { findAccessSession } from '../database/access-sessions';
import { notAllowed, notSignedIn } from '../requests/errors';
import { staffOfTicket } from '../requests/inner-request';
import type { ServedBy } from '../shop';
import { workerOf } from '../staff/sessions';
import { isOwnPage } from './own-addresses';
import { header } from './store-access';

/** Answered without a sign-in. */
const openRoutes = /^\/api\/(auth|platform|public|mobile-app)\/|^\/api\/client-releases$/;
/** The staff's sessions go by a token that no browser sends by itself: whose cookies come along doesn't count. */
const staffRoutes = /^\/api\/employee\//;
/** Where they have no session yet: it begins with a code from the owner, a password or the token of their device. */
const staffEntrances = /^\/api\/employee\/(device\/|login)/;
/** Of the store's computer, whose page opens before anyone has signed in. */
const openHostRoutes = /^\/api\/local-pos-node\/(probe|status|configure|pairing-code)$/;

/** Begin a session of their own, so a browser that lost half of its cookies can still sign in. */
const entrances = /^\/api\/auth\/(login|setup|register|recover-password)$/;

/** Enough for a name and a password: what strangers send costs the thread on which the tills are answered. */
export const largestUnknownBody = 16 * 1024;
/** A route for photos or backups says itself how much more it takes. */
export const largestBody = 1024 * 1024;

/** Every request under `/api/` needs the sign-in, and every write the token that only the signed-in page can read. */
export function guardRequests(app: FastifyInstance): void {
  app.addHook('onRoute', (route) => {
    if (isGuarded(route.url, app.servedBy)) route.bodyLimit ??= largestBody;
  });
  app.decorateRequest('account', null);
  app.decorateRequest('signIn', null);
  app.decorateRequest('staff', null);
  app.addHook('onRequest', async (request, reply) => {
    const route = routeOf(request);
    if (!route.startsWith('/api/')) return;
    request.staff = staffOfTicket(request);
    if (request.staff) return;
    if (staffRoutes.test(route)) {
      if (!staffEntrances.test(route)) workerOf(request);
      return;
    }
    recogniseSignIn(request, reply);
    if (request.signIn && !writesUnseen(request, request.signIn.csrf_token)) return;
    if (request.signIn && !entrances.test(route)) throw notAllowed('页面已过期，请刷新后重试。', 'CSRF_REQUIRED');
    request.signIn = null;
    request.account = null;
    if (isGuarded(route, request.server.servedBy)) admitFromStoreNetwork(request);
    else if (isWrite(request.method) && !isOwnPage(request))
      throw notAllowed('请在柏砚的页面上进行此操作。', 'OTHER_SITE');
  });
}

/** Whether its body is read only once somebody is known. */
function isGuarded(route: string, servedBy: ServedBy): boolean {
  if (servedBy === 'host' && openHostRoutes.test(route)) return false;
  return route.startsWith('/api/') && !openRoutes.test(route) && !staffEntrances.test(route);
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
