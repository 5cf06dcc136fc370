/*
 * Answers the messages that pages send to the service worker: a report on the caches, a cleanup,
 * and the change to this release. The last two refuse to run while another window is open or a
 * release is being prepared, and they turn errors into a reply with a reason. The report changes
 * nothing and gives whatever it could find out. Work on earlier caches goes through one shared
 * lock.
 */
import type { CacheAuditStatus, ProgramCacheCleanup, ReleaseManifest, UpdateReply } from '../../../contract/release';
import { cachesBeforeCurrent, cleanupObsoleteProgramCaches, openProgramCache, withEarlierCaches } from './cleanup';
import { completeCurrentProgram, completeRollbackProgram } from './completeness';
import { isPreparingRelease, prepareRelease } from './preparation';
import { ANDROID_BUNDLED_PROGRAM, CACHE_NAME, earlierProgramCache, RELEASE_VERSION } from './program-files';

declare const self: ServiceWorkerGlobalScope;

/** One reply on the first port that came with the message; without a port the work is done all the same. */
export async function answerMessage({ data, source, ports }: ExtendableMessageEvent): Promise<void> {
  // Object() turns null or undefined into an empty object, so a message without data matches no
  // type instead of throwing.
  const { type, version, repair }: { type?: unknown; version?: unknown; repair?: unknown } = Object(data);
  // A sender that isn't a client gets an empty id, which matches no window, so each open window
  // then counts as another one.
  const sender = source instanceof Client ? source.id : '';
  const reply = (answer: object): void => ports[0]?.postMessage(answer);
  if (type === 'VARNO_CACHE_AUDIT_STATUS_V1') reply(await auditStatus());
  if (type === 'VARNO_PRUNE_PROGRAM_CACHE' && ANDROID_BUNDLED_PROGRAM) reply(await pruneCaches(sender));
  if (type === 'USER_APPLY_UPDATE') reply(await applyUpdate(sender, version, repair === true));
  if (type === 'DEVELOPER_PORTAL_NETWORK_ONLY_V1') reply({ developerPortalNetworkOnly: true });
}

async function auditStatus(): Promise<CacheAuditStatus> {
  const status: CacheAuditStatus = {
    type: 'VARNO_CACHE_AUDIT_STATUS_V1',
    cacheName: CACHE_NAME,
    version: RELEASE_VERSION,
    complete: false,
    rollbackCache: '',
    clientCount: 0,
  };
  try {
    // Asks whether the cache exists before opening it, because open() would create it and a mere
    // report would leave an empty cache behind.
    const isThere = await caches.has(CACHE_NAME);
    const release = isThere && (await completeCurrentProgram(await caches.open(CACHE_NAME)));
    if (release) {
      status.complete = true;
      // Under the lock, since the search opens caches by name and could bring back one that a
      // cleanup is deleting.
      status.rollbackCache = await withEarlierCaches(() => newestRollback(release));
    }
  } catch {
    // what was found until then stands
  }
  status.clientCount = (await windows()).length;
  return status;
}

/**
 * Unlike the cleanup, which may keep an incomplete cache for want of a better one, this names a
 * cache only if it passes the full check.
 */
async function newestRollback(release: ReleaseManifest): Promise<string> {
  const before = (await cachesBeforeCurrent()) ?? [];
  for (const name of before.filter(earlierProgramCache)) {
    const cache = await openProgramCache(name);
    if (cache && (await completeRollbackProgram(cache, name, release))) return name;
  }
  return '';
}

async function pruneCaches(sender: string): Promise<ProgramCacheCleanup> {
  try {
    await requireSingleUpdateWindow(sender);
    // A cleanup must not run beside a download that is still filling a cache.
    if (isPreparingRelease()) throw new Error('正在准备新版，请稍后重试');
    return await cleanupObsoleteProgramCaches();
  } catch (error) {
    return { ok: false, reason: messageOf(error) };
  }
}

/** Passes the page to this release, or fetches the files of the present one anew. */
async function applyUpdate(sender: string, version: unknown, repair: boolean): Promise<UpdateReply> {
  try {
    await requireSingleUpdateWindow(sender);
    // The page names the version it wants; a worker of any other release refuses.
    if (version !== RELEASE_VERSION) throw new Error('新版正在准备，请稍后重试');
    // A repair fetches first, so the check below judges the renewed files.
    if (repair) await prepareRelease();
    if (isPreparingRelease() || !(await completeCurrentProgram(await caches.open(CACHE_NAME)))) {
      throw new Error('新版资源未完整下载，当前页面保持原样');
    }
    // Another page may have been opened, or another download begun, while the files were checked.
    await requireSingleUpdateWindow(sender);
    if (isPreparingRelease()) throw new Error('新版资源正在下载，当前页面保持原样');
    // From here a waiting worker may take over, so each check has to come before this call.
    self.skipWaiting();
    // A cleanup that fails reports so in its own result, which isn't looked at here: the update
    // still counts as done.
    if (repair) await cleanupObsoleteProgramCaches();
    return { ok: true };
  } catch (error) {
    return { ok: false, error: messageOf(error) };
  }
}

/** Two pages of different releases would work on the same data. */
async function requireSingleUpdateWindow(sender: string): Promise<void> {
  const others = (await windows()).filter(({ id }) => id !== sender);
  if (others.length > 0) throw new Error('请先关闭其他柏砚页面，再更新此页');
}

function windows(): Promise<readonly WindowClient[]> {
  // A waiting worker controls no pages yet; without includeUncontrolled the windows under the
  // former worker would be missing from the list.
  return self.clients.matchAll({ type: 'window', includeUncontrolled: true });
}

function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}
