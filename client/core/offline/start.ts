/*
 * Builds the page's offline client and publishes it on window. Its closures share one device,
 * which holds the database, the fingerprint and the generations, and they share the lease in
 * window.lumatraOfflineAuthorizationLease. At start, initialize reads the cached runs, publishes a
 * stored lease and attaches the listeners. Online, the server is asked before that lease is
 * published; offline, it is published at once. Later changes arrive through the connection events,
 * and through the storage event when another window writes a marker.
 */
import type { LeaseSigningKey, OfflineAuthorizationLease } from '../../../contract/core';
import { answerOf } from '../database-request';
import { InstallCard } from '../install/prompt';
import { textsKept } from '../kept-texts';
import { withMarkup } from '../later-markup';
import { withinAnswerLimit } from '../requests/answer-limit';
import { refusals } from '../requests/refusals';
import type { AcceptedLease, LeaseOptions, OfflineClient } from '../services';
import { forgetIdentity, forgetLease } from '../sessions/lease-bookkeeping';
import { siteOrigin } from '../site-origin';
import { rememberAccount } from './account-copy';
import { cachedAnswer, newestFirst, unexpiredRuns } from './cached-answers';
import { accountIsMarked, always, OfflineDevice } from './device';
import { verifyOfflineLeaseSignature } from './lease-signature';
import { leaseTimeIsValid } from './lease-time';
import { OfflineLeases } from './leases';
import type { CachedRun } from './local-database';
import {
  accountMarker,
  clearedAccount,
  clearedLease,
  leaseMarker,
  namesLease,
  readMarker,
  tryWriteMarker,
} from './markers';
import { guardDisabledLinks, OfflineMode } from './mode';
import { RunDownload } from './run-download';

const reconcileLimitMs = 5000;

/** Publishes what keeps the main page working without a network. A page opened from a file has no server to miss. */
export function startOffline(): void {
  // In file mode neither global below is set, so readers of them must cope with their absence.
  if (window.TarvelBootstrap?.fileMode) return;
  // The published prompt and the offline client must share this one card, since the client wires
  // and renders it.
  const installCard = new InstallCard();
  window.LumatraInstall = installCard.prompt;
  window.LumatraOffline = createOffline(installCard);
}

