/*
 * Runs fetchPage against small sites on this computer and checks both what it reads and what it
 * refuses. The address check is wrapped in a spy that still runs the real one, unless a test puts
 * a single answer in its place. Sites opened through open are collected in one list, which is
 * emptied and closed after each test.
 */
import { gzipSync } from 'node:zlib';
import { afterEach, expect, test, vi } from 'vitest';
import { fetchPage } from './fetch-page';
import { outsideAddresses } from './outside';
import { openSite, type Site } from './site-under-test';

vi.mock(import('./outside'), async (original) => {
  const outside = await original();
  return { ...outside, outsideAddresses: vi.fn(outside.outsideAddresses) };
});

const sites: Site[] = [];
const open = async (...site: Parameters<typeof openSite>): Promise<Site> => {
  const opened = await openSite(...site);
  sites.push(opened);
  return opened;
};
afterEach(async () => {
  // splice(0) empties the list as it hands the sites over, so the next cleanup doesn't close them
  // a second time.
  await Promise.all(sites.splice(0).map((site) => site.close()));
});

test('a name is looked up once: the page comes from the address that was checked', async () => {
  const { origin } = await open((_request, reply) => reply.end('precios'));
  // The real check would refuse 127.0.0.1. Given as already checked, it has to reach the request
  // through its lookup option, the one way this name can lead anywhere.
  vi.mocked(outsideAddresses).mockResolvedValueOnce([{ address: '127.0.0.1', family: 4 }]);
  // No name server knows this one, so a second question would end in an error.
  const url = new URL(`http://mayorista.invalid:${new URL(origin).port}/`);
  expect((await fetchPage(url, '')).content.toString()).toBe('precios');
});

test('a page that leads on into this computer is refused, from the permitted place too', async () => {
  const secret = vi.fn();
  const inside = await open((_request, reply) => reply.end(secret()));
  const { origin } = await open((_request, reply) =>
    reply.writeHead(302, { location: `${inside.origin}/claves` }).end(),
  );
  // The first request skips the address check because its origin is the permitted one. The
  // redirect goes to another port, which makes it another origin, so it is checked.
  await expect(fetchPage(new URL(origin), origin)).rejects.toThrow('本机或局域网');
  // The error alone wouldn't show that the inner site was left unasked.
  expect(secret).not.toHaveBeenCalled();
});

// Each row pairs a part of the expected message with the answer that causes it. The redirect row
// adds an x every time, so fetchPage sends six requests before it gives up; the gzip row unpacks
// to 50,000,000 bytes, beyond the limit of 8,388,608.
test.each<[string, Parameters<typeof openSite>[0]]>([
  ['网站回答了错误 404', (_request, reply) => reply.writeHead(404).end()],
  ['网站没有响应', (request) => request.socket.destroy()],
  ['网页一再转向其他网址', (request, reply) => reply.writeHead(301, { location: `${request.url}x` }).end()],
  ['必须以 http', (_request, reply) => reply.writeHead(302, { location: 'file:///etc/passwd' }).end()],
  [
    '网页太大',
    (_request, reply) => reply.writeHead(200, { 'content-encoding': 'gzip' }).end(gzipSync(Buffer.alloc(50_000_000))),
  ],
])('%s', async (message, answer) => {
  const { origin } = await open(answer);
  await expect(fetchPage(new URL(`${origin}/a`), origin)).rejects.toThrow(message);
});
