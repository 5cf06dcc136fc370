import type { FastifyInstance, FastifyRequest } from 'fastify';
import { corePaths, type DesktopAuthorizeReply, desktopCallbackPath } from '../../contract/core';
import { invalidInput } from '../requests/errors';
import { fieldsOf } from '../requests/input';
import type { Shop } from '../shop';
import { findAccount } from './accounts';
import type { NextPage } from './desktop-sign-in';
import { beginSignIn, signInOf } from './sign-ins';

/** The store's computer has no accounts of its own: people sign in at the product's server and come back. */
export function desktopRoutes(app: FastifyInstance, shop: Shop): void {
  app.get<{ Querystring: { hardware_notice?: string } }>(corePaths.desktopStart, (request, reply) => {
    const { state, challenge } = shop.desktop.begin(nextPage(request));
    const query = new URLSearchParams({ state, challenge, port: new URL(shop.host.url).port });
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
    return { redirect_url: `http://127.0.0.1:${port}${desktopCallbackPath}?${query}` };
  });

  if (app.servedBy === 'host') {
    app.get<{ Querystring: { state?: string; code?: string } }>(desktopCallbackPath, (request, reply) => {
      const finished = shop.desktop.finish(request.query.state ?? '', request.query.code ?? '');
      const account = finished && findAccount(shop.db, finished.accountId);
      if (!account) throw invalidInput('登录请求已失效，请回到柏砚重新登录。');
      beginSignIn(reply, account, {
        device_key: `store-computer-${shop.host.url}`,
        device_name: '门店电脑',
        device_info: '门店电脑 · Windows',
        client_platform: 'WINDOWS',
        client_version: '',
        address: request.ip,
      });
      return reply.redirect(finished.next);
    });
  }
}

/** The login page that sends the browser here knows where the person came from; its address has it. */
function nextPage({ headers: { referer }, server: { shop } }: FastifyRequest): NextPage {
  const from = referer && URL.canParse(referer) ? new URL(referer).searchParams.get('next') : null;
  return from === 'database-setup' || shop.host.resourceId === null ? '/database-setup' : '/app';
}
