import { pipeline, Readable, type Transform } from 'node:stream';
import { buffer as joinedBytes } from 'node:stream/consumers';
import { constants, createBrotliCompress, createGzip } from 'node:zlib';
import type { FastifyReply } from 'fastify';

/** Long answers are written as JSON in the thread that has them; here they only pass through. */
export const jsonBytes = (value: unknown): Uint8Array => Buffer.from(JSON.stringify(value));

/** Of a page of a list, whose `items` are JSON already. */
export const jsonOfPage = (items: Uint8Array, rest: object): Uint8Array =>
  Buffer.concat([Buffer.from('{"items":'), items, Buffer.from(`,${JSON.stringify(rest).slice(1)}`)]);

const json = 'application/json; charset=utf-8';

/** Shorter answers take as long to compress as to send. */
const leastCompressed = 10_000;
const longestPiece = 128 * 1024;
/** About what of a list sent in pieces lies in memory at once. */
const bytesOfPieces = 2 * 1024 * 1024;

export function sendJson(reply: FastifyReply, { buffer, byteOffset, byteLength }: Uint8Array): FastifyReply {
  const text = Buffer.from(buffer, byteOffset, byteLength);
  const compression = byteLength < leastCompressed ? undefined : compressionFor(reply);
  reply.type(json);
  if (!compression) return reply.send(text);
  reply.header('content-encoding', compression.name);
  // To its end, however slowly it will be read: a tenth of it waits in memory then.
  const compressed = pipeline(Readable.from(piecesOf(text)), compression.stream(), () => undefined);
  joinedBytes(compressed).then(
    (bytes) => reply.send(bytes),
    (error: unknown) => reply.send(error),
  );
  return reply;
}

/** All answers are compressed by the same few threads: a short one waits for pieces of the long ones, not for their ends. */
function* piecesOf(text: Buffer): Generator<Buffer> {
  for (let start = 0; start < text.length; start += longestPiece) yield text.subarray(start, start + longestPiece);
}

/** Sends JSON lists as one, each as soon as it is there. */
export function sendLists(reply: FastifyReply, lists: AsyncIterable<Uint8Array>): FastifyReply {
  reply.request.share.hold(bytesOfPieces, reply.raw);
  const text = Readable.from(joined(lists), { objectMode: false });
  const compression = compressionFor(reply);
  reply.type(json);
  if (!compression) return reply.send(text);
  reply.header('content-encoding', compression.name);
  // What breaks off here ends the reply too.
  return reply.send(pipeline(text, compression.stream(), () => undefined));
}

async function* joined(lists: AsyncIterable<Uint8Array>): AsyncGenerator<Uint8Array | string> {
  let before = '[';
  for await (const list of lists) {
    const entries = list.subarray(1, -1);
    if (entries.length === 0) continue;
    yield before;
    yield entries;
    before = ',';
  }
  yield before === '[' ? '[]' : ']';
}

interface Compression {
  name: string;
  stream(): Transform;
}

const quickBrotli = { params: { [constants.BROTLI_PARAM_QUALITY]: 1 } };
const brotli: Compression = { name: 'br', stream: () => createBrotliCompress(quickBrotli) };
const gzipped: Compression = { name: 'gzip', stream: () => createGzip({ level: 1 }) };

/** A tenth of the bytes. Browsers take brotli only over TLS and from their own computer. */
function compressionFor({ request }: FastifyReply): Compression | undefined {
  const accepted = request.headers['accept-encoding'] ?? '';
  if (/\bbr\b/.test(accepted)) return brotli;
  return /\bgzip\b/.test(accepted) ? gzipped : undefined;
}
