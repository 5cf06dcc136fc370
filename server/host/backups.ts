import { existsSync, mkdirSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import BetterSqlite3, { type Database } from 'better-sqlite3';
import type { DatabaseChange } from '../../contract/core';
import { type BackupStatus, backupFileExtension } from '../../contract/store-host';
import type { Id } from '../../contract/values';
import { writeChange } from '../database/changes';
import { conflict, notFound } from '../requests/errors';
import type { Shop } from '../shop';
import { copyStore, openStoreFile } from './copy-store';

const keptFiles = 14;
const everyMs = 24 * 3_600_000;
const everythingChanged: DatabaseChange['kind'][] = [
  'categories',
  'units',
  'suppliers',
  'product',
  'promotions',
  'sales',
];

/** Copies of the computer's store database, one a day and whenever someone asks. */
export class StoreBackups {
  private running: Promise<string> | undefined;
  private readonly errors = new Map<Id, string>();
  private readonly timer: NodeJS.Timeout;

  constructor(
    private readonly shop: Shop,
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

  /** The path of the new copy. Who asks while one is being made gets that one. */
  run(resourceId: Id): Promise<string> {
    this.running ??= this.write(resourceId).finally(() => {
      this.running = undefined;
    });
    return this.running;
  }

  /**
   * Puts the latest copy in the place of the present data, all of it or nothing. These are copied first: whoever restored
   * by mistake restores once more and has them back.
   */
  async restore(resourceId: Id): Promise<string> {
    const last = this.files(resourceId).at(-1);
    if (!last) throw notFound('还没有可以恢复的备份。');
    const source = openStoreFile(join(this.folder, last.name));
    if (!source) throw conflict('备份文件已损坏，商品数据没有改变。', 'BACKUP_DAMAGED');
    try {
      await this.run(resourceId);
      this.replace(this.shop.stores.of(resourceId), source);
    } finally {
      source.close();
    }
    this.shop.changes.wake(resourceId);
    return new Date(last.time).toISOString();
  }

  async close(): Promise<void> {
    clearInterval(this.timer);
    await this.running?.catch(() => undefined);
  }

  private replace(store: Database, source: Database): void {
    store.transaction(() => {
      store.pragma('defer_foreign_keys = ON');
      for (const _ of copyStore(source, store)) {
        // One transaction: there is nothing to tell in between.
      }
      for (const kind of everythingChanged) writeChange(store, { kind, mutation: { request_id: '' } });
    })();
  }

  private async write(resourceId: Id): Promise<string> {
    try {
      mkdirSync(this.folder, { recursive: true });
      const path = join(this.folder, `${resourceId}.${this.shop.now()}${backupFileExtension}`);
      const unfinished = `${path}.part`;
      await this.shop.stores.of(resourceId).backup(unfinished);
      asSingleFile(unfinished);
      renameSync(unfinished, path);
      this.errors.delete(resourceId);
      for (const { name } of this.files(resourceId).slice(0, -keptFiles)) rmSync(join(this.folder, name));
      return path;
    } catch (error) {
      this.errors.set(resourceId, '备份没有完成，请检查磁盘空间后重试。');
      throw error;
    }
  }

  private async runWhenDue(): Promise<void> {
    const { resourceId } = this.shop.host;
    if (resourceId === null) return;
    const last = this.files(resourceId).at(-1);
    // The failure is kept for the page that shows the backups.
    if (!last || this.shop.now() - last.time >= everyMs) await this.run(resourceId).catch(() => undefined);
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

/** A backup is carried about on a stick: it must not need the files that a live database keeps beside itself. */
function asSingleFile(path: string): void {
  const copy = new BetterSqlite3(path);
  copy.pragma('journal_mode = DELETE');
  copy.close();
}
