import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { dirname } from 'node:path';
import { fileURLToPath } from 'node:url';
import { makeRelease, type ProgramFiles, tagged } from '../scripts/release.ts';

const root = dirname(dirname(fileURLToPath(import.meta.url)));

interface File {
  body: Buffer;
  status?: number;
  headers?: Record<string, string>;
}

/** A site with the product's real service worker and a program of a few files, so that releases can follow each other. */
export class SmallSite {
  /** By path; a test may alter, add or remove any. */
  readonly files = new Map<string, File>();
  /** Paths with their query, as they were asked for. */
  readonly asked: string[] = [];
  /** As behind a router whose line is dead: nothing fails, and no answer comes. */
  isSilent = false;
  /** Paths whose next answer gets lost. */
  readonly losing = new Set<string>();
  #server: Server | null = null;
  #port = 0;

  /** Puts a release in place of the one before; `extra` are further program files by name. */
  async publish(version: string, extra: Record<string, string> = {}): Promise<void> {
    const program: ProgramFiles = new Map([['app.js', Buffer.from(`document.title = 'release ${version}';`)]]);
    for (const kind of ['methods', 'fiado', 'coupon']) {
      program.set(`icons/payment-${kind}-user.png`, Buffer.from(`picture of ${kind}`));
    }
    for (const [name, text] of Object.entries(extra)) program.set(name, Buffer.from(text));
    const script = tagged('app.js', program.get('app.js') ?? Buffer.of());
    const page = Buffer.from(`<!doctype html><title>empty</title><script src="${script}"></script>`);
    for (const name of ['app.html', 'login.html']) program.set(name, page);

    const { manifest, worker } = await makeRelease(version, program, {
      absWorkingDir: root,
      bundle: true,
      format: 'iife',
    });
    for (const [name, body] of program) this.files.set(`/${name}`, { body });
    for (const route of ['/', '/app', '/login']) this.files.set(route, { body: page });
    this.files.set('/web-release.json', { body: manifest });
    this.files.set('/sw.js', { body: worker });
  }

  alter(path: string, text: string): void {
    this.files.set(path, { body: Buffer.from(text) });
  }

  async open(host = 'localhost'): Promise<string> {
    const server = createServer((request, response) => this.#answer(request, response));
    await new Promise<void>((resolve) => server.listen(this.#port, resolve));
    this.#server = server;
    this.#port = (server.address() as AddressInfo).port;
    return `http://${host}:${this.#port}`;
  }

  /** As when the network goes: the same address answers no more, until the site is opened again. */
  async close(): Promise<void> {
    const server = this.#server;
    this.#server = null;
    if (!server) return;
    server.closeAllConnections();
    await new Promise((resolve) => server.close(resolve));
  }

  #answer(request: IncomingMessage, response: ServerResponse): void {
    const address = request.url ?? '/';
    this.asked.push(address);
    const path = address.replace(/\?.*/, '');
    if (this.isSilent || this.losing.delete(path)) return;
    const file = this.files.get(path);
    const type = path.endsWith('.js') ? 'text/javascript' : path.endsWith('.json') ? 'application/json' : 'text/html';
    response.writeHead(file ? (file.status ?? 200) : 404, { 'Content-Type': type, ...file?.headers });
    response.end(file?.body);
  }
}
