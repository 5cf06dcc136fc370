/*
 * Replaces `emit` for the HTTP servers of this process, so that requests pass through here before
 * the shop hears of them. A request for `lossesPath` sets the losses and fetches the list of lost
 * answers; another one is counted by its path and may draw a fate. Loading the module is enough to
 * put this in place.
 */
import { type IncomingMessage, Server, type ServerResponse } from 'node:http';
import type { Socket } from 'node:net';
import { drawFate, type Fate, type Losses, type LostAnswer, lossesPath } from './lost-answers';

/** Loaded into a shop that `losesAnswers`: it does as soon as `loseAnswers` says how many. */

let losses: Losses | null = null;
let lost: LostAnswer[] = [];
const asked = new Map<string, number>();

/**
 * The list is written out before it is emptied. The counts start again as well, or the same seed
 * would not draw the same fates twice.
 */
function takeOrder(address: string, response: ServerResponse): void {
  const query = new URL(address, 'http://line').searchParams;
  losses = query.size ? { seed: Number(query.get('seed')), oneIn: Number(query.get('oneIn')) } : null;
  response.setHeader('content-type', 'application/json').end(JSON.stringify(lost));
  lost = [];
  asked.clear();
}

/**
 * `times` is 0 at the first request. Addresses that differ only in their query share one count.
 */
function fateOf(path: string): Fate | null {
  const times = asked.get(path) ?? 0;
  asked.set(path, times + 1);
  return losses && drawFate(losses, path, times);
}

/** The shop does its work, and believes that all was sent. */
function lose(fate: Fate, socket: Socket, response: ServerResponse): void {
  const write = socket.write.bind(socket);
  // NaN stands for a limit not yet known: it is worked out at the first write, when the headers
  // are set.
  let left = fate === 'never came' ? 0 : Number.NaN;
  // It would close a connection that nobody uses, and somebody would hear of it.
  socket.setTimeout(0);
  socket.setTimeout = () => socket;
  socket.write = (piece: Uint8Array | string, ...details: unknown[]): boolean => {
    // A content length of 1000, or none at all, lets 900 bytes through, headers included.
    if (Number.isNaN(left)) left = 400 + Math.floor(Number(response.getHeader('content-length') ?? 1000) / 2);
    const bytes = typeof piece === 'string' ? Buffer.from(piece, details[0] as BufferEncoding) : piece;
    const part = bytes.subarray(0, left);
    left -= part.length;
    const sent = details.at(-1);
    // The writer is told of success even for bytes that were dropped.
    if (typeof sent === 'function') process.nextTick(sent);
    if (part.length > 0) write(part, () => left <= 0 && fate === 'broke off in the middle' && socket.destroy());
    return true;
  };
}

const { emit } = Server.prototype;

Server.prototype.emit = function (event: string | symbol, ...values: unknown[]): boolean {
  const arrive = (): boolean => Reflect.apply(emit, this, [event, ...values]);
  if (event !== 'request') return arrive();
  const [request, response] = values as [IncomingMessage, ServerResponse];
  const address = request.url ?? '/';
  const path = address.replace(/\?.*/s, '');
  if (path === lossesPath) takeOrder(address, response);
  const fate = path === lossesPath ? null : fateOf(path);
  if (fate) lost.push({ path, fate });
  if (fate === 'lost its connection') request.socket.destroy();
  else if (fate) lose(fate, request.socket, response);
  // True without `arrive` means that the shop never sees the request.
  return path === lossesPath || fate === 'lost its connection' || arrive();
};
