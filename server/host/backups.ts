import { mkdirSync, renameSync, rmSync } from 'node:fs';
import BetterSqlite3 from 'better-sqlite3';
import type { BackupStatus } from '../../contract/store-host';
import type { Id, Instant } from '../../contract/values';
import { findAccount } from '../core/accounts';
import { copyAccounts } from '../database/files/accounts-copies';
import { busyTimeoutMs } from '../database/files/schema';
import { findResource } from '../database/grants';
import { conflict, damagedDatabase, notFound, Refusal, tellsOfDamage } from '../requests/errors';
import type { Shop } from '../shop';
import { noteAccount } from '../store/known-accounts';
import { type CopyOrder, DamagedStore } from './copy-store';
import { copyInThread } from './copying';
import type { KeptCopies, KeptCopy } from './kept-copies';

const keptFiles = 14;
const everyMs = 24 * 3_600_000;

interface Replaced {
  /** The data until then were copied too. Damaged ones are set aside. */
  isReversible: boolean;
}

interface Restored extends Replaced {
  /** When the copy was made that is now the shop. */
  time: Instant;
  /** Later copies are damaged. */
  isOlder: boolean;
}

/** Copies of the computer's store database, one a day and whenever someone asks. */
export class StoreBackups {
  private running: Promise<string> | undefined;
  private restoring: Promise<Restored> | undefined;
  /** One file at a time takes the place of the data. */
  private lastExchange: Promise<unknown> = Promise.resolve();
  private readonly errors = new Map<Id, string>();
  private readonly timer: NodeJS.Timeout;

  constructor(
    private readonly shop: Pick<Shop, 'db' | 'stores' | 'readers' | 'changes' | 'host' | 'now'>,
    private readonly copies: KeptCopies,
  ) {
    this.timer = setInterval(() => void this.runWhenDue(), 3_600_000).unref();
  }

