import { subscribe } from 'node:diagnostics_channel';
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { isInner } from './inner-request';
import { shareOf } from './shares';

/** Whom a request's turn belongs to. */
export interface Sender {
  /** The account, or one for all strangers: a thousand devices of one person have no more turns than somebody's till. */
  readonly account: string;
  /** Among those of the account. Where nobody is known it is the network that the request came from. */
  readonly device: string;
}

declare module 'fastify' {
  interface FastifyRequest {
    sender: Sender;
  }
}

type Begin = () => void;

/** By account and device. Whoever has just had his turn stands behind the others. */
const waiting = new Map<string, Map<string, Begin[]>>();

/** Takes up one request at a time, in turn by sender: whoever asks two hundred things at once waits for himself. */
export function takeTurns(app: FastifyInstance, senderOf: (request: FastifyRequest) => Sender): void {
  app.addHook('onRequest', (request, reply, done) => {
    request.sender = senderOf(request);
    request.share = shareOf(request.sender);
    // Its turn has come already.
    if (isInner(request)) done();
    else request.share.enter(bytesOfBody(request), reply.raw, () => inTurn(request.sender, done));
  });
}

/** Longer ones go to the disk as they come. */
const mostInMemory = 8 * 1024 * 1024;

function bytesOfBody({ headers, routeOptions }: FastifyRequest): number {
  const declared = headers['transfer-encoding'] ? mostInMemory : Number(headers['content-length'] ?? 0);
  return Math.min(declared, routeOptions.bodyLimit, mostInMemory);
}

/** For work that takes the main thread some milliseconds. */
export function inTurn({ account, device }: Sender, begin: Begin): void {
  if (waiting.size === 0) setImmediate(next);
  const devices = waiting.get(account) ?? new Map<string, Begin[]>();
  const own = devices.get(device) ?? [];
  own.push(begin);
  waiting.set(account, devices.set(device, own));
}

/**
 * In each round of the event loop Node.js lets in a single new connection. Who stands behind some hundred others would wait as
 * many turns before he has one himself, so between two turns there are rounds in which nobody but newcomers is looked after.
 * There are none while nobody comes, and no more than these: a crowd may come without end.
 */
const mostRoundsForNewcomers = 32;
let roundsForNewcomers = 0;
let somebodyCame = false;
subscribe('net.server.socket', () => {
  somebodyCame = true;
});

function next(): void {
  if (somebodyCame && roundsForNewcomers < mostRoundsForNewcomers) {
    somebodyCame = false;
    roundsForNewcomers += 1;
    setImmediate(next);
    return;
  }
  roundsForNewcomers = 0;
  const begin = firstInTurn();
  // Whatever becomes of this one, those behind it have their turn.
  if (waiting.size > 0) setImmediate(next);
  begin?.();
}

/** Of the first device of the first account: both stand behind the others from then on. */
function firstInTurn(): Begin | undefined {
  for (const [account, devices] of waiting) {
    waiting.delete(account);
    for (const [device, own] of devices) {
      devices.delete(device);
      const begin = own.shift();
      if (own.length > 0) devices.set(device, own);
      if (devices.size > 0) waiting.set(account, devices);
      return begin;
    }
  }
  return undefined;
}
