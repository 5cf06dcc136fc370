import { isRecord } from '../../core/json-record';
import { withinAnswerLimit } from '../../core/requests/answer-limit';
import { checkout } from '../state';

const longestMs = 3000;
const longestWhileAwayMs = 600;
const awayForMs = 60_000;
let unansweredAt = Number.NEGATIVE_INFINITY;

/** It gave no answer a moment ago, and none since: the line is dead, whatever the browser says. */
export const isShopSilent = (): boolean => performance.now() - unansweredAt < awayForMs;

/** The queue waits meanwhile. A shop that gave no answer a moment ago isn't waited for as long again at every sale. */
export async function whileQueueWaits<T>(ask: (signal: AbortSignal) => Promise<T>): Promise<T> {
  const isKnownAway = checkout.liveAvailable === false || window.LumatraOffline?.isOffline === true;
  const isAway = isKnownAway || isShopSilent();
  try {
    const answer = await withinAnswerLimit(ask, isAway ? longestWhileAwayMs : longestMs);
    unansweredAt = Number.NEGATIVE_INFINITY;
    return answer;
  } catch (error) {
    if (isRecord(error) && error.name === 'TimeoutError') unansweredAt = performance.now();
    throw error;
  }
}
