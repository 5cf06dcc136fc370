/*
 * Collects a backup page by page in a map keyed by barcode and hands it over only when the number
 * of rows equals the snapshot's count. A page of another snapshot or count, or a blank or repeated
 * barcode, throws and discards what was collected.
 */
import type { DatabaseBackupPage, DatabaseBackupSnapshot } from '../../../contract/backup';
import type { InquiryRow } from '../../../contract/inquiry';
import type { CurrencyTest } from '../../core/current';

const mostPages = 10_000;
const changed = '本机备份刚刚更新，请再试一次。';
const damaged = '本机备份不完整，没有打开。请重新连接商品数据库。';

function addRows(rows: Map<string, InquiryRow>, page: readonly InquiryRow[]): void {
  for (const row of page) {
    const barcode = String(row.barcode ?? '');
    if (!barcode || rows.has(barcode)) throw new Error(damaged);
    rows.set(barcode, row);
  }
}

function belongsTo(page: Partial<DatabaseBackupPage>, backup: DatabaseBackupSnapshot): page is DatabaseBackupPage {
  return page.snapshotId === backup.snapshotId && page.item_count === backup.itemCount && Array.isArray(page.items);
}

/** All products of the backup, or none of them. Null when nobody wants them any more. */
export async function readWholeBackup(
  backup: DatabaseBackupSnapshot,
  readPage: (offset: number) => Promise<Partial<DatabaseBackupPage>>,
  isCurrent: CurrencyTest,
): Promise<InquiryRow[] | null> {
  const rows = new Map<string, InquiryRow>();
  let offset = 0;
  for (let pages = 0; pages < mostPages; pages += 1) {
    const page = await readPage(offset);
    // Asked before the page is judged, so a caller who has left gets null and no error.
    if (!isCurrent()) return null;
    if (!belongsTo(page, backup)) throw new Error(changed);
    addRows(rows, page.items);
    if (!page.has_more) {
      if (rows.size !== backup.itemCount) throw new Error(damaged);
      return [...rows.values()];
    }
    const next = page.next_offset;
    // The offset has to grow: after offset 2, a next_offset of 2 would fetch the same page again.
    if (!Number.isInteger(next) || next <= offset || page.items.length === 0) throw new Error(damaged);
    offset = next;
  }
  throw new Error(damaged);
}
