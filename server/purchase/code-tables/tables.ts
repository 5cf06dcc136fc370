/*
 * Keeps the barcode tables that a shop has downloaded and looks up the packages under a barcode. A
 * download goes in as an incomplete table, filled batch by batch, and a last transaction puts it
 * in the place of the provider's older one. Until that commits, storedTables and requireTable
 * still give the older table. Callers who ask for the same table at the same time wait for one
 * shared promise.
 */
import { setImmediate } from 'node:timers/promises';
import type { Database } from 'better-sqlite3';
import type { CatalogCandidate } from '../../../contract/suppliers';
import type { Hash, Id } from '../../../contract/values';
import { notFound, notReady } from '../../requests/errors';
import type { Shop } from '../../shop';
import type { TableRow } from './demo-tables';
import { type PublishedTable, readPublishedTable } from './published';

/** The tables that a shop has downloaded. */

export interface StoredTable {
  id: number;
  provider_id: Id;
  name: string;
  version: string;
  sha256: Hash;
  /** Barcodes with one package, with several, and with some that nobody has checked yet. */
  matchable_count: number;
  packaging_count: number;
  pending_review_count: number;
}

export const storedTables = (db: Database): StoredTable[] =>
  db.prepare<[], StoredTable>('SELECT * FROM code_tables WHERE is_complete ORDER BY provider_id').all();

export function requireTable(db: Database, providerId: Id): StoredTable {
  const table = storedTables(db).find(({ provider_id }) => provider_id === providerId);
  if (!table) throw notFound('这家的码表还没有下载，请先下载。');
  return table;
}

export type Package = CatalogCandidate & { is_checked: boolean };

/** All that a table offers under a barcode. */
export const packagesOf = (db: Database, tableId: number, ean: string): Package[] =>
  db
    .prepare<[number, string], Omit<Package, 'is_checked'> & { is_checked: 0 | 1; details: string }>(
      `SELECT id, item_code, item_name, is_checked, details FROM code_table_rows
       WHERE table_id = ? AND ean = ? ORDER BY id`,
    )
    .all(tableId, ean)
    .map(({ details, is_checked, ...row }) => ({ ...row, ...JSON.parse(details), is_checked: is_checked === 1 }));

/**
 * Holds running downloads only: an entry goes when its promise settles, so a failed download can
 * be asked for again.
 */
const downloads = new Map<string, Promise<void>>();

/** Takes over a published table; the shop's matching with an older one ends. Asked twice at a time, it is done once. */
export function downloadTable(db: Database, shop: Shop, table: PublishedTable): Promise<void> {
  const key = `${table.sha256} ${db.name}`;
  // The finally callback runs in a later microtask at the earliest, so the delete cannot come
  // before the set below.
  const download = downloads.get(key) ?? storeTable(db, shop, table).finally(() => downloads.delete(key));
  downloads.set(key, download);
  return download;
}

const rowsAtOnce = 500;

async function storeTable(db: Database, shop: Shop, published: PublishedTable): Promise<void> {
  const { id: provider_id, name, version, sha256, row_count } = published;
  if (storedTables(db).some((table) => table.sha256 === sha256)) return;
  // Without trimEnd a newline at the end of the file would count as one more row and fail the
  // check below.
  const lines = (await readPublishedTable(shop, published)).toString().trimEnd().split('\n');
  // Checked before the first write, so a file of the wrong length leaves the stored tables as they
  // were.
  if (lines.length !== row_count) throw notReady(`“${name}”的码表行数不对，没有使用。`, 502);
  // A download that was cut off has left its rows.
  db.prepare('DELETE FROM code_tables WHERE provider_id = ? AND NOT is_complete').run(provider_id);
  const tableId = Number(
    db
      .prepare('INSERT INTO code_tables (provider_id, name, version, sha256) VALUES (?, ?, ?, ?)')
      .run(provider_id, name, version, sha256).lastInsertRowid,
  );
  // 1,200 lines make three transactions, of 500, 500 and 200 rows.
  for (let at = 0; at < lines.length; at += rowsAtOnce) {
    addRows(db, tableId, lines.slice(at, at + rowsAtOnce));
    // Others are answered meanwhile.
    await setImmediate();
  }
  db.transaction(() => {
    // Has to come before completeTable: run after it, this would delete the new table too.
    db.prepare('DELETE FROM code_tables WHERE provider_id = ? AND is_complete').run(provider_id);
    completeTable(db, tableId);
  }).immediate();
}

function addRows(db: Database, tableId: number, lines: readonly string[]): void {
  const add = db.prepare(
    `INSERT INTO code_table_rows (table_id, ean, id, item_code, item_name, is_checked, details)
     VALUES (?, ?, ?, ?, ?, ?, ?)`,
  );
  db.transaction(() => {
    for (const line of lines) {
      // What is not named here goes into details as JSON, and packagesOf spreads it back into the
      // package.
      const { ean, id, item_code, item_name, is_checked, ...details }: TableRow = JSON.parse(line);
      add.run(tableId, ean, id, item_code.trim(), item_name.trim(), Number(is_checked), JSON.stringify(details));
    }
  }).immediate();
}

/**
 * The inner query gives one row for each barcode, and min(is_checked) is 0 as soon as one of its
 * packages is unchecked. One checked package counts as matchable, two checked ones as packaging,
 * one checked beside one unchecked as pending. The coalesce turns the null sum of a table without
 * rows into 0.
 */
function completeTable(db: Database, tableId: number): void {
  db.prepare(
    `UPDATE code_tables SET is_complete = 1, (matchable_count, packaging_count, pending_review_count) = (
       SELECT coalesce(sum(checked AND packages = 1), 0), coalesce(sum(checked AND packages > 1), 0),
         coalesce(sum(NOT checked), 0)
       FROM (SELECT count(*) AS packages, min(is_checked) AS checked FROM code_table_rows
             WHERE table_id = @tableId GROUP BY ean))
     WHERE id = @tableId`,
  ).run({ tableId });
}
