import type { Id } from '../../../contract/values';

interface Look<Found> {
  readonly begunAt: number;
  readonly found: Promise<Found>;
  readonly askers: Set<Id>;
}

/**
 * For what stops the server at each look: all who ask within some seconds share one. Whoever has asked for it already may have
 * changed something since, and waits for the next.
 */
export function shareLooks<Found>(look: () => Promise<Found>, betweenMs: number): (asker: Id) => Promise<Found> {
  let latest: Look<Found> | undefined;
  return async (asker) => {
    const present = latest;
    const untilNext = present ? present.begunAt + betweenMs - performance.now() : 0;
    const asksAnew = present?.askers.has(asker) === true;
    if (asksAnew && untilNext > 0) await new Promise((resolve) => setTimeout(resolve, untilNext));
    // Else somebody who waited too has begun it.
    const isNextDue = latest === present && (asksAnew || untilNext <= 0);
    if (!latest || isNextDue) latest = { begunAt: performance.now(), found: look(), askers: new Set() };
    latest.askers.add(asker);
    return latest.found;
  };
}
