/*
 * Finds out at which local address a database's host answers right now. The stored addresses
 * become a list of distinct origins, and the probe asks all of them at the same time, each with
 * its own short series of retries. The first origin that names the right database and says it is
 * ready settles the promise and stops the rest. Otherwise the result is null, once every origin
 * has dropped out, the time limit has passed or the caller's signal aborts.
 */
import { type DatabaseResource, databasePaths, type LanProbeReply } from '../../../contract/database';
import { lanRequestSettings } from '../../core/requests/lan-request';
import { safeLanBaseUrl } from '../../core/sessions/lan-address';
import { connectionFastPath } from './fast-path';

export interface LanProbeResult {
  /** The origin that answered. */
  base_url: string;
  resource_id: string;
}

/** Database hosts listen here, whatever port the account has stored for them. */
const hostPort = '3001';
const shortLimitMs = 2200;
/**
 * Waits between the tries of one origin: one entry means two tries at most, the three entries
 * below mean four.
 */
const shortRetriesMs = [500];
const longRetriesMs = [500, 1000, 2000];

export const probeNotes = { found: '已找到数据库电脑', notFound: '此局域网暂未找到数据库' };

/** The distinct addresses on the store's network under which the account knows the host, in the order to prefer. */
export function lanOrigins(resource: Partial<Pick<DatabaseResource, 'lan_url' | 'lan_urls'>>): string[] {
  const origins = [...(resource.lan_urls ?? []), resource.lan_url].map(safeLanBaseUrl);
  return [...new Set(origins.filter(Boolean))];
}

function onHostPort(origin: string): string {
  const url = new URL(origin);
  url.port = hostPort;
  return safeLanBaseUrl(url.href);
}

/**
 * 'retry' means that the origin may still come good; 'done' takes it out of the search.
 */
type Attempt = LanProbeResult | 'retry' | 'done';

async function ask(origin: string, resourceId: string, signal: AbortSignal): Promise<Attempt> {
  let response: Response;
  try {
    response = await fetch(origin + databasePaths.lanProbe, {
      ...lanRequestSettings(origin),
      cache: 'no-store',
      signal,
    });
  } catch {
    // An abort lands here too; the caller checks its signal before it acts on the outcome.
    return 'retry';
  }
  if (response.status === 503) return 'retry';
  if (!response.ok) return 'done';
  try {
    const reply: Partial<LanProbeReply> | null = await response.json();
    if (String(reply?.resource_id ?? '') !== resourceId) return 'done';
    if (reply?.ready === true) return { base_url: origin, resource_id: resourceId };
    // Only an explicit false earns another try. A reply without the field ends this origin.
    return reply?.ready === false ? 'retry' : 'done';
  } catch {
    return 'done';
  }
}

/**
 * Looks for the database's host on the network that this device is in. Null when it isn't there, isn't ready in time or
 * the signal aborts; never fails.
 */
export function probeSelectedDatabaseOnLan(
  resource: DatabaseResource,
  signal?: AbortSignal,
  limitMs = shortLimitMs,
): Promise<LanProbeResult | null> {
  const known = lanOrigins(resource);
  const origins = [...new Set([...known.map(onHostPort), ...known])].filter(Boolean);
  if (!origins.length || signal?.aborted || connectionFastPath.skipLanProbe()) return Promise.resolve(null);
  const retries = limitMs > shortLimitMs ? longRetriesMs : shortRetriesMs;

  return new Promise((resolve) => {
    // Also the mark that the search is settled: once aborted, later answers and retries are
    // ignored.
    const requests = new AbortController();
    const timers = new Set<ReturnType<typeof setTimeout>>();
    let open = origins.length;

    const answer = (result: LanProbeResult | null) => {
      if (requests.signal.aborted) return;
      for (const timer of timers) clearTimeout(timer);
      signal?.removeEventListener('abort', giveUp);
      requests.abort();
      resolve(result);
    };
    const giveUp = () => answer(null);
    const after = (delay: number, run: () => void) => timers.add(setTimeout(run, delay));

    const attempt = async (origin: string, number: number): Promise<void> => {
      const outcome = await ask(origin, String(resource.id), requests.signal);
      // Without this, a request that ends late could set a new timer after the clean-up.
      if (requests.signal.aborted) return;
      if (typeof outcome === 'object') return answer(outcome);
      // Undefined after the last retry, so an origin that is still not ready then counts as
      // finished.
      const delay = retries[number];
      if (outcome === 'retry' && delay !== undefined) {
        after(delay, () => attempt(origin, number + 1));
        return;
      }
      open -= 1;
      if (open === 0) giveUp();
    };

    after(limitMs, giveUp);
    signal?.addEventListener('abort', giveUp, { once: true });
    for (const origin of origins) attempt(origin, 0);
  });
}
