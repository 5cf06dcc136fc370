/*
 * Stores filings about goods and decides who sees them in which state. A new one passes the repeat
 * check, then the monthly limit, then reviewReason, which makes it published or pending_review.
 * Waiting ones are looked at again by publishKnownGoods, and deletion only changes the status.
 * Because rows stay, a deleted filing still counts towards its month.
 */
import { randomUUID } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import { reviewReason } from '../../client/tools/warnings/review';
import type { ProductRiskFiling, ProductRiskReport } from '../../contract/product-risk';
import type { Id } from '../../contract/values';
import { conflict, notFound, tooOften } from '../requests/errors';
import { canonicalJson } from '../requests/idempotency';
import { instantOf, storeDay, storeInstant } from '../store/store-time';

interface StoredReport {
  id: Id;
  filing: string;
  status: ProductRiskReport['status'];
  created_at: number;
}

const monthlyReports = 3;

/**
 * Takes four columns by name, so the account_id that SELECT * also fetches never reaches an
 * answer. The stored filing is spread first, so the columns win over keys of the same name.
 */
const shown = ({ id, filing, status, created_at }: StoredReport): ProductRiskReport => ({
  ...JSON.parse(filing),
  id,
  status,
  created_at: new Date(created_at).toISOString(),
});

/** For everybody: with no more of the time than the day, as who knows the minute may know who it was. */
export const publishedReports = (db: Database, barcode: string): ProductRiskReport[] =>
  db
    .prepare<[string], StoredReport>(
      `SELECT * FROM product_risk_reports WHERE barcode = ? AND status = 'published' ORDER BY id`,
    )
    .all(barcode)
    .map((report) => ({ ...shown(report), created_at: storeInstant(instantOf(storeDay(report.created_at))) }));

export const reportsOf = (db: Database, accountId: Id): ProductRiskReport[] =>
  db
    .prepare<[Id], StoredReport>('SELECT * FROM product_risk_reports WHERE account_id = ? ORDER BY created_at DESC')
    .all(accountId)
    .map(shown);

function filedThisMonth(db: Database, accountId: Id, now: number): number {
  // For a now on 2026-12-31 in the store's time this is the start of 2026-12-01. Rows of every
  // status count from there on, so deleting one doesn't make room for another.
  const monthBegan = instantOf(`${storeDay(now).slice(0, 7)}-01`);
  const { count = 0 } =
    db
      .prepare<[Id, number], { count: number }>(
        'SELECT count(*) AS count FROM product_risk_reports WHERE account_id = ? AND created_at >= ?',
      )
      .get(accountId, monthBegan) ?? {};
  return count;
}

/** Whether shops of two owners at least have a product under this very code. */
export type IsSold = (barcode: string) => boolean;

export function addReport(
  db: Database,
  accountId: Id,
  filing: ProductRiskFiling,
  now: number,
  isSold: IsSold,
): ProductRiskReport {
  // This text is what is stored and also what a repeated filing is recognised by.
  const content = canonicalJson(filing);
  const add = db.transaction((): StoredReport => {
    const first = db
      .prepare<[Id, string], StoredReport>(
        `SELECT * FROM product_risk_reports WHERE account_id = ? AND filing = ? AND status <> 'author_deleted'`,
      )
      .get(accountId, content);
    // Stands before the limit, so sending again succeeds even when the month is full. Filings
    // deleted by their author are left out of the search, as in the unique index, and can be made
    // anew as a new row.
    if (first) return first;
    if (filedThisMonth(db, accountId, now) >= monthlyReports)
      throw tooOften(`本月已提交${monthlyReports}条备案，下月1日起可以再提交。`);
    const report: StoredReport = {
      id: randomUUID(),
      filing: content,
      status: reviewReason(filing, isSold) ? 'pending_review' : 'published',
      created_at: now,
    };
    db.prepare(
      `INSERT INTO product_risk_reports (id, account_id, barcode, filing, status, created_at)
       VALUES (?, ?, ?, ?, ?, ?)`,
    ).run(report.id, accountId, filing.barcode, report.filing, report.status, report.created_at);
    return report;
  });
  // An immediate transaction takes SQLite's write lock before the first read. No other connection
  // can add a row between the count and the insert.
  return shown(add.immediate());
}

/** What only waited for its product is shown from now on, also when the shop gives the product up later. */
export function publishKnownGoods(db: Database, accountId: Id, isSold: IsSold): void {
  const waiting = db
    .prepare<[Id], StoredReport>(
      `SELECT * FROM product_risk_reports WHERE account_id = ? AND status = 'pending_review'`,
    )
    .all(accountId);
  // Published is final here: only waiting rows are read, so nothing goes back to pending_review.
  for (const { id, filing } of waiting)
    if (!reviewReason(JSON.parse(filing), isSold))
      db.prepare(`UPDATE product_risk_reports SET status = 'published' WHERE id = ?`).run(id);
}

/** Somebody else's is not found, like one that never was. */
export function deleteReport(db: Database, accountId: Id, id: Id): void {
  const report = db
    .prepare<[Id, Id], StoredReport>('SELECT * FROM product_risk_reports WHERE id = ? AND account_id = ?')
    .get(id, accountId);
  if (!report) throw notFound('没有找到这条备案，请刷新后再试。');
  // If this became author_deleted, addReport would no longer find it, and the same words could be
  // published again. For a row that its author has already deleted, the update below changes
  // nothing and the call succeeds.
  if (report.status === 'moderator_deleted') throw conflict('这条备案已被管理下架，不用再删除。');
  db.prepare(`UPDATE product_risk_reports SET status = 'author_deleted' WHERE id = ?`).run(id);
}
