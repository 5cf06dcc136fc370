import type { FastifyInstance } from 'fastify';
import { corePaths } from '../../contract/core';
import type { Id } from '../../contract/values';
import { callerOf, signInOf } from '../core/sign-ins';
import { hangUp } from '../host/store-network';
import { notFound } from '../requests/errors';
import type { Shop } from '../shop';
import { changesAfter, newestChange } from './changes';
import { accessVersion, findResource, hasAccess } from './grants';

/** Proxies close a connection on which nothing moves. */
const heartbeatMs = 20_000;
const accessRevoked = 'event: access-revoked\ndata: {}\n\n';

/** An open stream means that the database can be reached; pages notice by its end that it can't. */
export function eventRoutes(app: FastifyInstance, shop: Shop): void {
  app.get<{ Params: { id: Id }; Querystring: { after?: string; live?: string } }>(
    `${corePaths.resources}:id/events`,
    (request, reply) => {
      const { id } = request.params;
      const caller = callerOf(request);
      const signInId = signInOf(request).id;
      const resource = findResource(shop.db, id);
      if (!resource) throw notFound('没有找到该商品数据库。');
      const isConnected = (): boolean => shop.host.isConnected(app.servedBy, resource);
      const mayFollow = hasAccess(shop.db, id, caller);
      if (mayFollow && !isConnected()) return hangUp(request, reply);

      reply.hijack();
      const stream = reply.raw;
      stream.writeHead(200, {
        'content-type': 'text/event-stream; charset=utf-8',
        'cache-control': 'no-store',
        'x-accel-buffering': 'no',
      });
      // The page was hidden or without a network when its access ended: it still shows what it may no longer see.
      if (!mayFollow) return stream.end(accessRevoked);
      const store = shop.stores.of(id);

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
        if (!hasAccess(shop.db, id, caller)) stream.end(accessRevoked);
        else if (!isSignedIn(signInId) || !isConnected()) stream.end();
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
