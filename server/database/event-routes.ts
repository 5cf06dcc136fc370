import type { ServerResponse } from 'node:http';
import type { FastifyInstance } from 'fastify';
import { changeKinds, corePaths, type DatabaseChange } from '../../contract/core';
import type { Id } from '../../contract/values';
import { callerOf, signInOf } from '../core/sign-ins';
import { hangUp } from '../host/store-network';
import type { Shop } from '../shop';
import { isOfThisStore } from '../store/chapters';
import { changesAfter, newestChange, type StoredChange } from './changes';
import { accessVersion, hasAccess, permissionVersion, requireResource } from './grants';

/** Proxies close a connection on which nothing moves. */
const heartbeatMs = 20_000;
const accessChanged = (data: { rights?: string }): string => `event: access-changed\ndata: ${JSON.stringify(data)}\n\n`;
const accessRevoked = 'event: access-revoked\ndata: {}\n\n';

/** An open stream means that the database can be reached; pages notice by its end that it can't. */
export function eventRoutes(app: FastifyInstance, shop: Shop): void {
  app.get<{ Params: { id: Id }; Querystring: { after?: string; live?: string; rights?: string } }>(
    `${corePaths.resources}:id/events`,
    (request, reply) => {
      const { id } = request.params;
      const caller = callerOf(request);
      const resource = requireResource(shop.db, id);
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

      const { after, live, rights } = request.query;
      const lastSeen = request.headers['last-event-id'];
      let last = live === '1' && !lastSeen ? newestChange(store) : eventNumber(lastSeen ?? after);
      const tell = (changes: readonly StoredChange[]): void => {
        for (const { id: eventId, change } of changes) {
          if (eventId <= last) continue;
          stream.write(`id: ${eventId}\n${changeEvent(change)}`);
          last = eventId;
        }
      };
      if (last === 0 || isOfThisStore(store, 'change', last)) tell(changesAfter(store, last));
      else {
        // A copy was put back, and what the page has seen since is gone. Without a number of its own a change is always news.
        for (const kind of changeKinds) stream.write(changeEvent({ kind, mutation: { request_id: '' } }));
        last = newestChange(store);
      }
      // After the missed changes: the client takes older ones for known once it has heard the newest number.
      // Its id is where a browser that loses the connection goes on by itself, even if nothing changed until then.
      const newest = newestChange(store);
      stream.write(`id: ${newest}\nevent: database-ready\ndata: ${JSON.stringify({ event_id: newest })}\n\n`);

      // Changed while the page was hidden or had no line.
      const present = permissionVersion(shop.db, id, caller);
      if (rights && rights !== present) stream.write(accessChanged({ rights: present }));
      let access = accessVersion(shop.db, id, caller);
      const tellOfAccess = (): void => {
        const present = accessVersion(shop.db, id, caller);
        if (present !== access) stream.write(accessChanged({}));
        access = present;
      };
      // It closes only when its last bytes are read. To write to it until then would end the whole server.
      const end = (last = ''): void => {
        stopListening();
        stream.end(last);
      };
      const stopListening = shop.changes.listen(id, store, {
        signInId: signInOf(request).id,
        tell,
        checkAccess() {
          if (!hasAccess(shop.db, id, caller)) end(accessRevoked);
          else if (!isConnected()) end();
          else tellOfAccess();
        },
        end,
      });
      const stopBeating = beatWhileRead(stream);
      stream.on('close', () => {
        stopBeating();
        stopListening();
      });
    },
  );
}

const changeEvent = (change: DatabaseChange): string => `event: database-change\ndata: ${JSON.stringify(change)}\n\n`;

/** What nobody reads piles up in memory: a stream that is still full at the next beat is given up. */
function beatWhileRead(stream: ServerResponse): () => void {
  let wasFull = false;
  const heartbeat = setInterval(() => {
    if (stream.writableEnded || (wasFull && stream.writableNeedDrain)) stream.destroy();
    else stream.write(':\n\n');
    wasFull = stream.writableNeedDrain;
  }, heartbeatMs);
  return () => clearInterval(heartbeat);
}

function eventNumber(value: string | string[] | undefined): number {
  const number = Number(value ?? 0);
  return Number.isSafeInteger(number) && number >= 0 ? number : 0;
}
