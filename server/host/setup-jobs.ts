import { randomUUID } from 'node:crypto';
import { existsSync, readdirSync, rmSync } from 'node:fs';
import { basename, join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import type { SetupFinish, SetupJob, SetupMode, TillsLeft } from '../../contract/store-host';
import type { Id } from '../../contract/values';
import { findAccount } from '../core/accounts';
import { findResource } from '../database/grants';
import { addResource } from '../database/new-resource';
import { conflict, notFound } from '../requests/errors';
import type { Shop } from '../shop';
import { legacyResource } from '../store/suppliers/source';
import { giveHostedDatabase, hostedResource, serveShop } from './binding';
import { DamagedStore } from './copy-store';
import { copyInThread } from './copying';
import { shopOfFile } from './shop-of-file';

interface JobRow {
  id: Id;
  request_id: string;
  account_id: Id;
  mode: SetupMode;
  state: SetupJob['state'];
  message: string;
  processed: number;
  total: number | null;
  error: string | null;
  /** The file whose products are taken over. */
  source: string | null;
  resource_id: Id;
  file_shop: FileShop | null;
  created_at: number;
}

/**
 * "kept here": its data are on this computer, and give way to those in the file. "arrives": from another computer. "new": the
 * file doesn't say whose it is, or it is somebody else's.
 */
type FileShop = 'kept here' | 'arrives' | 'new';

interface NewJob {
  mode: SetupMode;
  requestId: string;
  accountId: Id;
  source?: string;
}

/** As shops are called here. On Windows capitals would name the same file, and some short words a device. */
const movableShop = /^[a-z\d-]{20,80}$/;

const leftLyingMs = 24 * 3_600_000;

const copying: Partial<Record<SetupMode, string>> = {
  import: '正在导入备份中的商品资料…',
  migration: '正在复制原商品资料…',
};

/**
 * Builds a new store database on this computer. A job survives a restart: what was begun is begun anew, and nothing
 * counts before the page has finished it.
 */
export class SetupJobs {
  private stopping = false;
  private running: Promise<void> = Promise.resolve();
  private finishing: Promise<void> | undefined;

  constructor(
    private readonly shop: Shop,
    /** Where backups from outside are kept while their job needs them. */
    private readonly uploads: string,
  ) {}

  resume(): void {
    this.removeLeftUploads();
    const job = this.activeRow();
    if (job?.state === 'running') this.run(job.id);
  }

  /** Of this account: nobody else may finish or abandon it. */
  active(accountId: Id): SetupJob | undefined {
    const row = this.activeRow();
    return row?.account_id === accountId ? this.described(row) : undefined;
  }

  find(id: Id, accountId: Id): SetupJob {
    return this.described(this.ownRow(id, accountId));
  }

  start({ mode, requestId, accountId, source }: NewJob): SetupJob {
    const { db } = this.shop;
    const known = db.prepare<[string], JobRow>('SELECT * FROM setup_jobs WHERE request_id = ?').get(requestId);
    if (known?.account_id === accountId) return this.described(known);
    this.clearLeftLying(accountId);
    if (known || this.activeRow()) throw conflict('这台电脑正在进行另一项配置，请先完成或放弃。', 'SETUP_RUNNING');
    const id = randomUUID();
    db.prepare(
      `INSERT INTO setup_jobs (id, request_id, account_id, mode, state, message, source, resource_id, created_at)
       VALUES (?, ?, ?, ?, 'running', '正在建立商品数据库…', ?, ?, ?)`,
    ).run(id, requestId, accountId, mode, source ?? null, randomUUID(), this.shop.now());
    this.run(id);
    return this.find(id, accountId);
  }

  /** From here on the computer serves the new database. The same again gives the same answer. */
  async finish(id: Id, accountId: Id): Promise<SetupFinish> {
    const job = this.ownRow(id, accountId);
    if (job.state !== 'ready' && job.state !== 'completed') throw conflict('此项配置尚未完成。', 'SETUP_NOT_READY');
    if (job.state === 'ready') {
      this.finishing ??= this.putToUse(job).finally(() => {
        this.finishing = undefined;
      });
      await this.finishing;
    }
    return { adopt: true, resource_id: job.resource_id, next_url: '/app' };
  }

  private async putToUse(job: JobRow): Promise<void> {
    if (job.file_shop === 'kept here' && job.source !== null)
      await this.shop.backups.replaceWith(job.resource_id, job.source);
    this.shop.db.transaction(() => {
      this.adopt(job);
      this.update(job.id, { state: 'completed', message: '配置完成' });
    })();
    this.removeUpload(job);
  }

  abandon(id: Id, accountId: Id): void {
    const job = this.ownRow(id, accountId);
    if (job.state !== 'running' && job.state !== 'ready') return;
    if (this.finishing) throw conflict('配置正在完成，请稍候。', 'SETUP_RUNNING');
    this.update(id, { state: 'cancelled', message: '已放弃' });
    // A running one clears up after itself.
    if (job.state === 'ready') this.discard(job);
  }

  async close(): Promise<void> {
    this.stopping = true;
    await Promise.allSettled([this.running, this.finishing]);
  }

  /** Nobody but its owner may abandon a job: one that he never finished would keep the computer from others for ever. */
  private clearLeftLying(accountId: Id): void {
    const job = this.activeRow();
    if (job?.state !== 'ready' || job.account_id === accountId) return;
    if (this.shop.now() - job.created_at > leftLyingMs) this.abandon(job.id, job.account_id);
  }

  private adopt(job: JobRow): void {
    const account = findAccount(this.shop.db, job.account_id);
    if (!account) throw notFound('此账号已不存在。');
    const known = findResource(this.shop.db, job.resource_id);
    if (!known) addResource(this.shop, account, { id: job.resource_id, database_name: 'BAIYAN' });
    else if (known.owner_id !== account.id) giveHostedDatabase(this.shop, known, account.id);
    serveShop(this.shop, job.resource_id);
  }

  private run(id: Id): void {
    const report = (error: unknown): void => console.error('Setting up a store database:', error);
    this.running = this.build(this.row(id))
      .catch((error: unknown) => {
        report(error);
        // First, for on a full disk there is room for the next line only then.
        this.discard(this.row(id));
        this.update(id, { state: 'failed', error: '建立商品数据库时出错，原有数据没有改变。' });
      })
      // Then the job is begun anew at the next start.
      .catch(report);
  }

  private async build(job: JobRow): Promise<void> {
    await nextTurn();
    try {
      await this.fill(job.mode === 'import' && job.file_shop === null ? await this.withFileShop(job) : job);
    } catch (error) {
      if (!(error instanceof DamagedStore)) throw error;
      this.update(job.id, { state: 'failed', error: '此文件不是柏砚的备份，或已损坏。' });
      return this.discard(this.row(job.id));
    }
    if (this.stopping) return;
    if (this.row(job.id).state !== 'running') return this.discard(this.row(job.id));
    this.update(job.id, { state: 'ready', message: '商品数据库已准备好' });
  }

  private async fill(job: JobRow): Promise<void> {
    if (job.file_shop === 'kept here') return;
    // A database that an interrupted attempt left behind.
    this.shop.stores.remove(job.resource_id);
    const target = this.shop.stores.of(job.resource_id).name;
    if (job.source === null) return;
    for await (const { processed, total } of copyInThread({ source: job.source, target })) {
      this.update(job.id, { message: copying[job.mode], processed, total });
      if (this.stopping || this.row(job.id).state !== 'running') return;
    }
  }

  /** Decided once: what an interrupted attempt leaves behind looks like a shop that was here before. */
  private async withFileShop(job: JobRow): Promise<JobRow> {
    const shop = job.source === null ? undefined : await shopOfFile(job.source);
    const fileShop = shop === undefined ? 'new' : this.becomes(shop, job.account_id);
    this.shop.db
      .prepare('UPDATE setup_jobs SET file_shop = ?, resource_id = ? WHERE id = ?')
      .run(fileShop, fileShop === 'new' ? job.resource_id : shop, job.id);
    return this.row(job.id);
  }

  /** Anybody can write an id into a file: it opens no shop but his own. */
  private becomes(shop: Id, accountId: Id): FileShop {
    if (!movableShop.test(shop) || shop === legacyResource) return 'new';
    const known = findResource(this.shop.db, shop);
    if (!known) return this.shop.stores.has(shop) ? 'kept here' : 'arrives';
    const isOwn = known.owner_id === accountId;
    const isNobodys = known.owner_id === null && this.shop.host.resourceId === shop;
    return known.legacy === 0 && (isOwn || isNobodys) ? 'kept here' : 'new';
  }

  private discard({ file_shop, resource_id, ...job }: JobRow): void {
    if (file_shop !== 'kept here') this.shop.stores.remove(resource_id);
    this.removeUpload(job);
  }

  private removeUpload({ mode, source }: Pick<JobRow, 'mode' | 'source'>): void {
    if (mode === 'import' && source !== null) rmSync(source, { force: true });
  }

  /** What was being sent when the computer went off. */
  private removeLeftUploads(): void {
    if (!existsSync(this.uploads)) return;
    const needed = this.shop.db
      .prepare<[], string>(`SELECT source FROM setup_jobs WHERE state IN ('running', 'ready') AND source IS NOT NULL`)
      .pluck()
      .all()
      .map((path) => basename(path));
    for (const name of readdirSync(this.uploads)) {
      if (!needed.includes(name)) rmSync(join(this.uploads, name), { force: true });
    }
  }

  private update(id: Id, change: Partial<Pick<JobRow, 'state' | 'message' | 'processed' | 'total' | 'error'>>): void {
    const { state, message, processed, total, error } = { ...this.row(id), ...change };
    this.shop.db
      .prepare('UPDATE setup_jobs SET state = ?, message = ?, processed = ?, total = ?, error = ? WHERE id = ?')
      .run(state, message, processed, total, error, id);
  }

  private activeRow(): JobRow | undefined {
    return this.shop.db
      .prepare<[], JobRow>(`SELECT * FROM setup_jobs WHERE state IN ('running', 'ready') ORDER BY created_at DESC`)
      .get();
  }

  private ownRow(id: Id, accountId: Id): JobRow {
    const row = this.row(id);
    if (row.account_id !== accountId) throw notFound('没有找到此项配置。');
    return row;
  }

  private row(id: Id): JobRow {
    const row = this.shop.db.prepare<[Id], JobRow>('SELECT * FROM setup_jobs WHERE id = ?').get(id);
    if (!row) throw notFound('没有找到此项配置。');
    return row;
  }

  private described(job: JobRow): SetupJob {
    const { id, mode, state, message, processed, total, error } = job;
    const tills_left = state === 'ready' && mode === 'import' ? this.tillsLeftBy(job) : undefined;
    return {
      id,
      mode,
      state,
      message,
      processed,
      ...(total === null ? {} : { total }),
      ...(error === null ? {} : { error }),
      ...(tills_left ? { tills_left } : {}),
    };
  }

  private tillsLeftBy({ file_shop, resource_id }: JobRow): TillsLeft | undefined {
    const present = hostedResource(this.shop);
    const isOther = present !== undefined && present.id !== resource_id;
    const as_new_shop = file_shop === 'new';
    if (!isOther && !as_new_shop) return undefined;
    return { as_new_shop, ...(isOther ? { present_shop: present.shop_name } : {}) };
  }
}
