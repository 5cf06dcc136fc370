import { mkdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, constants } from 'node:zlib';
import fastifyStatic from '@fastify/static';
import type { FastifyInstance } from 'fastify';
import type { ServerOptions } from './options';
import { protectionOf } from './page-protection';

/** Address of each page and the file that holds it; two addresses of one page are never a redirection. */
export const pages: Readonly<Record<string, string>> = {
  '/': 'app',
  '/app': 'app',
  '/login': 'login',
  '/employee': 'employee',
  '/database-setup': 'database-setup',
  '/device-setup': 'device-setup',
  '/admin': 'admin',
  '/official-preview': 'official-preview',
  '/download': 'official-preview',
  '/download/android': 'android-download',
  '/layout-preview': 'layout-preview',
  '/retired-web': 'retired-web',
};

/** Pages of the store's computer: they talk to its own service. */
const hostPages = ['/database-setup', '/device-setup'];

const asked = 'no-cache';
const kept = { cacheControl: true, immutable: true, maxAge: 365 * 86_400_000 };

export function servePages(app: FastifyInstance, { clientDir, shownAs }: ServerOptions): void {
  mkdirSync(clientDir, { recursive: true });
  app.register(fastifyStatic, {
    root: clientDir,
    serve: false,
    cacheControl: false,
    dotfiles: 'ignore',
    // It looks for a folder's index before it refuses the folder.
    allowedPath: (name) => !name.split(/[\\/]/).includes('..'),
    // The build has compressed each file once and for all, and put the result beside it.
    preCompressed: true,
  });
  const { settings } = app.shop;
  const finished = new FinishedPages((markup) => protectionOf(markup, settings));

  for (const [address, name] of Object.entries(pages)) {
    app.get(address, async (request, reply) => {
      reply.header('cache-control', asked);
      if (app.servedBy === 'server' && hostPages.includes(address)) {
        return reply.redirect(app.shop.host.url + address + new URL(request.url, app.shop.url).search);
      }
      const page = readPage(join(clientDir, `${name}.html`));
      if (page === undefined) return reply.callNotFound();
      const markup = page.replaceAll('{central_url}', app.shop.url);
      const shown = shownAs ? withHost(markup, shownAs, clientDir, app.shop.host.url) : markup;
      const { protection, compressed } = finished.of(name, shown);
      reply.type('text/html; charset=utf-8').header('vary', 'accept-encoding').headers(protection);
      if (!/\bbr\b/.test(request.headers['accept-encoding'] ?? '')) return reply.send(shown);
      return reply.header('content-encoding', 'br').send(await compressed());
    });
  }

  const digests = new ProgramDigests(join(clientDir, 'release-integrity.json'));
  const ofFiles = protectionOf('', settings);
  app.get<{ Params: { '*': string }; Querystring: { v?: unknown } }>('/*', (request, reply) => {
    const name = request.params['*'];
    if (name.startsWith('api/')) return reply.callNotFound();
    // Devices keep the pages by these names, and show them without a network.
    const page = /^[\w-]+\.html$/.test(name) ? readPage(join(clientDir, name)) : undefined;
    const protection = page === undefined ? ofFiles : finished.of(name, page).protection;
    reply.header('cache-control', asked).header('vary', 'accept-encoding').headers(protection);
    // Only a file that is really sent gets the mark to be kept.
    return reply.sendFile(name, digests.mayBeKept(name, request.query.v) ? kept : {});
  });
}

function readPage(path: string): string | undefined {
  return statSync(path, { throwIfNoEntry: false }) ? readFileSync(path, 'utf8') : undefined;
}

/** The build's own list of its files: whatever an address names, no file is read to answer how long to keep it. */
class ProgramDigests {
  private writtenAt = 0;
  private digests = new Map<string, string>();

  constructor(private readonly path: string) {}

  /** A page of an earlier release must not keep today's file under yesterday's tag. Other versions are given by hand. */
  mayBeKept(name: string, version: unknown): boolean {
    if (typeof version !== 'string' || version === '') return false;
    return !/^[0-9a-f]{16}$/.test(version) || this.digestOf(name)?.startsWith(version) === true;
  }

  private digestOf(name: string): string | undefined {
    const writtenAt = statSync(this.path, { throwIfNoEntry: false })?.mtimeMs ?? 0;
    if (writtenAt !== this.writtenAt) {
      const { assets = {} } = writtenAt === 0 ? {} : JSON.parse(readFileSync(this.path, 'utf8'));
      this.digests = new Map(Object.entries(assets));
      this.writtenAt = writtenAt;
    }
    return this.digests.get(name);
  }
}

interface FinishedPage {
  markup: string;
  protection: Record<string, string>;
  compressed(): Promise<Buffer>;
}

/** What a page is sent with is made once for its present markup. */
class FinishedPages {
  private readonly known = new Map<string, FinishedPage>();

  constructor(private readonly protect: (markup: string) => Record<string, string>) {}

  of(name: string, markup: string): FinishedPage {
    const known = this.known.get(name);
    if (known?.markup === markup) return known;
    let bytes: Promise<Buffer> | undefined;
    const compressed = () => {
      bytes ??= compress(markup, { params: { [constants.BROTLI_PARAM_QUALITY]: 9 } });
      return bytes;
    };
    const page = { markup, protection: this.protect(markup), compressed };
    this.known.set(name, page);
    return page;
  }
}

const compress = promisify<string, object, Buffer>(brotliCompress);

/**
 * The stand-in of the phone app or the desktop shell must be there before the page's own first script. It stands in the
 * page itself: so it is there without a network too, wherever the page is.
 */
function withHost(markup: string, host: 'android' | 'windows', clientDir: string, hostUrl: string): string {
  const script = readFileSync(join(clientDir, 'hosts', `${host}.js`), 'utf8');
  // The desktop shell tells its pages where its own service listens; phones find it on the store's network.
  const place = `data-port="${new URL(hostUrl).port}" data-store-computer="${hostUrl}"`;
  return markup.replace(/<head(\s[^>]*)?>/i, (head) => `${head}<script ${place}>${script}</script>`);
}
