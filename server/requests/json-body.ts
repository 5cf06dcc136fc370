import type { Readable } from 'node:stream';
import { errorCodes, type FastifyInstance, type FastifyRequest } from 'fastify';
import { invalidInput } from './errors';
import { inTurn } from './turns';

/** No request of ours has half as many lists within lists; what works through them would run out of room. */
const deepestList = 50;
/** The longest supplier's list has half as many rows. Empty ones take a hundred times as long to build as to send. */
const mostRecords = 50_000;
/** What strangers may send is short, and has fewer still: all of theirs together would keep the memory's cleaner busy. */
const bytesForRecord = 20;
const mostFields = 500_000;
/** Longer ones are built in their sender's turn: he may have sent ten, and all may be complete at once. */
const longestAtOnce = 64 * 1024;

export function readJson(app: FastifyInstance): void {
  const parse = app.getDefaultJsonParser('error', 'error');
  app.removeContentTypeParser('application/json');
  app.addContentTypeParser('application/json', (request, payload, done) => {
    const build = (bytes: Buffer): void => {
      if (isOfUsualShape(bytes, request.routeOptions.bodyLimit / bytesForRecord))
        parse(request, bytes.toString(), done);
      else done(invalidInput('请求内容的格式不正确。'));
    };
    readWhole(request, payload).then((bytes) => {
      // Some writes have no body and yet name its type.
      if (bytes.length === 0) done(null, undefined);
      else if (bytes.length > longestAtOnce) inTurn(request.sender, () => build(bytes));
      else build(bytes);
    }, done);
  });
}

/** Each piece finds its place as it comes: to join megabytes at the end would keep the tills waiting for a tenth of a second. */
async function readWhole({ headers, routeOptions }: FastifyRequest, payload: Readable): Promise<Buffer> {
  const { bodyLimit } = routeOptions;
  const declared = headers['content-length'] === undefined ? undefined : Number(headers['content-length']);
  if (declared !== undefined && declared > bodyLimit) throw new errorCodes.FST_ERR_CTP_BODY_TOO_LARGE();
  let whole = Buffer.allocUnsafe(declared ?? longestAtOnce);
  let length = 0;
  try {
    // Whoever sends too much still hears so.
    for await (const piece of payload.iterator({ destroyOnReturn: false }) as AsyncIterable<Buffer>) {
      const end = length + piece.length;
      if (end > bodyLimit) throw new errorCodes.FST_ERR_CTP_BODY_TOO_LARGE();
      if (end > whole.length) whole = Buffer.concat([whole], Math.max(end, 2 * whole.length));
      piece.copy(whole, length);
      length = end;
    }
  } catch (error) {
    throw error instanceof errorCodes.FST_ERR_CTP_BODY_TOO_LARGE
      ? error
      : new errorCodes.FST_ERR_CTP_INVALID_CONTENT_LENGTH();
  }
  if (declared !== undefined && length !== declared) throw new errorCodes.FST_ERR_CTP_INVALID_CONTENT_LENGTH();
  return whole.subarray(0, length);
}

const quote = 0x22;
const colon = 0x3a;
const backslash = 0x5c;
/** "[" and "{" are two letters before their ends. */
const opensList = 0x5b;
const opensRecord = 0x7b;

/** Told from the letters of a JSON text alone, in a hundredth of the time that it would take to build what they say. */
function isOfUsualShape(text: Uint8Array, mostForRoute: number): boolean {
  const most = Math.min(mostRecords, mostForRoute);
  let depth = 0;
  let records = 0;
  let fields = 0;
  for (let at = 0, isQuoted = false; at < text.length; at += 1) {
    const letter = text[at];
    if (letter === quote) isQuoted = !isQuoted;
    else if (isQuoted) at += letter === backslash ? 1 : 0;
    else if (letter === colon) fields += 1;
    else if (letter === opensList || letter === opensRecord) {
      depth += 1;
      records += 1;
      if (depth > deepestList || records > most) return false;
    } else if (letter === opensList + 2 || letter === opensRecord + 2) depth -= 1;
  }
  return fields <= mostFields;
}
