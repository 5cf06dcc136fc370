/*
 * Keeps a queue of product ids in the database and empties it in order of gid. startMatching
 * replaces the provider's previous matching and fills the queue; continueMatching takes the next
 * batch, for which matchProduct decides and matchNext counts the outcome and removes the products.
 * Progress and state are not stored but derived in jobOf from what is left in the queue. Start and
 * continue write several tables, so both belong inside a transaction. What outlives a matching is
 * filled_codes, which tells the table's own codes from typed ones in later rounds.
 */
import { randomUUID } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import type { CatalogJob } from '../../../contract/suppliers';
import type { Id } from '../../../contract/values';
import { conflict } from '../../requests/errors';
import { type LinkRow, type SupplierRow, supplierRecord, writeLink } from '../../store/suppliers/links';
import { supplierOfTable } from './table-suppliers';
import { packagesOf, requireTable } from './tables';

/**
 * Fills a table's item codes into the shop's products, a few at each request. What is done and what is left are kept
 * together with the codes, so that whoever goes on later, even after a power cut, looks at each product once.
 */

type Outcome = 'changed' | 'unchanged' | 'skipped' | 'packaging_count' | 'pending_review_count';

/**
 * A row of code_matchings. The outcomes are its counter columns, so a new outcome needs a column
 * of the same name.
 */
interface Matching extends Record<Outcome, number> {
  id: Id;
  provider_id: Id;
  table_id: number;
  supplier_id: number;
  total: number;
}

/** Begins anew with all products that the table knows. */
export function startMatching(db: Database, resource: Id, providerId: Id): CatalogJob {
  const table = requireTable(db, providerId);
  const supplier = supplierOfTable(db, providerId);
  if (!supplier) throw conflict('这份码表还没有绑定供应商，请重新下载并匹配。');
  const id = randomUUID();
  // One matching for each provider: whoever still holds the old id gets a conflict from
  // requireMatching.
  db.prepare('DELETE FROM code_matchings WHERE provider_id = ?').run(providerId);
  db.prepare('INSERT INTO code_matchings (id, provider_id, table_id, supplier_id) VALUES (?, ?, ?, ?)').run(
    ...[id, providerId, table.id, supplier.id],
  );
  // The number of inserted rows is the total. DISTINCT makes a product with two packages count
  // once; with no known product the total is 0 and the job is completed at once.
  const { changes: total } = db
    .prepare(
      `INSERT INTO code_matching_products (matching_id, gid)
       SELECT DISTINCT ?, p.gid FROM code_table_rows r JOIN products p ON p.barcode = r.ean WHERE r.table_id = ?`,
    )
    .run(id, table.id);
  db.prepare('UPDATE code_matchings SET total = ? WHERE id = ?').run(total, id);
  return jobOf(db, resource, requireMatching(db, id));
}

/** Callers hold the transaction. */
export function continueMatching(db: Database, resource: Id, id: Id, limit: number): CatalogJob {
  const matching = requireMatching(db, id);
  // A stopped supplier leaves the queue as it is, so the same id can go on once he is active
  // again.
  if (!supplierOf(db, matching).stopped) matchNext(db, matching, limit);
  return jobOf(db, resource, requireMatching(db, id));
}

export function lastJob(db: Database, resource: Id, providerId: Id): CatalogJob | null {
  const matching = db.prepare<[Id], Matching>('SELECT * FROM code_matchings WHERE provider_id = ?').get(providerId);
  return matching ? jobOf(db, resource, matching) : null;
}

function requireMatching(db: Database, id: Id): Matching {
  const matching = db.prepare<[Id], Matching>('SELECT * FROM code_matchings WHERE id = ?').get(id);
  if (!matching) throw conflict('这次匹配已被新的匹配代替，或供应商已删除。请重新匹配。');
  return matching;
}

function supplierOf(db: Database, { supplier_id }: Matching): SupplierRow {
  const supplier = db.prepare<[number], SupplierRow>('SELECT * FROM suppliers WHERE id = ?').get(supplier_id);
  // Not a user's mistake but a broken rule of the database, hence no conflict.
  if (!supplier) throw new Error('A matching ends with its supplier.');
  return supplier;
}

function jobOf(db: Database, resource: Id, matching: Matching): CatalogJob {
  const { id, total, changed, unchanged, skipped, packaging_count, pending_review_count } = matching;
  const left = db
    .prepare<[Id], number>('SELECT count(*) FROM code_matching_products WHERE matching_id = ?')
    .pluck()
    .get(id);
  const supplier = supplierOf(db, matching);
  // An empty queue comes first: a finished matching stays completed even if its supplier is
  // stopped later.
  const state = !left ? 'completed' : supplier.stopped ? 'paused' : 'running';
  return {
    id,
    state,
    processed: total - (left ?? 0),
    total,
    ...{ changed, unchanged, skipped, packaging_count, pending_review_count },
    catalog_schema_version: 2,
    message: state === 'paused' ? `供应商“${supplier.name}”已停用，启用后可以继续。` : '',
    details: state === 'completed' ? detailsOf(db, id) : [],
    supplier: supplierRecord(resource, supplier),
  };
}

