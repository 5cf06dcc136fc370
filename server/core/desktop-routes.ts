import type { FastifyInstance, FastifyRequest } from 'fastify';
import { corePaths, type DesktopAuthorizeReply, desktopCallbackPath } from '../../contract/core';
import { invalidInput } from '../requests/errors';
import { fieldsOf } from '../requests/input';
import type { Shop } from '../shop';
import { findAccount } from './accounts';
import { lastsMs, type NextPage, nextPages } from './desktop-sign-in';
import { newToken } from './passwords';
import { beginSignIn, type SignInDevice, signInOf } from './sign-ins';

const browserCookie = 'tarvel_desktop_browser';

/** The store's computer has no accounts of its own: people sign in at the product's server and come back. */
export function desktopRoutes(app: FastifyInstance, shop: Shop): void {
  app.get<{ Querystring: { hardware_notice?: string; next?: string } }>(corePaths.desktopStart, (request, reply) => {
    const next = nextPage(request);
    const { port } = new URL(shop.host.url);
    // There the answer arrives, and a browser gives each name its own cookies.
    if (request.hostname === 'localhost') {
      const query = new URLSearchParams({ ...request.query, next });
      return reply.redirect(`http://${loopbackOf(shop)}:${port}${corePaths.desktopStart}?${query}`);
    }
    const browser = request.cookies[browserCookie] || newToken();
    reply.setCookie(browserCookie, browser, { path: '/', sameSite: 'lax', httpOnly: true, maxAge: lastsMs / 1000 });
    const { state, challenge } = shop.desktop.begin(next, browser);
    const query = new URLSearchParams({ state, challenge, port });
    if (request.query.hardware_notice === '1') query.set('hardware_notice', '1');
    return reply.redirect(`${shop.url}/login?${query}`);
  });

  app.post(corePaths.desktopAuthorize, (request): DesktopAuthorizeReply => {
    const { account_id } = signInOf(request);
    const fields = fieldsOf(request.body);
    const state = fields.text('state', { max: 200 });
    const challenge = fields.text('challenge', { max: 200 });
    const port = fields.whole('port', { min: 3001, max: 3011, message: '客户端登录返回地址无效' });
    const query = new URLSearchParams({ state, code: shop.desktop.authorize(challenge, account_id) });
    return { redirect_url: `http://${loopbackOf(shop)}:${port}${desktopCallbackPath}?${query}` };
  });

  if (app.servedBy === 'host') {
    app.get<{ Querystring: { state?: string; code?: string } }>(desktopCallbackPath, (request, reply) => {
      const { state = '', code = '' } = request.query;
      const finished = shop.desktop.finish(state, code, request.cookies[browserCookie] ?? '');
      const account = finished && findAccount(shop.db, finished.accountId);
      if (!account) throw invalidInput('登录请求已失效，请回到柏砚重新登录。');
      beginSignIn(reply, account, storeComputer(request));
      return reply.redirect(finished.next);
    });
  }
}

/** The one device whose pages this computer serves itself, however somebody has signed in there: its till has one shift. */
export const storeComputer = ({ ip, server: { shop } }: FastifyRequest): SignInDevice => ({
  device_key: `store-computer-${shop.host.url}`,
  device_name: '门店电脑',
  device_info: '门店电脑 · Windows',
  client_platform: 'WINDOWS',
  client_version: '',
  address: ip,
});

/** Where one machine has many shops, another one may have the same port at 127.0.0.1. */
function loopbackOf({ host }: Shop): string {
  const { hostname } = new URL(host.url);
  return hostname === 'localhost' ? '127.0.0.1' : hostname;
}

/** The login page that sends the browser here knows where the person came from; its address has it. */
function nextPage({
  query,
  headers: { referer },
  server: { shop },
}: FastifyRequest<{ Querystring: { next?: string } }>): NextPage {
  const known = nextPages.find((page) => page === query.next);
  if (known) return known;
  const from = referer && URL.canParse(referer) ? new URL(referer).searchParams.get('next') : null;
  return from === 'database-setup' || shop.host.resourceId === null ? '/database-setup' : '/app';
}
