import type { FastifyInstance } from 'fastify';
import { isInner } from './inner-request';

/**
 * Gives up whoever stops in the middle of what he sends, or no longer reads his answer: it would stay in memory for ever. A
 * slow line still moves. Between the two nothing need move, for pages wait for news.
 */
export function giveUpSilence(app: FastifyInstance, longestMs = 60_000): void {
  app.addHook('onRequest', (request, { raw: answer }, done) => {
    const { raw } = request;
    const { 'content-length': length = '0', 'transfer-encoding': inPieces } = raw.headers;
    if ((inPieces || length !== '0') && !raw.complete && !isInner(request)) {
      raw.socket.setTimeout(longestMs);
      raw.once('end', () => {
        if (!answer.headersSent) raw.socket.setTimeout(0);
      });
    }
    done();
  });
  app.addHook('onSend', async (request) => {
    if (!isInner(request)) request.raw.socket.setTimeout(longestMs);
  });
}
