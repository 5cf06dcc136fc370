import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import { headers } from '../../contract/core';
import { databasePaths, type LanProbeReply } from '../../contract/database';
import { notReady } from '../requests/errors';
import type { Shop } from '../shop';

const readableHeaders = [headers.proxyTiming, headers.serverTiming, headers.traceId, headers.serverVersion].join(', ');

/**
 * Lets the product's pages call the store's computer straight over the store's network: another origin, no cookies, and
 * a private address that browsers ask about first. Added before the sign-in is looked at.
 */
export function admitProductPages(app: FastifyInstance, shop: Shop): void {
  app.addHook('onRequest', async (request, reply) => {
    if (shop.host.lan === 'absent') return hangUp(request, reply);
    const { origin } = request.headers;
    if (origin && isProductPage(shop, origin)) {
      reply.header('access-control-allow-origin', origin);
      reply.header('access-control-expose-headers', readableHeaders);
      // So that the page may tell what a slow request waited for.
      reply.header('timing-allow-origin', origin);
      reply.header('vary', 'Origin');
      if (request.method === 'OPTIONS') return answerPreflight(request, reply);
    }
    if (shop.host.lan === 'starting' && request.url.startsWith('/api/')) throw notReady('数据库主机正在启动，请稍候。');
  });

  app.get(databasePaths.lanProbe, (): LanProbeReply => {
    const resource_id = shop.host.lanResourceId;
    if (resource_id === null) throw notReady('这台电脑上还没有商品数据库。');
    return { resource_id, ready: shop.host.answers };
  });
}

/** As if no one listened. */
export function hangUp(request: FastifyRequest, reply: FastifyReply): void {
  reply.hijack();
  request.raw.socket.destroy();
}

function isProductPage({ url, localUrl }: Shop, origin: string): boolean {
  return [url, localUrl, localUrl.replace('//localhost:', '//127.0.0.1:')].includes(origin);
}

function answerPreflight(request: FastifyRequest, reply: FastifyReply): FastifyReply {
  return reply
    .header('access-control-allow-methods', 'GET, HEAD, POST, PUT, PATCH, DELETE')
    .header('access-control-allow-headers', request.headers['access-control-request-headers'] ?? '')
    .header('access-control-allow-private-network', 'true')
    .header('access-control-max-age', '600')
    .status(204)
    .send();
}
