/*
 * Fetches the run index and the dashboard, then each run with its rows and combos, and only then
 * replaces the stored runs in one transaction. Until that write everything stays in memory, so a
 * failed download leaves the old data in place. One currency test made at the start goes with each
 * request and with the write, and a failure after the account has changed ends in false instead of
 * an error. Server errors and lost connections also switch the page to offline mode.
 */
import { type Dashboard, databasePaths } from '../../../contract/database';
import { type PurchaseResultRow, purchasePaths, type ResultRun, type ResultRunIndex } from '../../../contract/purchase';
import { isTimeOut, localizeConnectionError } from '../connection-errors';
import { type CurrencyTest, holdCurrent } from '../current';
import { answerOf } from '../database-request';
import { askAccountServer } from '../requests/account-server';
import { heardByPieces } from '../requests/silence';
import { askForLastingStorage } from './account-copy';
import { type OfflineDevice, staleOperation } from './device';
import { type CachedRun, keepRecord } from './local-database';
import { accountFingerprint, accountMarker, readMarker } from './markers';
import type { OfflineMode } from './mode';
import { offlineUser } from './offline-user';

const pageSize = 1000;

/** Replaces the device's result runs by the server's. One download at a time. */
export class RunDownload {
  readonly #device: OfflineDevice;
  readonly #mode: OfflineMode;
  /**
   * A call during a running download gets false at once; it doesn't wait for that download.
   */
  #isRunning = false;

  constructor(device: OfflineDevice, mode: OfflineMode) {
    this.#device = device;
    this.#mode = mode;
  }

  /** False when there was no point in it or the account changed meanwhile. */
  async sync(): Promise<boolean> {
    if (this.#isRunning || this.#mode.isOffline) return false;
    this.#isRunning = true;
    // Read before the first wait, so the dashboard is compared with the account that held the
    // device when the download began.
    const marker = readMarker(accountMarker);
    const isCurrent = holdCurrent(
      () => this.#device.accountGeneration,
      () => readMarker(accountMarker),
    );
    try {
      const [index, dashboard] = await Promise.all([
        this.#download<ResultRunIndex>(purchasePaths.resultRunIndex, isCurrent),
        this.#download<Dashboard>(databasePaths.dashboard, isCurrent),
      ]);
      // Without a marker the comparison is skipped. A sign-out mark equals no fingerprint, so it
      // ends the download here.
      if (marker && marker !== accountFingerprint(dashboard.current_user)) return false;
      const runs: CachedRun[] = [];
      for (const run of index.runs) runs.push(await this.#downloadRun(run, isCurrent));
      await this.#keep(index, dashboard, runs, isCurrent);
      await askForLastingStorage();
      window.dispatchEvent(new Event('offline-cache-updated'));
      return true;
    } catch (error) {
      // Comes first because a stale answer or an aborted write also lands here, and neither may
      // switch the mode or reach the user as an error.
      if (!isCurrent()) return false;
      if (navigator.onLine === false) this.#mode.set(true);
      throw localizeConnectionError(error);
    } finally {
      this.#isRunning = false;
    }
  }

  /** In one transaction, so that the device never holds half of one download and half of another. */
  async #keep(index: ResultRunIndex, dashboard: Dashboard, runs: CachedRun[], isCurrent: CurrencyTest): Promise<void> {
    const user = offlineUser(dashboard.current_user);
    const { schema_version, generated_at } = index;
    await this.#device.database.write(['datasets', 'meta'], isCurrent, async (transaction) => {
      const datasets = transaction.objectStore('datasets');
      // Also removes runs that the server no longer lists. If a later put fails, the transaction
      // is aborted and they come back.
      await answerOf(datasets.clear());
      for (const run of runs) await answerOf(datasets.put(run));
      keepRecord(transaction, 'sync', { schema_version, generated_at, synced_at: new Date().toISOString() });
      if (user) keepRecord(transaction, 'dashboard', { ...dashboard, current_user: user });
    });
  }

  async #downloadRun(run: ResultRun, isCurrent: CurrencyTest): Promise<CachedRun> {
    const id = encodeURIComponent(run.id);
    const rows: PurchaseResultRow[] = [];
    let page: PurchaseResultRow[];
    // A full page may not be the last: 1000 rows lead to a second request at offset 1000, while
    // 999 end the loop.
    do {
      const address = `${purchasePaths.results}?run_id=${id}&limit=${pageSize}&offset=${rows.length}`;
      page = await this.#download(address, isCurrent);
      rows.push(...page);
    } while (page.length >= pageSize);
    const combos = await this.#download<unknown[]>(`${purchasePaths.promotionCombos}?run_id=${id}`, isCurrent);
    return { ...run, rows, combos, cached_at: new Date().toISOString() };
  }

  /** Outside `api`, whose answers may themselves come from the device. */
  async #download<T>(address: string, isCurrent: CurrencyTest): Promise<T> {
    const goOffline = (): void => {
      if (isCurrent()) this.#mode.set(true);
    };
    const response = await askAccountServer(address, { cache: 'no-store' }).catch((error: unknown) => {
      // A time-out alone doesn't prove that the network is gone.
      if (!isTimeOut(error)) goOffline();
      throw error;
    });
    if (response.status >= 500) goOffline();
    if (!response.ok) throw new Error(`离线资料同步失败 (${response.status})`);
    const reply: T = await heardByPieces(response).json();
    // Tested after the body has been read, since the account can change during that wait too.
    if (!isCurrent()) throw staleOperation();
    return reply;
  }
}
