import cookie from '@fastify/cookie';
import multipart from '@fastify/multipart';
import fastify, { type FastifyError, type FastifyInstance, type FastifyReply, type FastifyRequest } from 'fastify';
import { headers } from '../contract/core';
import type { ErrorReply } from '../contract/values';
import packageRecord from '../package.json' with { type: 'json' };
import { answerWhenStored } from './database/files/disk';
import { invalidInput, refusalFor } from './requests/errors';
import { readJson } from './requests/json-body';
import { countAnswers } from './requests/shares';
import { giveUpSilence } from './requests/silence';
import { takeTurns } from './requests/turns';
import { guardRequests, largestBody, largestUnknownBody, routeOf } from './rights/guard';
import { refuseOtherNames } from './rights/own-addresses';
import { senderOf } from './rights/senders';
import { routes } from './routes';
import type { ServedBy, Shop } from './shop';

/** The longest that a request takes to arrive whole: the photos and films of a report, on a shop's bad line. */
const longestArrivalMs = 3_600_000;

/**
 * One listener: the product's server or the store's computer. Both answer the same requests in the same way, and none
 * before `opened`: answers name the addresses of both.
 */
export function createApp(shop: Shop, servedBy: ServedBy, opened: Promise<void>): FastifyInstance {
  const app = fastify({
    bodyLimit: largestUnknownBody,
    requestTimeout: longestArrivalMs,
    forceCloseConnections: true,
    // An old computer that has just been switched on starts slowly; its shop opens late rather than not at all.
    pluginTimeout: 120_000,
    // Behind a public address stands a proxy on this computer. It says who asks, and whether over TLS.
    // For an address that can't be read, for which no route is looked for.
    frameworkErrors: (error, request, reply) => void answerError(error, request, reply),
    trustProxy: servedBy === 'server' && shop.settings.publicUrl !== '' && 'loopback',
  });
  app.decorate('shop', shop);
  app.decorate('servedBy', servedBy);
  app.addHook('onRequest', () => opened);
  app.register(cookie);
  takeTurns(app, senderOf);
  refuseOtherNames(app);
  app.register(multipart, { limits: { fileSize: largestBody, files: 1, fields: 10 } });
  readJson(app);
  answerErrors(app);
  return app;
}

/** Apart from `createApp`, so that a listener can first add what must see a request before the sign-in does. */
export function addRoutes(app: FastifyInstance): void {
  giveUpSilence(app);
  countAnswers(app);
  guardRequests(app);
  answerWhenStored(app);
  app.addHook('preValidation', async (request) => {
    if (isApi(request) && Object.values(request.query ?? {}).some(Array.isArray))
      throw invalidInput('请求重复指定了同一项内容。');
  });
  app.addHook('onSend', async (request, reply) => {
    if (!isApi(request)) return;
    if (!reply.hasHeader('cache-control')) reply.header('cache-control', 'no-store');
    reply.header(headers.serverVersion, packageRecord.version);
    reply.header(headers.serverTiming, `total_ms=${reply.elapsedTime.toFixed(1)}`);
  });
  for (const addRoute of routes) addRoute(app, app.shop);
}

function answerErrors(app: FastifyInstance): void {
  app.setNotFoundHandler((request, reply) =>
    answer(request, reply.status(404), {
      detail: isApi(request) ? '没有找到这项功能，请刷新页面后重试。' : '没有找到该文件。',
    }),
  );
  app.setErrorHandler(answerError);
}

function answerError(error: FastifyError, request: FastifyRequest, reply: FastifyReply): FastifyReply {
  const refusal = refusalFor(error);
  if (refusal) return answer(request, reply.status(refusal.status), refusal.reply);
  const status = error.statusCode ?? 500;
  if (status >= 500) console.error(`${request.method} ${request.url.split('?', 1)[0]}:`, error);
  return answer(request, reply.status(status), { detail: messageFor(status) });
}

/** Programs read a record; a person who opened the address himself reads the sentence alone. */
function answer(request: FastifyRequest, reply: FastifyReply, error: ErrorReply): FastifyReply {
  if (isApi(request) && !request.headers.accept?.startsWith('text/html')) return reply.send(error);
  const text = typeof error.detail === 'string' ? error.detail : error.detail.message;
  return reply.type('text/plain; charset=utf-8').send(text);
}

/** Also what looks like one of its routes and isn't. */
const isApi = (request: FastifyRequest): boolean =>
  [routeOf(request), request.url].some((address) => address.startsWith('/api/'));

function messageFor(status: number): string {
  if (status === 413) return '提交的内容过大。';
  if (status === 415) return '不支持此文件或内容类型。';
  return status < 500 ? '请求内容的格式不正确。' : '服务器处理失败，请稍后重试。';
}
