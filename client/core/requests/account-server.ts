import { localizeConnectionError } from '../connection-errors';
import { withDoubt } from './refusals';
import { unreadable } from './reply';

/** A slow answer is waited for; one that never comes mustn't keep the page busy for good. */
const longestMs = 60_000;
/** Whoever has changed something wants to know whether it is kept. */
const longestForChangeMs = 30_000;

/** Asks the server that keeps what belongs to an account; it is the same one whatever store is chosen. */
export function askAccountServer(path: string, options: RequestInit): Promise<Response> {
  const isChange = (options.method ?? 'GET') !== 'GET';
  const signal = AbortSignal.timeout(isChange ? longestForChangeMs : longestMs);
  return fetch(path, { credentials: 'same-origin', signal, ...options }).catch((error: unknown) => {
    throw isChange ? withDoubt(error) : localizeConnectionError(error);
  });
}

/** An empty record after a deletion. A café network's own page has stored nothing and lists nobody. */
export async function readAccountReply(reply: Response): Promise<unknown> {
  if (reply.status === 204) return {};
  try {
    return await reply.json();
  } catch (error) {
    if (reply.ok) throw unreadable(error);
    return {};
  }
}
