/*
 * Sends one JSON request with a time limit and gives back the parsed reply, or throws an error in
 * the pages' own terms.
 */
import { localizeConnectionError } from '../client/core/connection-errors';
import { ApiError, readRefusal } from '../client/core/requests/error';
import { refusedReplyText } from '../client/core/requests/refusals';

interface AppRequest {
  method?: string;
  headers: Record<string, string>;
  body?: object | undefined;
  credentials?: RequestCredentials;
  limitMs: number;
}

/** What the app asks by itself, without the page. Whatever goes wrong is said as the pages say it. */
export async function send<Answer>(
  address: string,
  { body, headers, limitMs, ...request }: AppRequest,
): Promise<Answer> {
  const response = await fetch(address, {
    ...request,
    headers: { ...headers, 'Content-Type': 'application/json' },
    ...(body && { body: JSON.stringify(body) }),
    signal: AbortSignal.timeout(limitMs),
  }).catch((error) => {
    // A lost connection and a time limit that runs out before the reply begins both end here.
    throw localizeConnectionError(error);
  });
  // A body that isn't JSON counts as null, so a refusal without one still becomes an ApiError with
  // its status.
  const reply: unknown = await response.json().catch(() => null);
  if (!response.ok) throw new ApiError(response.status, readRefusal(reply, refusedReplyText(response.status)));
  return reply as Answer;
}
