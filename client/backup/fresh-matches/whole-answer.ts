import type { InquiryRow, ProductMatches } from '../../../contract/inquiry';
import type { Id } from '../../../contract/values';
import type { FreshMatches } from './services';

const mostPages = 10_000;
/** A plain list says by its length whether another page follows. */
export const fullPage = 100;

const incomplete = '最新商品查询未完整结束';

interface Page {
  rows: InquiryRow[];
  /** The same on all pages of one answer. */
  snapshotId: Id;
  isLast: boolean;
}

function pageOf(reply: InquiryRow[] | Partial<ProductMatches> | null): Page {
  if (Array.isArray(reply)) return { rows: reply, snapshotId: '', isLast: reply.length < fullPage };
  const { items, snapshot_id, has_more } = reply ?? {};
  if (!Array.isArray(items) || !snapshot_id) throw new Error(incomplete);
  return { rows: items, snapshotId: snapshot_id, isLast: has_more === false };
}

/** Reads all pages of one answer: either everything that was found is handed over, or nothing. */
export async function freshMatches({ request, current, onResult }: FreshMatches): Promise<boolean> {
  const found = new Map<string, InquiryRow>();
  let snapshotId = '';
  for (let pages = 0; current(); pages += 1) {
    if (pages === mostPages) throw new Error(incomplete);
    const reply = await request(found.size, snapshotId);
    if (!current()) return false;
    const page = pageOf(reply);
    if (snapshotId && page.snapshotId !== snapshotId) throw new Error('商品刚刚有变化，请再查一次。');
    snapshotId = page.snapshotId;
    for (const row of page.rows) {
      const barcode = String(row.barcode ?? '');
      if (!barcode || found.has(barcode)) throw new Error(incomplete);
      found.set(barcode, row);
    }
    if (page.isLast) {
      onResult([...found.values()]);
      return true;
    }
    if (page.rows.length === 0) throw new Error(incomplete);
  }
  return false;
}