const detailsOf = (db: Database, id: Id): CatalogJob['details'] =>
  db
    .prepare<[Id], CatalogJob['details'][number]>(
      'SELECT ean, message FROM code_matching_details WHERE matching_id = ? ORDER BY ean',
    )
    .all(id);

interface Product {
  gid: number;
  barcode: string;
}

function matchNext(db: Database, matching: Matching, limit: number): void {
  // The join passes over products that were deleted since the start; their queue entries are
  // cleared below.
  const products = db
    .prepare<[Id, number], Product>(
      `SELECT p.gid, p.barcode FROM code_matching_products mp JOIN products p ON p.gid = mp.gid
       WHERE mp.matching_id = ? ORDER BY mp.gid LIMIT ?`,
    )
    .all(matching.id, limit);
  for (const product of products) {
    const [outcome, message] = matchProduct(db, matching, product);
    // One of our own names, never anything that was sent.
    db.prepare(`UPDATE code_matchings SET ${outcome} = ${outcome} + 1 WHERE id = ?`).run(matching.id);
    if (message)
      db.prepare('INSERT OR REPLACE INTO code_matching_details (matching_id, ean, message) VALUES (?, ?, ?)').run(
        ...[matching.id, product.barcode, message],
      );
  }
  // With the products that have been deleted meanwhile.
  const last = products.length < limit ? Number.MAX_SAFE_INTEGER : products.at(-1)?.gid;
  db.prepare('DELETE FROM code_matching_products WHERE matching_id = ? AND gid <= ?').run(matching.id, last);
}

/** Fills in what only this table can know: of several packages the user picks one, and what somebody has typed stays. */
function matchProduct(db: Database, matching: Matching, { gid, barcode }: Product): [Outcome, message?: string] {
  const { table_id, provider_id, supplier_id } = matching;
  const packages = packagesOf(db, table_id, barcode);
  const [only] = packages;
  const link = db
    .prepare<[number, number], LinkRow>('SELECT * FROM product_suppliers WHERE gid = ? AND supplier_id = ?')
    .get(gid, supplier_id);
  const present = link?.item_code ?? '';
  const known = packages.find(({ item_code }) => item_code === present);
  // The link is asked for as well, because without one the present code is '', which a package
  // with an empty code would equal.
  if (link && known) {
    if (link.item_name || !known.item_name) return ['unchanged'];
    // Only the missing name is added. filled_codes isn't written, so a typed code that happens to
    // be in the table doesn't become the table's own.
    writeLink(db, { ...link, item_name: known.item_name });
    return ['changed'];
  }
  // One unchecked package is enough to hold back all of them, even if the others are checked.
  if (!only || packages.some(({ is_checked }) => !is_checked))
    return ['pending_review_count', '码表里这个条码还没有核对，没有填写。'];
  const isFilled = isFilledBy(db, provider_id, { gid, supplier_id, item_code: present });
  if (present && !isFilled)
    return [
      'skipped',
      `已有货号“${present}”，码表是“${packages.map((each) => each.item_code).join('”或“')}”，已保留原来的。`,
    ];
  // Applies also when an earlier version filled in a code: that one stays until the user picks.
  if (packages.length > 1) return ['packaging_count', `有 ${packages.length} 种包装，请在商品编辑里选择。`];
  // A name somebody gave to a link without a code is kept; a name beside a code from the table
  // follows the table.
  const item_name = (!isFilled && link?.item_name) || only.item_name;
  writeLink(db, { gid, supplier_id, item_code: only.item_code, item_name });
  // Remembers the code as well as the provider, so any later change by hand stops the match in
  // isFilledBy.
  db.prepare('INSERT OR REPLACE INTO filled_codes (gid, supplier_id, provider_id, item_code) VALUES (?, ?, ?, ?)').run(
    gid,
    supplier_id,
    provider_id,
    only.item_code,
  );
  return ['changed'];
}

/** Nobody has touched the code since an earlier version of the table filled it in. */
const isFilledBy = (db: Database, providerId: Id, link: Omit<LinkRow, 'item_name'>): boolean =>
  db
    .prepare(
      `SELECT 1 FROM filled_codes
       WHERE gid = @gid AND supplier_id = @supplier_id AND provider_id = @providerId AND item_code = @item_code`,
    )
    .get({ ...link, providerId }) !== undefined;
