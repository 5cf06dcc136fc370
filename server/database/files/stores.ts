import { existsSync, renameSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import BetterSqlite3, { type Database } from 'better-sqlite3';
import type { Id } from '../../../contract/values';
import { damagedDatabase, isUnreadable } from '../../requests/errors';
import type { StoreSummary } from '../../store/content';
import { markAsShopOf } from '../../store/shop-identity';
import { openWithoutCosts } from '../../store/without-costs';
import { prepareChanges } from '../changes';
import { writeWithoutWaiting } from './disk';
import { openDatabase } from './schema';
import { filesOf, setAside } from './set-aside';

interface StoreContent {
  /** Brings the store's tables up to date; a demonstration store is filled the first time. */
  prepare(db: Database, resourceId: Id): void;
  summary(db: Database): StoreSummary;
  /** Whether a store without readable data is a new one. Else somebody has lost his shop. */
  mayBegin(resourceId: Id): boolean;
}

/** The stores' databases: opened at the first request and kept open. */
export class StoreDatabases {
  private readonly open = new Map<Id, Database>();
  private readonly openWithoutCosts = new Map<Id, Database>();
  private readonly damaged = new Set<Id>();

  constructor(
    private readonly folder: string,
    private readonly content: StoreContent,
  ) {}

  of(resourceId: Id): Database {
    const known = this.open.get(resourceId);
    if (known) return known;
    if (this.damaged.has(resourceId)) throw damagedDatabase();
    const db = this.openWhole(resourceId) ?? this.openNew(resourceId);
    writeWithoutWaiting(db);
    this.open.set(resourceId, db);
    return db;
  }

  /** Its file was found missing, empty or unreadable; a copy has to take its place. */
  isDamaged(resourceId: Id): boolean {
    return this.damaged.has(resourceId);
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

  /** Of a damaged one nothing is known. */
  summary(resourceId: Id): StoreSummary {
    return this.isDamaged(resourceId) ? { productCount: 0, categories: [] } : this.content.summary(this.of(resourceId));
  }

  /** Of a database that no one has begun to use. */
  remove(resourceId: Id): void {
    this.letGoOf(resourceId);
    for (const path of filesOf(this.pathOf(resourceId))) rmSync(path, { force: true });
  }

  /** Puts a whole file in the place of a damaged one. That is set aside, should somebody be able to read more of it one day. */
  exchange(resourceId: Id, whole: string): void {
    this.letGoOf(resourceId);
    setAside(this.pathOf(resourceId));
    renameSync(whole, this.pathOf(resourceId));
    this.damaged.delete(resourceId);
  }

  close(): void {
    for (const resourceId of [...this.open.keys()]) this.letGoOf(resourceId);
  }

  pathOf(resourceId: Id): string {
    if (!/^[\w-]{1,80}$/.test(resourceId)) throw new Error('This id can not name a store database.');
    return join(this.folder, `${resourceId}.db`);
  }

  /** Nothing where there is no store, or none that can be read. */
  private openWhole(resourceId: Id): Database | undefined {
    try {
      return holdsStore(this.pathOf(resourceId)) ? this.openPrepared(resourceId) : undefined;
    } catch (error) {
      if (isUnreadable(error)) return undefined;
      throw error;
    }
  }

  private openNew(resourceId: Id): Database {
    if (!this.content.mayBegin(resourceId)) {
      this.damaged.add(resourceId);
      throw damagedDatabase();
    }
    setAside(this.pathOf(resourceId));
    return this.openPrepared(resourceId);
  }

  private openPrepared(resourceId: Id): Database {
    const db = openDatabase(this.pathOf(resourceId));
    try {
      prepareChanges(db);
      this.content.prepare(db, resourceId);
      markAsShopOf(db, resourceId);
      return db;
    } catch (error) {
      db.close();
      throw error;
    }
  }

  private letGoOf(resourceId: Id): void {
    for (const databases of [this.openWithoutCosts, this.open]) {
      databases.get(resourceId)?.close();
      databases.delete(resourceId);
    }
  }
}

function holdsStore(path: string): boolean {
  // SQLite would begin a new database in an empty file, and delete the changes that stand beside it.
  if (!statSync(path, { throwIfNoEntry: false })?.size) return false;
  const db = new BetterSqlite3(path);
  try {
    return db.prepare(`SELECT 1 FROM sqlite_master WHERE name = 'products'`).get() !== undefined;
  } finally {
    db.close();
  }
}
