/*
 * Reads pages until the host has no more and appends each product once to the caller's array. The
 * page size may drop from 300 to 100 on the way, and the offset follows what was really received.
 * Incomplete or repeated replies throw, while an inquiry that ended answers false.
 */
import type { InquiryRow } from '../../../contract/inquiry';
import { isRecord } from '../../core/json-record';
import { errorStatus } from '../../core/requests/error';
import type { SoldRow } from '../services';

/** All products that a keyword finds, page by page. */

/** Some database hosts give no more than a hundred products at a time. */
const pageSizes = { wanted: 300, limited: 100 };

interface MatchPages {
  /** Null when the inquiry ended before the request was sent. */
  read(limit: number, offset: number): Promise<unknown>;
  goesOn(): boolean;
  onRows(rows: readonly SoldRow[]): void;
}

/**
 * The prefixes keep a number from matching an equal barcode.
 */
function productKey(row: InquiryRow): string {
  const number = row.gid ?? row.source_row;
  return number === undefined || String(number) === ''
    ? `barcode:${String(row.barcode ?? '').trim()}`
    : `gid:${number}`;
}

interface Page {
  rows: InquiryRow[];
  hasMore: boolean;
}

function readReply(reply: unknown, size: number): Page {
  if (Array.isArray(reply)) return { rows: reply, hasMore: reply.length >= size };
  if (isRecord(reply) && Array.isArray(reply.items) && typeof reply.has_more === 'boolean') {
    // An empty page that promises more is refused, since the offset would never advance.
    if (reply.items.length > 0 || !reply.has_more) return { rows: reply.items, hasMore: reply.has_more };
  }
  throw new Error('商品列表没有完整返回，请重新查询');
}

/** Fills the list; false when the inquiry ended meanwhile. */
export async function listMatches(rows: SoldRow[], { read, goesOn, onRows }: MatchPages): Promise<boolean> {
  const seen = new Set<string>();
  let size = pageSizes.wanted;
  let offset = 0;
  while (goesOn()) {
    let reply: unknown;
    try {
      reply = await read(size, offset);
    } catch (error) {
      // Only a first request for 300 is tried again, so a second 422 is thrown.
      if (errorStatus(error) !== 422 || size !== pageSizes.wanted || offset > 0) throw error;
      size = pageSizes.limited;
      continue;
    }
    if (!goesOn()) return false;
    // Exactly 100 of 300 is taken as the host's limit; otherwise 100 < 300 would end the list
    // early.
    if (Array.isArray(reply) && size === pageSizes.wanted && reply.length === pageSizes.limited) {
      size = pageSizes.limited;
    }
    const page = readReply(reply, size);
    const added = page.rows.filter((row) => {
      const key = productKey(row);
      return !seen.has(key) && seen.add(key);
    });
    if (page.rows.length > 0 && added.length === 0) throw new Error('商品列表重复返回了同样的内容，请重新查询');
    for (const row of added) rows.push({ ...row, sales_30_days: null, sales_30_days_state: 'pending' });
    onRows(rows);
    if (!page.hasMore) return true;
    // Counts repeated products too, because the host's offsets include them.
    offset += page.rows.length;
  }
  return false;
}
