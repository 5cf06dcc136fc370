import type { ProgramCacheCleanup, ReleaseManifest } from '../../../contract/release';
import { completeCurrentProgram, completeRollbackProgram, groupsOfFour, programOnlyCache } from './completeness';
import {
  ANDROID_BUNDLED_PROGRAM,
  CACHE_CLEANUP_KEY,
  CACHE_NAME,
  earlierProgram,
  RELEASE_VERSION,
} from './program-files';

let running: Promise<ProgramCacheCleanup> | null = null;

/** Deletes the files of earlier releases but for one to fall back on. Whoever asks while it runs gets its result. */
export function cleanupObsoleteProgramCaches(): Promise<ProgramCacheCleanup> {
  running ??= withEarlierCaches(cleanUp)
    .catch((): ProgramCacheCleanup => ({ ok: false, reason: '清理未完成，请稍后重试' }))
    .finally(() => {
      running = null;
    });
  return running;
}

/** One at a time, also across workers: looking into a cache that is being deleted would bring it back. */
export function withEarlierCaches<T>(work: () => Promise<T>): Promise<T> {
  return navigator.locks.request('varno-earlier-program', work);
}

/** Names of the caches made before this release's own, newest first: a newer one may be filling for a waiting worker. */
export async function cachesBeforeCurrent(): Promise<string[] | null> {
  // the browser lists them in the order in which they were made
  const names = await caches.keys();
  const current = names.indexOf(CACHE_NAME);
  return current < 0 ? null : names.slice(0, current).reverse();
}

async function cleanUp(): Promise<ProgramCacheCleanup> {
  const cache = await caches.open(CACHE_NAME);
  const release = await completeCurrentProgram(cache);
  if (!release) return { ok: false, reason: '当前版本的离线资源尚未验证完整' };
  const before = await cachesBeforeCurrent();
  if (!before) return { ok: false, reason: '当前版本缓存尚未就绪' };

  const history = before.filter(earlierProgram);
  const { candidates, rollback } = await chooseRollback(history, release);
  let deleted = 0;
  for (const group of groupsOfFour(candidates.filter((name) => name !== rollback))) {
    const outcomes = await Promise.all(group.map((name) => caches.delete(name).catch(() => false)));
    deleted += outcomes.filter(Boolean).length;
  }
  const summary: ProgramCacheCleanup = {
    ok: true,
    version: RELEASE_VERSION,
    deleted_caches: deleted,
    retained_rollback: rollback,
    protected_caches: history.length - candidates.length,
    at: Date.now(),
  };
  const headers = { 'Content-Type': 'application/json' };
  await cache.put(CACHE_CLEANUP_KEY, new Response(JSON.stringify(summary), { headers }));
  return summary;
}

/** The newest cache that could still run, else the newest one. The phone app brings its own way back. */
async function chooseRollback(
  history: readonly string[],
  release: ReleaseManifest,
): Promise<{ candidates: string[]; rollback: string }> {
  const candidates: string[] = [];
  let rollback = '';
  for (const name of history) {
    const cache = await openProgramCache(name);
    if (!cache) continue;
    candidates.push(name);
    if (!ANDROID_BUNDLED_PROGRAM && !rollback && (await completeRollbackProgram(cache, name, release))) rollback = name;
  }
  return { candidates, rollback: rollback || (ANDROID_BUNDLED_PROGRAM ? '' : (candidates[0] ?? '')) };
}

/** Null for a cache that can't be read or holds anything but program files: it stays. */
export async function openProgramCache(name: string): Promise<Cache | null> {
  try {
    const cache = await caches.open(name);
    return (await programOnlyCache(cache)) ? cache : null;
  } catch {
    return null;
  }
}
