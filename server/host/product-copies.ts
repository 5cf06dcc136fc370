import { existsSync, mkdirSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import BetterSqlite3, { type Database } from 'better-sqlite3';
import type { DatabaseBackupPage } from '../../contract/backup';
import type { Id, Instant } from '../../contract/values';
import { conflict } from '../requests/errors';
import type { Shop } from '../shop';

interface ProductCopy {
  id: Id;
  taken_at: Instant;
  item_count: number;
}

const renewedAfterMs = 3_600_000;

/**
 * The products of this computer's store, copied every hour into a file of their own: the shop looks up its prices there
 * while the store's database doesn't answer.
 */
export class ProductCopies {
  private readonly timer: NodeJS.Timeout;
  private taking: Promise<void> | undefined;

  constructor(
    private readonly shop: Shop,
    private readonly folder: string,
  ) {
    this.timer = setInterval(() => void this.renewWhenDue(), renewedAfterMs / 4).unref();
  }

  newest(resourceId: Id): ProductCopy | undefined {
    return this.read(resourceId, describe);
  }

  page(resourceId: Id, copyId: Id, offset: number, limit: number): DatabaseBackupPage {
    const page = this.read(resourceId, (copy) => {
      const { id, item_count } = describe(copy) ?? {};
      if (id !== copyId || item_count === undefined) return undefined;
      const items = copy
        .prepare<[number, number], string>('SELECT row FROM products ORDER BY place LIMIT ? OFFSET ?')
        .pluck()
        .all(limit, offset)
        .map((row) => JSON.parse(row));
      const next_offset = offset + items.length;
      return { snapshotId: id, item_count, items, has_more: next_offset < item_count, next_offset };
    });
    if (!page) throw conflict('本机备份已更新，请重新选择备份。', 'SNAPSHOT_EXPIRED');
    return page;
  }

  /** When it fails, for instance on a full disk, the copy before it is still better than none. */
  async renewWhenDue(): Promise<void> {
    const { resourceId, answers } = this.shop.host;
    if (resourceId === null || !answers) return;
    const copy = this.newest(resourceId);
    // One that was taken while the clock was ahead would else stay until that day.
    if (copy && Math.abs(this.shop.now() - Date.parse(copy.taken_at)) < renewedAfterMs) return;
    this.taking ??= this.take(resourceId).finally(() => {
      this.taking = undefined;
    });
    await this.taking.catch((error: unknown) => console.error('Copying the products:', error));
  }

  close(): void {
    clearInterval(this.timer);
  }

  private async take(resourceId: Id): Promise<void> {
    mkdirSync(this.folder, { recursive: true });
    const path = this.pathOf(resourceId);
    const unfinished = `${path}.part`;
    rmSync(unfinished, { force: true });
    const { stores, readers, now } = this.shop;
    const takenAt = new Date(now()).toISOString();
    const store = { path: stores.of(resourceId).name, asker: resourceId };
    await readers.ask(store, 'copyProducts', { path: unfinished, takenAt });
    renameSync(unfinished, path);
  }

  /** A damaged copy is as good as none: the next one takes its place. */
  private read<Result>(resourceId: Id, read: (copy: Database) => Result | undefined): Result | undefined {
    const path = this.pathOf(resourceId);
    if (!existsSync(path)) return undefined;
    let copy: Database | undefined;
    try {
      copy = new BetterSqlite3(path, { readonly: true });
      return read(copy);
    } catch (error) {
      if (error instanceof BetterSqlite3.SqliteError) return undefined;
      throw error;
    } finally {
      copy?.close();
    }
  }

  private pathOf(resourceId: Id): string {
    return join(this.folder, `${encodeURIComponent(resourceId)}.db`);
  }
}

const describe = (copy: Database): ProductCopy | undefined =>
  copy.prepare<[], ProductCopy>('SELECT id, taken_at, item_count FROM copy').get();
