import { localizeConnectionError } from '../connection-errors';
import { withDoubt } from './refusals';
import { unreadable } from './reply';
import { fetchDespiteSilence, longestSilence, untilSilence } from './silence';

/** Asks the server that keeps what belongs to an account; it is the same one whatever store is chosen. */
export function askAccountServer(path: string, options: RequestInit): Promise<Response> {
  const isRead = (options.method ?? 'GET') === 'GET';
  const request = { credentials: 'same-origin', ...options } as const;
  return fetchDespiteSilence(path, request, longestSilence(options), isRead).catch((error: unknown) => {
    throw isRead ? localizeConnectionError(error) : withDoubt(error);
  });
}

/** An empty record after a deletion. A café network's own page has stored nothing and lists nobody. */
export async function readAccountReply(reply: Response): Promise<unknown> {
  if (reply.status === 204) return {};
  try {
    return await untilSilence(reply.json());
  } catch (error) {
    if (reply.ok) throw unreadable(error);
    return {};
  }
}
