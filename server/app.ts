import cookie from '@fastify/cookie';
import multipart from '@fastify/multipart';
import fastify, { type FastifyError, type FastifyInstance } from 'fastify';
import { headers } from '../contract/core';
import type { ErrorReply } from '../contract/values';
import packageRecord from '../package.json' with { type: 'json' };
import { Refusal } from './requests/errors';
import { guardRequests, pathOf } from './rights/guard';
import { routes } from './routes';
import type { ServedBy, Shop } from './shop';

const largestBody = 64 * 1024 * 1024;

/** One listener: the product's server or the store's computer. Both answer the same requests in the same way. */
export function createApp(shop: Shop, servedBy: ServedBy): FastifyInstance {
  const app = fastify({ bodyLimit: largestBody, forceCloseConnections: true });
  app.decorate('shop', shop);
  app.decorate('servedBy', servedBy);
  app.register(cookie);
  app.register(multipart, { limits: { fileSize: largestBody, files: 12 } });
  acceptEmptyJson(app);
  answerErrors(app);
  return app;
}

/** Apart from `createApp`, so that a listener can first add what must see a request before the sign-in does. */
export function addRoutes(app: FastifyInstance): void {
  guardRequests(app);
  app.addHook('onSend', async (request, reply) => {
    if (!pathOf(request).startsWith('/api/')) return;
    if (!reply.hasHeader('cache-control')) reply.header('cache-control', 'no-store');
    reply.header(headers.serverVersion, packageRecord.version);
    reply.header(headers.serverTiming, `total_ms=${reply.elapsedTime.toFixed(1)}`);
  });
  for (const addRoute of routes) addRoute(app, app.shop);
}

/** Some writes have no body and yet name its type. */
function acceptEmptyJson(app: FastifyInstance): void {
  const parse = app.getDefaultJsonParser('error', 'error');
  app.removeContentTypeParser('application/json');
  app.addContentTypeParser('application/json', { parseAs: 'string' }, (request, body, done) => {
    if (body === '') done(null, undefined);
    else parse(request, String(body), done);
  });
}

function answerErrors(app: FastifyInstance): void {
  app.setNotFoundHandler((request, reply) => {
    reply.status(404);
    if (pathOf(request).startsWith('/api/')) return reply.send({ detail: '没有找到请求的接口。' } satisfies ErrorReply);
    return reply.type('text/plain; charset=utf-8').send('没有找到该文件。');
  });
  app.setErrorHandler((error: FastifyError | Refusal, request, reply) => {
    if (error instanceof Refusal) return reply.status(error.status).send(error.reply);
    const status = error.statusCode ?? 500;
    if (status >= 500) console.error(`${request.method} ${pathOf(request)}:`, error);
    return reply.status(status).send({ detail: messageFor(status) } satisfies ErrorReply);
  });
}

function messageFor(status: number): string {
  if (status === 413) return '提交的内容过大。';
  if (status === 415) return '不支持此文件或内容类型。';
  return status < 500 ? '请求内容的格式不正确。' : '服务器处理失败，请稍后重试。';
}
