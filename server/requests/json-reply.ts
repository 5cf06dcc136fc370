import { pipeline, Readable, type Transform } from 'node:stream';
import { constants, createBrotliCompress, createGzip } from 'node:zlib';
import type { FastifyReply } from 'fastify';

/** Long answers are written as JSON in the thread that has them; here they only pass through. */
export const jsonBytes = (value: unknown): Uint8Array => Buffer.from(JSON.stringify(value));

const json = 'application/json; charset=utf-8';

/** Shorter answers take as long to compress as to send. */
const leastCompressed = 10_000;

export function sendJson(reply: FastifyReply, { buffer, byteOffset, byteLength }: Uint8Array): FastifyReply {
  const text = Buffer.from(buffer, byteOffset, byteLength);
  return byteLength < leastCompressed ? reply.type(json).send(text) : sendCompressed(reply, Readable.from([text]));
}

/** Sends JSON lists as one, each as soon as it is there. */
export const sendLists = (reply: FastifyReply, lists: AsyncIterable<Uint8Array>): FastifyReply =>
  sendCompressed(reply, Readable.from(joined(lists), { objectMode: false }));

/** A tenth of the bytes. Browsers take brotli only over TLS and from their own computer. */
function sendCompressed(reply: FastifyReply, text: Readable): FastifyReply {
  const compressor = compressorFor(reply.request.headers['accept-encoding']);
  reply.type(json);
  if (!compressor) return reply.send(text);
  reply.header('content-encoding', compressor.name);
  // What breaks off here ends the reply too.
  return reply.send(pipeline(text, compressor.stream, () => undefined));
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

function compressorFor(accepted = ''): { name: string; stream: Transform } | undefined {
  if (/\bbr\b/.test(accepted))
    return { name: 'br', stream: createBrotliCompress({ params: { [constants.BROTLI_PARAM_QUALITY]: 1 } }) };
  return /\bgzip\b/.test(accepted) ? { name: 'gzip', stream: createGzip({ level: 1 }) } : undefined;
}
