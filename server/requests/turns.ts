import type { FastifyInstance } from 'fastify';

const waiting: (() => void)[] = [];

function next(): void {
  const takeUp = waiting.shift();
  // Whatever becomes of this one, those behind it have their turn.
  if (waiting.length > 0) setImmediate(next);
  takeUp?.();
}

/**
 * Takes up one request in each round of the event loop, in the order in which they came. In a round Node.js lets in only
 * one new connection: were all requests at hand answered first, a busy shop would keep new devices out.
 */
export function takeTurns(app: FastifyInstance): void {
  app.addHook('onRequest', (_request, _reply, done) => {
    waiting.push(done);
    if (waiting.length === 1) setImmediate(next);
  });
}
