import { type IncomingMessage, request as requestPlain } from 'node:http';
import { request as requestSecure } from 'node:https';
import type { LookupFunction } from 'node:net';
import { pipeline, type Readable } from 'node:stream';
import { createBrotliDecompress, createGunzip, createInflate } from 'node:zlib';
import { type Address, outsideAddresses } from './outside';
import { UnreadablePage } from './unreadable-page';

export interface Page {
  /** Where it was found in the end. */
  url: URL;
  content: Buffer;
  contentType: string;
}

const longestWaitMs = 30_000;
const largestPage = 8 * 1024 * 1024;
const mostRedirects = 5;
const unpackers = { gzip: createGunzip, br: createBrotliDecompress, deflate: createInflate };

/**
 * Reads one page; every place on the way there is checked like the first. `localOrigin` is the one place on this computer or
 * its network that may be read, if there is one.
 */
export async function fetchPage(address: URL, localOrigin: string): Promise<Page> {
  const signal = AbortSignal.timeout(longestWaitMs);
  let url = address;
  for (let redirects = 0; redirects <= mostRedirects; redirects += 1) {
    if (!isWebAddress(url)) throw new UnreadablePage('网址必须以 http:// 或 https:// 开头');
    const isOwn = url.origin === localOrigin;
    const reply = await get(url, isOwn ? undefined : await outsideAddresses(url), signal);
    if (reply.statusCode === 200)
      return { url, content: await contentOf(reply), contentType: reply.headers['content-type'] ?? '' };
    reply.destroy();
    url = redirectOf(reply, url);
  }
  throw new UnreadablePage('网页一再转向其他网址');
}

export const isWebAddress = ({ protocol }: URL): boolean => protocol === 'http:' || protocol === 'https:';

/** Connects to one of these addresses and to no other, whatever the name has come to mean. */
async function get(url: URL, addresses: Address[] | undefined, signal: AbortSignal): Promise<IncomingMessage> {
  const send = url.protocol === 'https:' ? requestSecure : requestPlain;
  try {
    return await new Promise((resolve, reject) => {
      send(url, {
        agent: false,
        signal,
        headers: {
          'user-agent': 'Mozilla/5.0 (compatible; varno)',
          accept: 'text/html',
          'accept-encoding': 'gzip, br',
        },
        ...(addresses && { lookup: lookupGiving(addresses) }),
      })
        .on('response', resolve)
        .on('error', reject)
        .end();
    });
  } catch {
    throw noAnswer();
  }
}

function lookupGiving(addresses: Address[]): LookupFunction {
  return (_name, { all }, found) => {
    const [first] = addresses;
    if (all) found(null, addresses);
    else found(null, first?.address ?? '', first?.family);
  };
}

const noAnswer = (): UnreadablePage => new UnreadablePage('网站没有响应');

function redirectOf({ statusCode = 0, headers: { location } }: IncomingMessage, from: URL): URL {
  if (statusCode >= 300 && statusCode < 400 && location !== undefined && URL.canParse(location, from.href))
    return new URL(location, from);
  throw new UnreadablePage(`网站回答了错误 ${statusCode}`);
}

async function contentOf(reply: IncomingMessage): Promise<Buffer> {
  const parts: Buffer[] = [];
  let size = 0;
  try {
    for await (const part of unpacked(reply)) {
      size += part.length;
      // Counted as it is unpacked: a few bytes can stand for gigabytes.
      if (size > largestPage) break;
      parts.push(part);
    }
  } catch {
    throw noAnswer();
  }
  if (size > largestPage) throw new UnreadablePage('网页太大');
  return Buffer.concat(parts);
}

function unpacked(reply: IncomingMessage): Readable {
  const packing = reply.headers['content-encoding'] ?? '';
  if (!Object.hasOwn(unpackers, packing)) return reply;
  return pipeline(reply, unpackers[packing as keyof typeof unpackers](), () => undefined);
}
