/*
 * Reads two long lists from the server page by page, payments first and sales documents second
 * when the comparison calls them in turn, and returns a list only when it is whole. After each
 * answer both loops ask `isCurrent` before using it, then report progress through `tell`. Whatever
 * stops a reading is thrown with a text fit for the screen, so no caller gets half a list.
 */
import { type MPPaymentRecord, type MPRecordsSnapshot, paymentNoticePaths } from '../../../contract/payment-notices';
import { type SalesDocument, type SalesDocuments, salesPaths } from '../../../contract/sales';
import { services } from '../../core/services';
import { askPayments } from '../console-state/requests';

/** What the comparison reads, one page after the other. */

const mostRecordPages = 500;
const mostDocumentPages = 100;
const pageSize = 100;
const scopeChangedText = '账号或门店已切换，对账已停止';

export interface Reading {
  /** The same account and shop still. */
  readonly isCurrent: () => boolean;
  readonly tell: (progress: string) => void;
}

/** All payments of the query. They are the same from the first page to the last, or the reading fails. */
export async function fetchAllRecords(query: URLSearchParams, reading: Reading): Promise<MPPaymentRecord[]> {
  const records: MPPaymentRecord[] = [];
  let first: MPRecordsSnapshot | undefined;
  for (let page = 1; page <= mostRecordPages; page += 1) {
    // Changes the caller's own object, so a caller that uses the query as a key must take its text
    // beforehand.
    query.set('page', String(page));
    const reply = await askPayments<MPRecordsSnapshot>(`${paymentNoticePaths.records}?${query}`);
    if (!reading.isCurrent()) throw new Error(scopeChangedText);
    if (!reply.complete || reply.stale) {
      throw new Error('所选日期还没有全部同步，请先同步官方记录，完成后再对账');
    }
    first ??= reply;
    // A payment that arrives between two pages can shift the rest, so that one is read twice or
    // left out.
    if (reply.total !== first.total || reply.change_cursor !== first.change_cursor) {
      throw new Error('查询期间记录发生变化，请重新对账');
    }
    // More than 50,000 payments can't be read in 500 pages, so the first answer already ends the
    // loop.
    if (reply.total > mostRecordPages * pageSize) break;
    records.push(...reply.items);
    if (!reply.has_more) {
      if (records.length !== reply.total) throw new Error('收款记录没有读完整，请重新对账');
      return records;
    }
    reading.tell(`正在读取收款记录 ${records.length} / ${reply.total}`);
  }
  throw new Error('收款记录太多，请缩短日期范围后再对账');
}

export async function fetchAllDocuments(
  days: { start_date: string; end_date: string },
  reading: Reading,
): Promise<SalesDocument[]> {
  const documents: SalesDocument[] = [];
  for (let page = 1; page <= mostDocumentPages; page += 1) {
    const query = new URLSearchParams({ ...days, page: String(page), page_size: String(pageSize) });
    const reply = await services.api<SalesDocuments>(`${salesPaths.documents}?${query}`, {
      preserveDatabaseSessionOnForbidden: true,
    });
    if (!reading.isCurrent()) throw new Error(scopeChangedText);
    if (reply.total > mostDocumentPages * pageSize) break;
    documents.push(...(reply.items ?? []));
    // Both must hold: with a total of 250, page 3 covers 300 and may be the last, page 2 covers
    // only 200.
    if (!reply.has_more && page * pageSize >= (reply.total || 0)) return documents;
    reading.tell(`正在读取销售单 ${documents.length} / ${reply.total}`);
  }
  throw new Error('销售单太多，请缩短日期范围后再对账');
}
