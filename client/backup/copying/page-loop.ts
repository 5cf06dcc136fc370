import { type ProductFeedPage, staleCursor } from '../../../contract/backup';
import { type AndroidBridge, type ProductBackupStatus, readBridgeRecord } from '../../core/host/bridges';
import { isRecord } from '../../core/json-record';
import { nextTurn } from '../../core/next-turn';
import { isRefusedAs } from '../../core/requests/error';
import { readBackupWithRetry } from './retry';
import type { ProductBackupReport, ProductBackupRun } from './services';

const mostPages = 10_000;

type Status = Partial<ProductBackupStatus>;
type NativeStore = AndroidBridge & Required<Pick<AndroidBridge, 'getProductBackupStatus' | 'applyProductBackupPage'>>;

const readStatus = (text: unknown): Status => readBridgeRecord<ProductBackupStatus>(text);

function hasStore(native: AndroidBridge): native is NativeStore {
  return Boolean(native.getProductBackupStatus && native.applyProductBackupPage);
}

function checkedPage(page: unknown): ProductFeedPage {
  if (!isRecord(page) || !Array.isArray(page.events) || typeof page.has_more !== 'boolean') {
    throw new Error('商品备份的数据无法读取，请稍后重试。');
  }
  if (page.has_more && page.events.length === 0) throw new Error('商品备份没有继续，请稍后重试。');
  // The phone's store checks the products themselves.
  return page as unknown as ProductFeedPage;
}

/** Nobody knows how far it is when the server doesn't say what is left. */
function progressOf({ has_more, remaining }: ProductFeedPage, processed: number): Partial<ProductBackupReport> {
  if (!has_more) return { progress: 100, total_events: processed };
  if (!Number.isFinite(remaining) || remaining < 0) return {};
  const total = processed + remaining;
  return { progress: Math.min(99, Math.floor((100 * processed) / Math.max(1, total))), total_events: total };
}

/** One run: what the phone has confirmed, and where the next page begins. */
class PageLoop {
  readonly #run: ProductBackupRun;
  readonly #native: NativeStore;
  #status: Status;
  #cursor: number;
  #isFirst = true;
  #isRebuilt = false;
  #processed = 0;

  constructor(run: ProductBackupRun, native: NativeStore) {
    this.#run = run;
    this.#native = native;
    this.#status = readStatus(native.getProductBackupStatus(run.resourceId));
    this.#cursor = Number(this.#status.request_cursor) || 0;
    this.#report();
  }

  async copy(): Promise<Status> {
    for (let pages = 0; pages < mostPages; pages += 1) {
      const page = await this.#readPage();
      if (!page) this.#beginAnew();
      else if (this.#apply(page)) return this.#status;
      else await nextTurn();
    }
    throw new Error('商品备份分页过多，已停止以保护旧备份');
  }

  #report(details: Partial<ProductBackupReport> = {}): void {
    this.#run.onStatus({ state: 'running', ...this.#status, ...details });
  }

  /** Null when the server no longer knows where the phone stopped. */
  async #readPage(): Promise<ProductFeedPage | null> {
    const onRetry = (retry: number): void =>
      this.#report({ phase: 'page', retry_attempt: retry, processed_events: this.#processed });
    try {
      return checkedPage(
        await readBackupWithRetry(() => this.#run.requestPage(this.#cursor, this.#isFirst), { onRetry }),
      );
    } catch (error) {
      const isLost = isRefusedAs(error, staleCursor);
      if (isLost && !this.#isRebuilt && this.#native.rebuildProductBackup) return null;
      throw error;
    }
  }

  #beginAnew(): void {
    this.#status = readStatus(this.#native.rebuildProductBackup?.(this.#run.resourceId));
    this.#cursor = 0;
    this.#isFirst = true;
    this.#isRebuilt = true;
    this.#processed = 0;
    this.#run.onRebuild();
    this.#report({ phase: 'rebuild' });
  }

  /** True once the phone has the last page and confirms that nothing is missing. */
  #apply(page: ProductFeedPage): boolean {
    const isLast = !page.has_more;
    this.#isFirst = false;
    this.#run.onPage(page);
    this.#status = readStatus(this.#native.applyProductBackupPage(this.#run.resourceId, JSON.stringify(page)));
    if (isLast && !this.#status.complete) throw new Error('手机尚未确认完整商品备份');
    this.#cursor = Number(this.#status.request_cursor ?? this.#status.cursor) || 0;
    this.#processed += page.events.length;
    this.#report({
      state: isLast ? 'complete' : 'running',
      changed: page.events.length,
      item_count: page.item_count,
      processed_events: this.#processed,
      ...progressOf(page, this.#processed),
    });
    return isLast;
  }
}

/**
 * Hands the server's changes to the phone page by page, from where the phone stopped last. Its earlier copy stays in use
 * until it has confirmed the new one.
 */
export async function runProductBackup(run: ProductBackupRun): Promise<Status> {
  if (!run.resourceId || !hasStore(run.native)) throw new Error('这个版本的手机程序不能备份商品，请更新后再用。');
  return new PageLoop(run, run.native).copy();
}
