/*
 * Keeps a list of the requests under way and sums them up by kind. begin enters a request and
 * returns the means to end it; one that is never ended falls out only at a later begin, by age or
 * for want of room. Every tracker has its own list.
 */
import type { ApiActivityGroup, Clock } from './records';
import { kindOfRequest } from './request-names';

/** Which requests of the page are on their way. */

const oldest = 300_000;
const mostEntries = 64;

interface ApiActivityTracker {
  begin(url: string, options?: { method?: string }): { id: number; end(): void };
  /** All but one, in the order in which the first of each kind began. */
  snapshot(excludedId?: number): ApiActivityGroup[];
}

export function createActivityTracker(clock: Clock = () => performance.now(), limit = mostEntries): ApiActivityTracker {
  // 0 and NaN give 64, -5 gives 1, 2.9 gives 2 and 500 gives 64.
  const most = Math.min(Math.max(Math.trunc(limit) || mostEntries, 1), mostEntries);
  const entries = new Map<number, { kind: string; since: number }>();
  let lastId = 0;
  const dropOldest = (): void => {
    const now = clock();
    // A Map runs in the order of entry, so the oldest go first. The size is read anew at each
    // step: at 64 of 64 one goes, and the new request has its place.
    for (const [id, { since }] of entries) {
      if (now - since > oldest || entries.size >= most) entries.delete(id);
    }
  };
  return {
    begin(url, options) {
      dropOldest();
      lastId += 1;
      const id = lastId;
      entries.set(id, { kind: kindOfRequest(url, options?.method), since: clock() });
      // Ids aren't used twice, so a second end removes nothing.
      return { id, end: () => entries.delete(id) };
    },
    snapshot(excludedId) {
      const now = clock();
      const groups = new Map<string, ApiActivityGroup>();
      for (const [id, { kind, since }] of entries) {
        if (id === excludedId) continue;
        const group = groups.get(kind) ?? { kind, count: 0, age_ms: 0 };
        group.count += 1;
        // The age of a group is that of its longest wait, not a sum.
        group.age_ms = Math.min(Math.max(group.age_ms, now - since), oldest);
        groups.set(kind, group);
      }
      return [...groups.values()];
    },
  };
}
