import { existsSync, mkdirSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import BetterSqlite3 from 'better-sqlite3';
import { type BackupStatus, backupFileExtension } from '../../contract/store-host';
import type { Id, Instant } from '../../contract/values';
import { copyAccounts } from '../database/files/accounts-copies';
import { busyTimeoutMs } from '../database/files/schema';
import { conflict, notFound, Refusal } from '../requests/errors';
import type { Shop } from '../shop';
import { type CopyOrder, DamagedStore } from './copy-store';
import { copyInThread } from './copying';

const keptFiles = 14;
const everyMs = 24 * 3_600_000;

interface Restored {
  /** When the copy was made that is now the shop. */
  time: Instant;
  /** The data until then were copied too. */
  isReversible: boolean;
}

/** Copies of the computer's store database, one a day and whenever someone asks. */
export class StoreBackups {
  private running: Promise<string> | undefined;
  private restoring: Promise<Restored> | undefined;
  private readonly errors = new Map<Id, string>();
  private readonly timer: NodeJS.Timeout;

  constructor(
    private readonly shop: Omit<Shop, 'backups'>,
    private readonly folder: string,
  ) {
    this.timer = setInterval(() => void this.runWhenDue(), 3_600_000).unref();
  }

  status(resourceId: Id): BackupStatus {
    const last = this.files(resourceId).at(-1);
    const error = this.errors.get(resourceId);
    return {
      folder: this.folder,
      ...(last ? { last_backup_at: new Date(last.time).toISOString() } : {}),
      ...(error ? { error } : {}),
    };
  }

  get isRunning(): boolean {
    return this.running !== undefined;
  }

  /** The path of the new copy. Who asks while one is being made gets that one. */
  run(resourceId: Id): Promise<string> {
    this.running ??= this.write(resourceId).finally(() => {
      this.running = undefined;
    });
    return this.running;
  }

  /**
   * Puts the latest copy in the place of the present data, all of it or nothing. These are copied first: whoever restored
   * by mistake restores once more and has them back. Who presses twice at once restores once.
   */
  restore(resourceId: Id): Promise<Restored> {
    this.restoring ??= this.restoreLatest(resourceId).finally(() => {
      this.restoring = undefined;
    });
    return this.restoring;
  }

  /** Does the same with a copy that lies elsewhere, such as one from a stick. It stays there. */
  replaceWith(resourceId: Id, copy: string): Promise<Pick<Restored, 'isReversible'>> {
    return this.replace(resourceId, copy);
  }

  async close(): Promise<void> {
    clearInterval(this.timer);
    await Promise.allSettled([this.running, this.restoring]);
  }

  private async restoreLatest(resourceId: Id): Promise<Restored> {
    const last = this.files(resourceId).at(-1);
    if (!last) throw notFound('还没有可以恢复的备份。');
    const { isReversible } = await this.replace(resourceId, join(this.folder, last.name));
    return { time: new Date(last.time).toISOString(), isReversible };
  }

  private async replace(resourceId: Id, source: string): Promise<Pick<Restored, 'isReversible'>> {
    const store = this.shop.stores.of(resourceId);
    const order = { source, target: store.name };
    const isSound = await this.isSound(resourceId);
    // A thread holds the store for some seconds. Who saves meanwhile hears so at once: waiting would hold up everybody.
    store.pragma('busy_timeout = 0');
    try {
      // A copy of damaged data would be the next to be restored.
      if (isSound) await this.addFile(resourceId, (present) => copyUntold({ ...order, present }));
      else await copyUntold({ ...order, isDamaged: true });
    } catch (error) {
      throw error instanceof DamagedStore ? conflict('备份文件已损坏，商品数据没有改变。', 'BACKUP_DAMAGED') : error;
    } finally {
      store.pragma(`busy_timeout = ${busyTimeoutMs}`);
    }
    this.shop.changes.announce(resourceId, store);
    return { isReversible: isSound };
  }

  private async write(resourceId: Id): Promise<string> {
    try {
      // Else the good copies would give way to damaged ones, one a day.
      if (!(await this.isSound(resourceId))) throw conflict('商品数据库已损坏，请恢复最近的备份。', 'DATABASE_DAMAGED');
      const path = await this.addFile(resourceId, (copy) => this.shop.stores.of(resourceId).backup(copy));
      await copyAccounts(this.shop, this.folder);
      this.errors.delete(resourceId);
      return path;
    } catch (error) {
      this.errors.set(resourceId, error instanceof Refusal ? error.message : '备份没有完成，请检查磁盘空间后重试。');
      throw error;
    }
  }

  private isSound(resourceId: Id): Promise<boolean> {
    const { stores, readers } = this.shop;
    return readers.ask({ path: stores.of(resourceId).name, asker: resourceId }, 'isSound');
  }

  /** Keeps the newest ones only, this one included. */
  private async addFile(resourceId: Id, write: (path: string) => Promise<unknown>): Promise<string> {
    mkdirSync(this.folder, { recursive: true });
    const path = join(this.folder, `${resourceId}.${this.shop.now()}${backupFileExtension}`);
    const unfinished = `${path}.part`;
    try {
      await write(unfinished);
      asSingleFile(unfinished);
      renameSync(unfinished, path);
    } finally {
      rmSync(unfinished, { force: true });
    }
    for (const { name } of this.files(resourceId).slice(0, -keptFiles)) rmSync(join(this.folder, name));
    return path;
  }

  private async runWhenDue(): Promise<void> {
    const { resourceId } = this.shop.host;
    if (resourceId === null) return;
    try {
      const last = this.files(resourceId).at(-1);
      if (!last || this.shop.now() - last.time >= everyMs) await this.run(resourceId);
    } catch {
      // The page that shows the backups tells of it.
    }
  }

  /** Oldest first. */
  private files(resourceId: Id): { name: string; time: number }[] {
    if (!existsSync(this.folder)) return [];
    return readdirSync(this.folder)
      .filter((name) => name.startsWith(`${resourceId}.`) && name.endsWith(backupFileExtension))
      .map((name) => ({ name, time: Number(name.slice(resourceId.length + 1, -backupFileExtension.length)) }))
      .filter(({ time }) => Number.isSafeInteger(time))
      .sort((a, b) => a.time - b.time);
  }
}

async function copyUntold(order: CopyOrder): Promise<void> {
  for await (const _ of copyInThread(order)) {
    // There is nobody to tell how far it is.
  }
}

/** A backup is carried about on a stick: it must not need the files that a live database keeps beside itself. */
function asSingleFile(path: string): void {
  const copy = new BetterSqlite3(path);
  copy.pragma('journal_mode = DELETE');
  copy.close();
}
