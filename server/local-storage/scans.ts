/*
 * Starts the scans in their thread, remembers the offers of the last one, and carries out
 * deletions from them. A report leaves its scan id and offers behind; a deletion must name that
 * id, comes from the same account and uses the scan up. Just before a file goes, its stamp is
 * compared with the disk once more. The bytes freed are kept in the settings for the next report.
 */
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { unlinkSync } from 'node:fs';
import { join } from 'node:path';
import { performance } from 'node:perf_hooks';
import { setImmediate as nextTurn } from 'node:timers/promises';
import type { StorageDeletionReply, StorageReport } from '../../contract/local-storage';
import type { Id } from '../../contract/values';
import type { Resource } from '../database/grants';
import { startThread } from '../reading/start-thread';
import { conflict } from '../requests/errors';
import type { Shop } from '../shop';
import { type KeptFile, presentFile } from './files';
import type { Choosable, Offer } from './report';
import type { ScanOrder, ScanResult } from './scan-thread';

const lastCleanup = 'storage_cleanup_bytes';

/** Measures this computer's data folder, and deletes what the last scan has offered. */
export class StorageScans {
  /**
   * One for the whole server: a newer scan, even of another account, makes the earlier page
   * outdated.
   */
  private last: { id: Id; accountId: Id; choosable: Choosable } | undefined;
  private running: { accountId: Id; report: Promise<StorageReport> } | undefined;
  /**
   * Handed from scan to scan, so a backup with the same stamp isn't opened twice in a row. After a
   * restart it begins empty.
   */
  private checked: ScanOrder['checked'] = new Map();

  constructor(private readonly shop: Shop) {}

  /** Who asks while a scan runs gets that one. */
  report(served: Resource, accountId: Id): Promise<StorageReport> {
    // Shared within one account only, since what is own, and so what is offered, differs between
    // accounts.
    if (this.running?.accountId === accountId) return this.running.report;
    const report = this.scan(served, accountId).finally(() => {
      // Another account may have put its own scan here meanwhile; that one must stay. A failed
      // scan is cleared as well, so the next request starts afresh.
      if (this.running?.report === report) this.running = undefined;
    });
    this.running = { accountId, report };
    return report;
  }

  /** Files that have changed since the scan stay, and so does whatever it didn't offer. */
  async delete(scanId: Id, ids: readonly Id[], accountId: Id): Promise<StorageDeletionReply> {
    const { last } = this;
    if (last?.id !== scanId || last.accountId !== accountId) throw outdated();
    // An id sent twice counts once. One that isn't on offer refuses the whole request before
    // anything is deleted, and leaves the scan usable.
    const offers = [...new Set(ids)].map((id) => last.choosable.get(id));
    if (!offers.every((offer) => offer !== undefined)) throw conflict('所选文件不能删除', 'NOT_DELETABLE');
    // Whatever becomes of it, what is on the page now is no longer true.
    this.last = undefined;
    const reply: StorageDeletionReply = { deleted_count: 0, deleted_bytes: 0, errors: [] };
    for (const offer of offers) await this.deleteOne(offer, reply);
    const { db } = this.shop;
    // Replaces the sum of the cleanup before, also with 0, and includes what was freed before an
    // error.
    db.prepare('INSERT OR REPLACE INTO settings (name, value) VALUES (?, ?)').run(lastCleanup, reply.deleted_bytes);
    return reply;
  }

  private async scan(served: Resource, accountId: Id): Promise<StorageReport> {
    const { db, dataDir } = this.shop;
    const resources = db.prepare<[], Resource>('SELECT * FROM resources WHERE elsewhere = 0').all();
    // The start time is that of this process in milliseconds since 1970, the same scale as the
    // times of the files it is compared with.
    const order: ScanOrder = {
      dataDir,
      device: served.computer_name,
      databases: resources.map(({ id, shop_name, database_name, owner_id }) => ({
        id,
        name: `${shop_name}（${database_name}）`,
        isServed: id === served.id,
        isOwn: owner_id === accountId,
      })),
      startedAt: performance.timeOrigin,
      checked: this.checked,
    };
    const thread = startThread(new URL('./scan-thread.ts', import.meta.url), order);
    try {
      // An error in the thread rejects this wait, so the report fails and the last scan and known
      // checks stay as they were.
      const [{ report, choosable, checked }]: [ScanResult] = (await once(thread, 'message')) as [ScanResult];
      this.checked = checked;
      this.last = { id: randomUUID(), accountId, choosable };
      const deleted = db
        .prepare<[string], string>('SELECT value FROM settings WHERE name = ?')
        .pluck()
        .get(lastCleanup);
      return { ...report, scan_id: this.last.id, last_cleanup: { deleted_bytes: Number(deleted ?? 0) } };
    } finally {
      // Also after a failure, so no thread is left behind.
      await thread.terminate();
    }
  }

  /**
   * Never throws: a failure becomes a message, and the next offer gets its turn. Bytes count per
   * file but the item only when all its files are gone, so an item that stops halfway adds bytes
   * without adding to the count.
   */
  private async deleteOne({ name, files, instead }: Offer, reply: StorageDeletionReply): Promise<void> {
    try {
      for (const file of files) {
        // Looked at and deleted in one turn: nothing that this server does comes in between.
        if (instead && !isUnchanged(this.shop, instead)) throw new Changed('更新的备份已变化');
        if (!isUnchanged(this.shop, file)) throw new Changed('文件已变化或正在使用');
        unlinkSync(join(this.shop.dataDir, file.path));
        reply.deleted_bytes += file.bytes;
        // Lets other requests run between two files. Whatever they change is noticed, because both
        // checks are made again for the next file.
        await nextTurn();
      }
      reply.deleted_count += 1;
    } catch (error) {
      // Only messages of Changed are shown as they are; any other error gets one fixed sentence.
      reply.errors.push(`${name}：${error instanceof Changed ? error.message : '系统不允许删除'}`);
    }
  }
}

class Changed extends Error {}

/**
 * A missing file has no stamp and so counts as changed. Whether it is held is looked up now, as a
 * download may have begun after the scan.
 */
function isUnchanged({ dataDir }: Shop, { path, stamp }: KeptFile): boolean {
  const present = presentFile(dataDir, path);
  return present?.stamp === stamp && !present.isHeld;
}

const outdated = () => conflict('存储明细已经更新', 'SCAN_OUTDATED');
