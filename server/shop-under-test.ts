import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { corePaths, csrfCookie, headers } from '../contract/core';
import type { RunningShop, ServerOptions } from './options';
import { startServer } from './start';

export interface TestShop extends RunningShop {
  dataDir: string;
  clientDir: string;
  /** A browser of its own, signed in as this account. */
  signedIn(username?: string, deviceKey?: string): Promise<Visitor>;
  stranger(): Visitor;
  /** Ends the server; its data are kept for another start in the same folder. */
  stop(): Promise<void>;
}

export interface Answer<Body> {
  status: number;
  headers: Headers;
  body: Body;
}

export const demoPassword = 'prueba-4820';

/**
 * A real server on free ports with a folder of its own; `close` removes the folder. Pages find the store's computer only
 * on eleven ports; a test that needs one of these says `hostPort: 0`.
 */
export async function startTestShop(options: Partial<ServerOptions> = {}): Promise<TestShop> {
  const folder = options.dataDir ?? mkdtempSync(join(tmpdir(), 'shop-'));
  const clientDir = options.clientDir ?? join(folder, 'client');
  const shop = await startServer({
    port: 0,
    hostPort: 'any',
    dataDir: folder,
    clientDir,
    demoPassword,
    demoProducts: 60,
    ...options,
  });
  const stranger = (): Visitor => new Visitor(shop.url);
  return {
    ...shop,
    dataDir: folder,
    clientDir,
    stranger,
    async signedIn(username = 'demo', deviceKey = `device-${username}`) {
      const visitor = stranger();
      const { status } = await visitor.signIn(username, deviceKey);
      if (status !== 200) throw new Error(`${username} could not sign in.`);
      return visitor;
    },
    stop: shop.close,
    async close() {
      await shop.close();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

/** A browser as the server sees it: it keeps cookies and returns the readable one with every write. */
export class Visitor {
  readonly cookies = new Map<string, string>();

  constructor(readonly url: string) {}

  get cookie(): string {
    return [...this.cookies].map(([name, value]) => `${name}=${value}`).join('; ');
  }

  /** The same browser at another listener. */
  at(url: string): Visitor {
    const visitor = new Visitor(url);
    for (const [name, value] of this.cookies) visitor.cookies.set(name, value);
    return visitor;
  }

  signIn(username: string, deviceKey: string, secret = demoPassword): Promise<Answer<unknown>> {
    return this.post(corePaths.login, {
      username,
      password: secret,
      device_key: deviceKey,
      device_name: `Equipo de ${username}`,
      device_info: 'Linux · 电脑',
      client_platform: 'WEB',
      client_version: '1.0.0',
    });
  }

  get<Body = Record<string, unknown>>(path: string, extra: Record<string, string> = {}): Promise<Answer<Body>> {
    return this.send('GET', path, undefined, extra);
  }

  post<Body = Record<string, unknown>>(path: string, body?: unknown, extra = {}): Promise<Answer<Body>> {
    return this.send('POST', path, body, extra);
  }

  async send<Body = Record<string, unknown>>(
    method: string,
    path: string,
    body?: unknown,
    extra: Record<string, string> = {},
  ): Promise<Answer<Body>> {
    const reply = await this.request(method, path, body, extra);
    const text = await reply.text();
    const isJson = reply.headers.get('content-type')?.includes('json') ?? false;
    return { status: reply.status, headers: reply.headers, body: isJson ? JSON.parse(text) : text };
  }

  /** The reply itself, for files. A form is sent as it stands, all else as JSON. */
  async request(method: string, path: string, body?: unknown, extra: Record<string, string> = {}): Promise<Response> {
    const isForm = body instanceof FormData;
    const reply = await fetch(this.url + path, {
      method,
      redirect: 'manual',
      headers: {
        ...(body === undefined || isForm ? {} : { 'content-type': 'application/json' }),
        cookie: this.cookie,
        [headers.csrf]: decodeURIComponent(this.cookies.get(csrfCookie) ?? ''),
        ...extra,
      },
      body: isForm ? body : JSON.stringify(body),
    });
    for (const cookie of reply.headers.getSetCookie()) {
      const [, name = '', value = ''] = /^([^=]+)=([^;]*)/.exec(cookie) ?? [];
      if (value) this.cookies.set(name, value);
      else this.cookies.delete(name);
    }
    return reply;
  }
}
