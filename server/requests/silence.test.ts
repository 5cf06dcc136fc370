/*
 * Runs a real server with a silence limit of 20 ms and talks to it over plain sockets, since only
 * these can stop in mid-request or leave an answer unread. Each test gets its own server from
 * `listening`, writes the rest of the request itself and waits for a connection to close.
 */
import { once } from 'node:events';
import { connect, type Server, type Socket } from 'node:net';
import { text } from 'node:stream/consumers';
import fastify from 'fastify';
import { expect, onTestFinished, test } from 'vitest';
import { giveUpSilence } from './silence';

interface Listening {
  server: Server;
  call(message: string): Socket;
  tell(news: string): void;
}

async function listening(): Promise<Listening> {
  const app = fastify({ forceCloseConnections: true });
  onTestFinished(() => app.close());
  let tell = (_news: string): void => {};
  // The promise runs its callback at once, so `tell` is already the resolver when it is returned
  // below.
  const news = new Promise<string>((resolve) => {
    tell = resolve;
  });
  giveUpSilence(app, 20);
  app.post('/', async () => 'taken');
  app.get('/news', () => news);
  app.get('/long', async () => Buffer.alloc(50_000_000));
  const { port } = new URL(await app.listen({ port: 0 }));
  return {
    server: app.server,
    tell,
    call(message) {
      const socket = connect(Number(port), 'localhost').on('error', () => {});
      // The blank line that ends the headers is left out: callers add it, after further headers if
      // they have some.
      socket.write(`${message} HTTP/1.1\r\nhost: localhost\r\nconnection: close\r\n`);
      return socket;
    },
  };
}

test('who stops in the middle of his body is given up, and who waits for news is not', async () => {
  const { call, tell } = await listening();
  const waiting = call('GET /news');
  waiting.write('\r\n');
  const silent = call('POST /');
  // Seven bytes of the twenty promised, so the server goes on waiting for the body.
  silent.write('content-type: application/json\r\ncontent-length: 20\r\n\r\n{"half"');
  // Unless it is read, the socket would not get to its end and report the close.
  await once(silent.resume(), 'close');
  tell('at last');
  expect(await text(waiting)).toMatch(/^HTTP\/1.1 200 .*at last$/s);
});

test('an answer that nobody reads is given up', async () => {
  const { call, server } = await listening();
  const accepted = once(server, 'connection');
  const unread = call('GET /long');
  onTestFinished(() => void unread.destroy());
  // Nothing reads from this socket, so 50 MB fill the buffers between the two ends and the sending
  // stalls.
  unread.write('\r\n');
  const [connection]: Socket[] = await accepted;
  if (connection) await once(connection, 'close');
  expect(connection?.writableFinished).toBe(false);
});
