import { createHash } from 'node:crypto';
import { mkdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import fastifyStatic from '@fastify/static';
import type { FastifyInstance } from 'fastify';
import type { ServerOptions } from './options';

/** Address of each page and the file that holds it; `/` and `/app` are the same page, without a redirection. */
const pages: Record<string, string> = {
  '/': 'app',
  '/app': 'app',
  '/login': 'login',
  '/employee': 'employee',
  '/database-setup': 'database-setup',
  '/device-setup': 'device-setup',
  '/admin': 'admin',
  '/official-preview': 'official-preview',
  '/download': 'download',
  '/layout-preview': 'layout-preview',
  '/retired-web': 'retired-web',
};

/** Pages of the store's computer: they talk to its own service. */
const hostPages = ['/database-setup', '/device-setup'];

const asked = 'no-cache';
const kept = 'public, max-age=31536000, immutable';

export function servePages(app: FastifyInstance, { clientDir, shownAs }: ServerOptions): void {
  mkdirSync(clientDir, { recursive: true });
  app.register(fastifyStatic, { root: clientDir, serve: false, cacheControl: false, dotfiles: 'ignore' });

  for (const [address, name] of Object.entries(pages)) {
    app.get(address, (request, reply) => {
      if (app.servedBy === 'server' && hostPages.includes(address)) {
        return reply.header('cache-control', asked).redirect(app.shop.host.url + request.url);
      }
      const page = readPage(join(clientDir, `${name}.html`));
      if (page === undefined) return reply.callNotFound();
      const markup = page.replaceAll('{central_url}', app.shop.url);
      return reply
        .type('text/html; charset=utf-8')
        .header('cache-control', asked)
        .send(shownAs ? withHost(markup, shownAs, app.shop.host.url) : markup);
    });
  }

  const tags = new Map<string, { changed: number; tag: string }>();
  app.get<{ Params: { '*': string }; Querystring: { v?: string } }>('/*', (request, reply) => {
    const name = request.params['*'];
    if (name.startsWith('api/')) return reply.callNotFound();
    const tag = request.query.v;
    reply.header('cache-control', tag && isTagOf(name, tag) ? kept : asked);
    return reply.sendFile(name);
  });

  /** A page of an earlier release must not keep today's file under yesterday's tag. */
  function isTagOf(name: string, tag: string): boolean {
    if (!/^[0-9a-f]{16}$/.test(tag)) return true;
    const path = join(clientDir, name);
    const changed = statSync(path, { throwIfNoEntry: false })?.mtimeMs;
    if (changed === undefined) return false;
    const known = tags.get(name);
    if (known?.changed === changed) return known.tag === tag;
    const found = createHash('sha256').update(readFileSync(path)).digest('hex').slice(0, 16);
    tags.set(name, { changed, tag: found });
    return found === tag;
  }
}

function readPage(path: string): string | undefined {
  return statSync(path, { throwIfNoEntry: false }) ? readFileSync(path, 'utf8') : undefined;
}

/** The stand-in of the phone app or the desktop shell must be there before the page's own first script. */
function withHost(markup: string, host: 'android' | 'windows', hostUrl: string): string {
  // The desktop shell tells its pages where its own service listens.
  const script = host === 'windows' ? `windows.js?port=${new URL(hostUrl).port}` : 'android.js';
  return markup.replace(/<head(\s[^>]*)?>/i, (head) => `${head}<script src="/hosts/${script}"></script>`);
}