  status(resourceId: Id): BackupStatus {
    const last = this.copies.of(resourceId).at(-1);
    const damage = last ? damagedDatabase().message : lostForGood;
    const error = this.shop.stores.isDamaged(resourceId) ? damage : this.errors.get(resourceId);
    return {
      folder: this.copies.folder,
      ...(last ? { last_backup_at: timeOf(last) } : {}),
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

  /** Which shop the computer serves stands among the accounts: put back from an older copy, they would name the one before. */
  async keepServedShop(): Promise<void> {
    await copyAccounts(this.shop, this.copies.folder).catch((error: unknown) => {
      // The next daily copy has it too.
      console.error('Copying the accounts:', error);
    });
  }

  /**
   * Puts the latest copy that can be read in the place of the present data, all of it or nothing. These are copied first:
   * whoever restored by mistake restores once more and has them back. Who presses twice at once restores once.
   */
  restore(resourceId: Id): Promise<Restored> {
    this.restoring ??= this.restoreLatest(resourceId).finally(() => {
      this.restoring = undefined;
    });
    return this.restoring;
  }

  /** Does the same with a copy that lies elsewhere, such as one from a stick. It stays there. */
  async replaceWith(resourceId: Id, copy: string): Promise<Replaced> {
    try {
      return await this.replace(resourceId, copy);
    } catch (error) {
      throw error instanceof DamagedStore ? unreadableCopy() : error;
    }
  }

  async close(): Promise<void> {
    clearInterval(this.timer);
    await Promise.allSettled([this.running, this.restoring, this.lastExchange]);
  }

  private async restoreLatest(resourceId: Id): Promise<Restored> {
    const copies = this.copies.of(resourceId).reverse();
    for (const copy of copies) {
      try {
        const replaced = await this.replace(resourceId, copy.path);
        return { ...replaced, time: timeOf(copy), isOlder: copy !== copies[0] };
      } catch (error) {
        if (!(error instanceof DamagedStore)) throw error;
      }
    }
    if (this.shop.stores.isDamaged(resourceId)) throw notFound(lostForGood);
    throw copies.length > 0 ? unreadableCopy() : notFound('还没有可以恢复的备份。');
  }

  private replace(resourceId: Id, source: string): Promise<Replaced> {
    const exchange = this.lastExchange.then(() => this.exchange(resourceId, source));
    this.lastExchange = exchange.catch(() => {});
    return exchange;
  }

  private async exchange(resourceId: Id, source: string): Promise<Replaced> {
    const isReversible = await this.isSound(resourceId);
    // A copy of damaged data would be the next to be restored.
    if (isReversible) await this.exchangeRows(resourceId, source);
    else await this.exchangeFile(resourceId, source);
    this.errors.delete(resourceId);
    return { isReversible };
  }

  private async exchangeRows(resourceId: Id, source: string): Promise<void> {
    const store = this.shop.stores.of(resourceId);
    // A thread holds the store for some seconds. Who saves meanwhile hears so at once: waiting would hold up everybody.
    store.pragma('busy_timeout = 0');
    try {
      await this.addFile(resourceId, (present) => copyUntold({ source, target: store.name, present }), source);
    } finally {
      store.pragma(`busy_timeout = ${busyTimeoutMs}`);
    }
    this.shop.changes.announce(resourceId, store);
  }

  private async exchangeFile(resourceId: Id, source: string): Promise<void> {
    const { stores, readers, changes } = this.shop;
    const path = stores.pathOf(resourceId);
    const whole = `${path}.new`;
    await copyUntold({ source, target: whole, isNew: true });
    await readers.whileShut(path, () => stores.exchange(resourceId, whole));
    changes.endStreams(resourceId);
  }

  private async write(resourceId: Id): Promise<string> {
    try {
      const path = await this.copyStore(resourceId);
      // Not beside a damaged shop, which is tried every hour: the older ones would give way within a day.
      await copyAccounts(this.shop, this.copies.folder);
      this.errors.delete(resourceId);
      return path;
    } catch (error) {
      this.errors.set(resourceId, error instanceof Refusal ? error.message : '备份没有完成，请检查磁盘空间后重试。');
      throw error;
    }
  }

  private async copyStore(resourceId: Id): Promise<string> {
    // Else the good copies would give way to damaged ones, one a day.
    if (!(await this.isSound(resourceId))) throw damagedDatabase(409);
    this.noteOwner(resourceId);
    return this.addFile(resourceId, (copy) => this.shop.stores.of(resourceId).backup(copy));
  }

  /** Whoever brings the copy to a new computer is known there to his devices, though none of them has worked here yet. */
  private noteOwner(resourceId: Id): void {
    const { db, stores } = this.shop;
    const ownerId = findResource(db, resourceId)?.owner_id;
    const owner = ownerId && findAccount(db, ownerId);
    if (owner) noteAccount(stores.of(resourceId), owner);
  }

  private async isSound(resourceId: Id): Promise<boolean> {
    const { stores, readers } = this.shop;
    try {
      return await readers.ask({ path: stores.of(resourceId).name, asker: resourceId }, 'isSound');
    } catch (error) {
      if (tellsOfDamage(error)) return false;
      throw error;
    }
  }

  /** Keeps the newest ones only, this one included, and the one that is `needed`. */
  private async addFile(resourceId: Id, write: (path: string) => Promise<unknown>, needed?: string): Promise<string> {
    mkdirSync(this.copies.folder, { recursive: true });
    const path = this.copies.nextPath(resourceId, this.shop.now());
    const unfinished = `${path}.part`;
    try {
      await write(unfinished);
      asSingleFile(unfinished);
      renameSync(unfinished, path);
    } finally {
      rmSync(unfinished, { force: true });
    }
    this.copies.keepNewest(resourceId, keptFiles, needed);
    return path;
  }

  private async runWhenDue(): Promise<void> {
    const { resourceId } = this.shop.host;
    if (resourceId === null) return;
    try {
      const last = this.copies.of(resourceId).at(-1);
      // A clock that was wrong has made copies of another year, in the past or to come.
      if (!last || Math.abs(this.shop.now() - last.time) >= everyMs) await this.run(resourceId);
    } catch {
      // The page that shows the backups tells of it.
    }
  }
}

const lostForGood = '商品数据库已损坏，这台电脑上没有可以恢复的备份。请新开店，或用 U 盘导入备份文件。';
const unreadableCopy = (): Refusal => conflict('备份文件已损坏，商品数据没有改变。', 'BACKUP_DAMAGED');
const timeOf = ({ time }: KeptCopy): Instant => new Date(time).toISOString();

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
