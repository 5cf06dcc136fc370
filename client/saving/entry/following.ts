import type { ProductSaveJob } from '../queue/job';
import type { SaveQueueContext } from '../services';

/** Saves that another page may end, or whose end on this phone still fails, are looked at again this often. */
const betweenMovingMs = 5000;

interface FollowOptions {
  context(): SaveQueueContext | null;
  rows(): Pick<ProductSaveJob, 'state'>[];
  /** Reads the jobs from the phone anew. */
  refresh(): Promise<void>;
  now(): number;
  onError(error: unknown): void;
}

export interface Following {
  /** Reads the jobs anew when the account, the database or the line has changed since. */
  check(): Promise<void>;
  /** The same after something has happened that may matter. */
  checkAnew(): Promise<void>;
  refresh(): Promise<void>;
}

const keyOf = (context: SaveQueueContext | null): string =>
  context ? JSON.stringify([context.identity, context.scope, context.online]) : '';

export function followContext({ context, rows, refresh, now, onError }: FollowOptions): Following {
  let seen: string | null = keyOf(context());
  let refreshed = seen;
  let refreshedAt = now();
  let isRefreshing = false;

  function isDue(key: string): boolean {
    const isMoving = rows().some(({ state }) => state === 'confirmed' || state === 'sending');
    if (!isMoving) return key !== seen;
    return key !== refreshed || now() - refreshedAt >= betweenMovingMs;
  }

  async function check(): Promise<void> {
    const key = keyOf(context());
    if (isRefreshing || !isDue(key)) return;
    seen = key;
    refreshed = key;
    refreshedAt = now();
    isRefreshing = true;
    try {
      await refresh();
    } catch (error) {
      seen = null;
      onError(error);
    } finally {
      isRefreshing = false;
    }
  }

  return {
    check,
    checkAnew: () => {
      seen = null;
      return check();
    },
    refresh: () => {
      refreshedAt = now();
      return refresh();
    },
  };
}