export function createOffline(installCard: InstallCard): OfflineClient {
  const device = new OfflineDevice();
  const leases = new OfflineLeases(device);
  const mode = new OfflineMode(() => installCard.render());
  const download = new RunDownload(device, mode);
  // Opens while the rest of the page starts; whoever needs it asks again and hears of a failure.
  device.database.open().catch(() => undefined);

  return {
    // A getter, so that each reader sees the present mode; a plain property would keep the value
    // from creation.
    get isOffline() {
      return mode.isOffline;
    },
    initialize,
    setOfflineMode: (offline) => mode.set(offline),
    rememberAuthenticatedData: (path, reply, { isCurrent } = {}) => rememberAccount(device, path, reply, isCurrent),
    cachedApi,
    sync: () => download.sync(),
    clear,
    leaseTimeIsValid,
    verifyOfflineLeaseSignature,
    rememberOfflineLease,
    currentOfflineLease: (userId) => leases.current(userId),
    invalidateOfflineLease: (options) => leases.invalidate(options),
    lockOfflineLease: (status) => leases.lock(status),
    reconcileOfflineLease: reconcile,
  };

  async function initialize(): Promise<void> {
    // Comes before the first await, so that an offer made while the runs are being read finds its
    // listener.
    installCard.listenForOffer();
    // Without its copy the device still works online.
    await readRuns().catch(() => []);
    if (mode.isOffline) await publishStoredLease();
    else {
      // The server is asked about it first; the page needn't wait for that, nor for a line that is dead.
      window.lumatraOfflineAuthorizationLease = null;
      // The catch stands before the then, so the stored lease gets published whether reconciling
      // succeeds or fails.
      withinAnswerLimit(reconcile, reconcileLimitMs)
        .catch(() => undefined)
        .then(publishStoredLease);
    }
    registerProgramCache();
    window.addEventListener('online', () => {
      // Must precede reconcile, which returns null without asking the server as long as the mode
      // is offline.
      mode.set(false);
      reconcile()
        .catch(() => undefined)
        .then(() => download.sync())
        .catch(() => undefined);
    });
    window.addEventListener('offline', () => mode.set(true));
    window.addEventListener('storage', followOtherPages);
    withMarkup('settings', () => {
      installCard.wire();
      installCard.render();
    });
    guardDisabledLinks();
    mode.set(mode.isOffline);
  }

  async function cachedApi(path: string, { method = 'GET' }: { method?: string } = {}): Promise<unknown> {
    // A copy can only answer reads. The comparison ignores case, so 'get' passes and 'POST' is
    // refused.
    if (method.toUpperCase() !== 'GET') throw new Error(refusals.offline);
    const account = await device.database.read('offline_auth');
    // Checked before the other stores are read: without a marked account none of the copy is
    // handed out.
    if (!accountIsMarked(account)) throw new Error('离线账号资料尚未就绪，请恢复连接后重试');
    const copy = {
      user: account?.current_user ?? null,
      dashboard: await device.database.read('dashboard'),
      account: await device.database.read('account'),
      runs: newestFirst(await readRuns()),
    };
    return cachedAnswer(path, copy, siteOrigin());
  }

  /** The runs that may still be shown; the others leave the device. */
  async function readRuns(): Promise<CachedRun[]> {
    const runs = await device.database.readRuns();
    const kept = unexpiredRuns(runs, Date.now());
    // Equal lengths mean that nothing has expired, which spares a write. Of 5 runs with 2 expired,
    // 3 are kept and 2 deleted. A failed deletion rejects the whole call: initialize goes on
    // without the runs, cachedApi passes the error to its caller.
    if (kept.length === runs.length) return runs;
    await device.database.write(['datasets'], always, async (transaction) => {
      const datasets = transaction.objectStore('datasets');
      for (const run of runs) if (!kept.includes(run)) await answerOf(datasets.delete(run.id));
    });
    return kept;
  }

  async function clear(): Promise<void> {
    // Everything up to the first await runs without a break, so no other task of this page sees
    // the account half cleared. The generations rise first, so that work begun under the old ones
    // can be told apart.
    device.accountGeneration += 1;
    device.leaseGeneration += 1;
    device.leaseLocked = true;
    device.fingerprint = null;
    forgetIdentity();
    // Written before the database is emptied, so other windows hear of it through their storage
    // event without waiting for that.
    tryWriteMarker(accountMarker, clearedAccount);
    tryWriteMarker(leaseMarker, clearedLease);
    device.database.abortOutdated();
    // One transaction covers both stores, so they are emptied together or not at all.
    await device.database.write(['datasets', 'meta'], always, async (transaction) => {
      await answerOf(transaction.objectStore('datasets').clear());
      await answerOf(transaction.objectStore('meta').clear());
    });
    // Not even a power cut signs him in again.
    await textsKept();
    // Set after the awaits, so that a lease published while the stores were being emptied goes
    // too.
    window.lumatraOfflineAuthorizationLease = null;
    installCard.render();
  }

  async function reconcile(): Promise<{ status: string } | null> {
    if (mode.isOffline || !window.lumatraApi) return null;
    const reply = await leases.reconcile(window.lumatraApi);
    // A null reply settles nothing and leaves the lease alone; any status but 'active' drops it.
    if (reply && reply.status !== 'active') forgetLease();
    return reply;
  }

  /** Unless another lease came meanwhile. */
  async function publishStoredLease(): Promise<void> {
    // Taken before the read, so that a change during the await shows afterwards; then the whole
    // attempt starts over with a fresh hold.
    const isCurrent = device.holdLease();
    const lease = await leases.current();
    if (window.lumatraOfflineAuthorizationLease) return;
    // Another one was given up, and says nothing against this one.
    if (!isCurrent()) return publishStoredLease();
    window.lumatraOfflineAuthorizationLease = lease;
  }

  /** Whoever signs out in another window, or loses the shop there, has lost it here; a new lease serves both. */
  function followOtherPages({ key }: StorageEvent): void {
    // Both markers are read anew instead of taken from the event, so the decision rests on what is
    // stored now.
    const [account, marker] = [readMarker(accountMarker), readMarker(leaseMarker)];
    // With fingerprint A here, a marker that now says B or is cleared counts as another's. A page
    // without a fingerprint has no account to lose.
    const isOthers = key === accountMarker && device.fingerprint !== null && account !== device.fingerprint;
    if (isOthers || (key === leaseMarker && !namesLease(marker))) forgetLease();
    else if (key === leaseMarker && !window.lumatraOfflineAuthorizationLease) void publishStoredLease();
  }

  function rememberOfflineLease(
    lease: OfflineAuthorizationLease,
    key: LeaseSigningKey | null | undefined,
    options: LeaseOptions & { publish: false },
  ): Promise<AcceptedLease>;
  function rememberOfflineLease(
    lease: OfflineAuthorizationLease,
    key: LeaseSigningKey | null | undefined,
    options?: LeaseOptions & { publish?: true },
  ): Promise<OfflineAuthorizationLease>;
  async function rememberOfflineLease(
    lease: OfflineAuthorizationLease,
    key: LeaseSigningKey | null | undefined,
    options: LeaseOptions = {},
  ): Promise<AcceptedLease | OfflineAuthorizationLease> {
    const accepted = await leases.remember(lease, key, options);
    // Only an explicit false returns the whole accepted result; a missing or undefined option
    // gives the bare lease, as the overloads promise.
    return options.publish === false ? accepted : accepted.lease;
  }
}

/** Keeps the program's files on the device and answers with them. Pages over plain http do without. */
function registerProgramCache(): void {
  if (!('serviceWorker' in navigator)) return;
  // With updateViaCache 'none' the browser checks for a new worker past its HTTP cache.
  navigator.serviceWorker
    .register('/sw.js', { scope: '/', updateViaCache: 'none' })
    .then((registration) => registration.update())
    .catch(() => undefined);
}
