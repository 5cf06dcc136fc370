import type { FastifyInstance } from 'fastify';
import { corePaths } from '../../contract/core';
import type { Id } from '../../contract/values';
import { callerOf, signInOf } from '../core/sign-ins';
import { notAllowed, notFound } from '../errors';
import type { Shop } from '../shop';
import { changesAfter, newestChange } from './changes';
import { accessVersion, findResource, hasAccess } from './grants';

/** Proxies close a connection on which nothing moves. */
const heartbeatMs = 20_000;

export function eventRoutes(app: FastifyInstance, shop: Shop): void {
  app.get<{ Params: { id: Id }; Querystring: { after?: string; live?: string } }>(
    `${corePaths.resources}:id/events`,
    (request, reply) => {
      const { id } = request.params;
      const caller = callerOf(request);
      const signInId = signInOf(request).id;
      if (!findResource(shop.db, id)) throw notFound('没有找到该商品数据库。');
      if (!hasAccess(shop.db, id, caller)) throw notAllowed('请先获得店主授权。');
      const store = shop.stores.of(id);

      reply.hijack();
      const stream = reply.raw;
      stream.writeHead(200, {
        'content-type': 'text/event-stream; charset=utf-8',
        'cache-control': 'no-store',
        'x-accel-buffering': 'no',
      });

      const { after, live } = request.query;
      const lastSeen = request.headers['last-event-id'];
      let last = live === '1' && !lastSeen ? newestChange(store) : eventNumber(lastSeen ?? after);
      const sendNew = (): void => {
        for (const { id: eventId, change } of changesAfter(store, last)) {
          stream.write(`id: ${eventId}\nevent: database-change\ndata: ${JSON.stringify(change)}\n\n`);
          last = eventId;
        }
      };
      sendNew();
      // After the missed changes: the client takes older ones for known once it has heard the newest number.
      // Its id is where a browser that loses the connection goes on by itself, even if nothing changed until then.
      const newest = newestChange(store);
      stream.write(`id: ${newest}\nevent: database-ready\ndata: ${JSON.stringify({ event_id: newest })}\n\n`);

      const heartbeat = setInterval(() => stream.write(':\n\n'), heartbeatMs);
      let access = accessVersion(shop.db, id, caller);
      const tellOfAccess = (): void => {
        const present = accessVersion(shop.db, id, caller);
        if (present !== access) stream.write('event: access-changed\ndata: {}\n\n');
        access = present;
      };
      const stopListening = shop.changes.listen(id, () => {
        if (!hasAccess(shop.db, id, caller)) stream.end('event: access-revoked\ndata: {}\n\n');
        else if (!isSignedIn(signInId)) stream.end();
        else {
          tellOfAccess();
          sendNew();
        }
      });
      stream.on('close', () => {
        clearInterval(heartbeat);
        stopListening();
      });
    },
  );

  const isSignedIn = (id: Id): boolean => shop.db.prepare('SELECT 1 FROM sign_ins WHERE id = ?').get(id) !== undefined;
}

function eventNumber(value: string | string[] | undefined): number {
  const number = Number(value ?? 0);
  return Number.isSafeInteger(number) && number >= 0 ? number : 0;
}
