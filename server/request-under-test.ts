import { type IncomingHttpHeaders, request } from 'node:http';
import { text } from 'node:stream/consumers';
import { csrfCookie, headers } from '../contract/core';
import type { Visitor } from './shop-under-test';

export interface RawRequest {
  method?: string;
  /** A text goes out as it stands, all else as JSON. */
  body?: unknown;
  /** Whose cookies and token go with it. */
  as?: Visitor;
  headers?: Record<string, string>;
}

interface RawAnswer {
  status: number;
  headers: IncomingHttpHeaders;
  body: string;
}

/** Sends address and headers word for word; a browser or `fetch` would tidy them up. */
export function sendRaw(url: string, path: string, { method, body, as, headers: given }: RawRequest = {}) {
  const { hostname, port } = new URL(url);
  const sent = {
    ...(as && { cookie: [...as.cookies].map((pair) => pair.join('=')).join('; ') }),
    ...(as && { [headers.csrf]: as.cookies.get(csrfCookie) ?? '' }),
    ...(body !== undefined && { 'content-type': 'application/json' }),
    ...given,
  };
  return new Promise<RawAnswer>((resolve, reject) => {
    request({ hostname, port, path, method, headers: sent }, async (reply) =>
      resolve({ status: reply.statusCode ?? 0, headers: reply.headers, body: await text(reply) }),
    )
      .on('error', reject)
      .end(typeof body === 'string' ? body : JSON.stringify(body));
  });
}
