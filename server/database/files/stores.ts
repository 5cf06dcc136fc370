import { existsSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { Database } from 'better-sqlite3';
import type { Id } from '../../../contract/values';
import type { StoreSummary } from '../../store/content';
import { markAsShopOf } from '../../store/shop-identity';
import { openWithoutCosts } from '../../store/without-costs';
import { prepareChanges } from '../changes';
import { writeWithoutWaiting } from './disk';
import { openDatabase } from './schema';

interface StoreContent {
  /** Brings the store's tables up to date; a demonstration store is filled the first time. */
  prepare(db: Database, resourceId: Id): void;
  summary(db: Database): StoreSummary;
}

/** The stores' databases: opened at the first request and kept open. */
export class StoreDatabases {
  private readonly open = new Map<Id, Database>();
  private readonly openWithoutCosts = new Map<Id, Database>();

  constructor(
    private readonly folder: string,
    private readonly content: StoreContent,
  ) {}

  of(resourceId: Id): Database {
    const known = this.open.get(resourceId);
    if (known) return known;
    const db = openDatabase(this.pathOf(resourceId));
    prepareChanges(db);
    this.content.prepare(db, resourceId);
    markAsShopOf(db, resourceId);
    writeWithoutWaiting(db);
    this.open.set(resourceId, db);
    return db;
  }

  /** For those who may not know what the products cost; to be read only. */
  withoutCosts(resourceId: Id): Database {
    const known = this.openWithoutCosts.get(resourceId);
    if (known) return known;
    const db = openWithoutCosts(this.of(resourceId));
    this.openWithoutCosts.set(resourceId, db);
    return db;
  }

  /** Whether there are any data of this store, sound or not. */
  has(resourceId: Id): boolean {
    return existsSync(this.pathOf(resourceId));
  }

  opened(): Database[] {
    return [...this.open.values()];
  }

  summary(resourceId: Id): StoreSummary {
    return this.content.summary(this.of(resourceId));
  }

  /** Of a database that no one has begun to use. */
  remove(resourceId: Id): void {
    const path = this.pathOf(resourceId);
    for (const databases of [this.openWithoutCosts, this.open]) {
      databases.get(resourceId)?.close();
      databases.delete(resourceId);
    }
    for (const suffix of ['', '-wal', '-shm']) rmSync(path + suffix, { force: true });
  }

  close(): void {
    for (const databases of [this.openWithoutCosts, this.open]) {
      for (const db of databases.values()) db.close();
      databases.clear();
    }
  }

  private pathOf(resourceId: Id): string {
    if (!/^[\w-]{1,80}$/.test(resourceId)) throw new Error('This id can not name a store database.');
    return join(this.folder, `${resourceId}.db`);
  }
}
