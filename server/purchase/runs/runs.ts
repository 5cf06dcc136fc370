import { randomUUID } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import type { PriceTier } from '../../../contract/purchase';
import type { Id } from '../../../contract/values';
import { countMatches } from './matched-offers';

/** What a wholesaler asks for one article. */
export interface SupplierOffer {
  /** The wholesaler's own article number; empty where it has none. */
  code: string;
  /** Empty where the wholesaler doesn't name it: then the article is found by its code, if that is bound to a barcode. */
  ean: string;
  name: string;
  /** Pesos for one piece, with all taxes; 0 where none could be read. */
  price: number;
  /** From how many pieces on; 1 when absent. */
  minimumQuantity?: number;
  tiers?: readonly PriceTier[];
  /** Null where the wholesaler says nothing of it. */
  inStock: boolean | null;
  /** Address of the article's page. */
  url?: string;
  /** Page of the price list. */
  page?: string;
}

/** Several articles for one price. */
export interface SupplierCombo {
  name: string;
  description: string;
  price: number;
  /** By the codes of the run's own offers. */
  items: readonly { code: string; quantity: number }[];
}

export interface RunSource {
  /** Key of the wholesaler, or of a page that the shop added. */
  supplier: string;
  /** Store, account or region: each has results of its own. */
  branch: string | null;
  /** As people call this reading. */
  name: string;
  /** As far as one can tell before. */
  totalCount?: number;
  /** What people should know of its prices. */
  message?: string;
}

export interface RunOutcome {
  /** What is partial has results too. */
  status: 'completed' | 'partial' | 'failed' | 'needs_attention';
  error?: string;
}

const keptMs = 7 * 86_400_000;
/** Runs of which no more than the record is left. */
const keptRecords = 200;

/** A run begins; its offers follow in any number of portions, and are shown once it has ended. */
export function beginRun(db: Database, source: RunSource, now: number): Id {
  endInterruptedRuns(db, now);
  const id = randomUUID();
  db.prepare(
    `INSERT INTO price_runs (id, supplier, branch, name, status, started_at, total_count, message)
     VALUES (?, ?, ?, ?, 'running', ?, ?, ?)`,
  ).run(id, source.supplier, source.branch, source.name, now, source.totalCount ?? 0, source.message ?? '');
  return id;
}

/** A few hundred at a time: others are waiting for the database. */
export function storeOffers(db: Database, runId: Id, offers: readonly SupplierOffer[]): void {
  const insert = db.prepare(
    `INSERT INTO price_offers (run, position, code, ean, name, price, minimum_quantity, tiers, in_stock, url, page)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
  );
  db.transaction(() => {
    const run = runNumber(db, runId);
    const last = lastPosition(db, run);
    for (const [
      index,
      { code, ean, name, price, minimumQuantity = 1, tiers = [], inStock, ...place },
    ] of offers.entries())
      insert.run(
        ...[run, last + index + 1, code, ean, name, price, minimumQuantity, JSON.stringify(tiers)],
        ...[inStock === null ? null : Number(inStock), place.url ?? '', place.page ?? ''],
      );
    db.prepare(
      `UPDATE price_runs SET processed_count = processed_count + @added, total_count = max(total_count, processed_count + @added),
         matched_count = matched_count + @matched_count, review_count = review_count + @review_count,
         unmatched_count = unmatched_count + @unmatched_count
       WHERE number = @run`,
    ).run({ run, added: offers.length, ...countMatches(db, runId, last) });
  })();
}

export function storeCombos(db: Database, runId: Id, combos: readonly SupplierCombo[]): void {
  const insert = db.prepare(
    `INSERT INTO price_combos (run, position, name, description, price, items)
     VALUES (@run, (SELECT count(*) + 1 FROM price_combos WHERE run = @run), @name, @description, @price, @items)`,
  );
  db.transaction(() => {
    const run = runNumber(db, runId);
    for (const { items, ...combo } of combos) insert.run({ run, ...combo, items: JSON.stringify(items) });
  })();
}

/** From now on its offers are shown, in place of the former ones of the same wholesaler and branch. */
export function endRun(db: Database, runId: Id, { status, error }: RunOutcome, now: number): void {
  db.transaction(() => {
    const run = runNumber(db, runId);
    const hasResults = (status === 'completed' || status === 'partial') && lastPosition(db, run) > 0;
    db.prepare(
      `UPDATE price_runs SET status = @status, error = @error, finished_at = @now, expires_at = @expires,
         total_count = iif(@status = 'completed', processed_count, total_count)
       WHERE number = @run`,
    ).run({ run, status, now, error: error ?? null, expires: hasResults ? now + keptMs : null });
    if (hasResults) replaceFormerResults(db, run);
    removeExpired(db, now);
  })();
}

function replaceFormerResults(db: Database, run: number): void {
  db.prepare(
    `UPDATE price_runs SET expires_at = NULL FROM price_runs newer
     WHERE newer.number = ? AND price_runs.number <> newer.number AND price_runs.expires_at IS NOT NULL
       AND price_runs.supplier = newer.supplier AND price_runs.branch IS newer.branch`,
  ).run(run);
}

function removeExpired(db: Database, now: number): void {
  db.prepare('UPDATE price_runs SET expires_at = NULL WHERE expires_at <= ?').run(now);
  const ended = 'SELECT number FROM price_runs WHERE expires_at IS NULL AND finished_at IS NOT NULL';
  for (const table of ['price_offers', 'price_combos'])
    db.prepare(`DELETE FROM ${table} WHERE run IN (${ended})`).run();
  db.prepare(`DELETE FROM price_runs WHERE number IN (${ended} ORDER BY number DESC LIMIT -1 OFFSET ?)`).run(
    keptRecords,
  );
}

/** After the wholesaler's codes were bound to other barcodes: each run says how many of its offers are known. */
export function recountMatches(db: Database, supplier: string): void {
  const shown = db
    .prepare<[string], Id>('SELECT id FROM price_runs WHERE supplier = ? AND expires_at IS NOT NULL')
    .pluck()
    .all(supplier);
  const update = db.prepare(
    `UPDATE price_runs SET matched_count = @matched_count, review_count = @review_count, unmatched_count = @unmatched_count
     WHERE id = @id`,
  );
  for (const id of shown) update.run({ id, ...countMatches(db, id, 0) });
}

export const interrupted: RunOutcome = { status: 'failed', error: '服务器重新启动，采集中断了，请重新采集。' };

const looked = new WeakSet<Database>();

/** Those that an earlier start of the server has left: nobody reads on. */
export function endInterruptedRuns(db: Database, now: number): void {
  if (looked.has(db)) return;
  looked.add(db);
  const open = db.prepare<[], Id>('SELECT id FROM price_runs WHERE finished_at IS NULL').pluck().all();
  for (const id of open) endRun(db, id, interrupted, now);
}

function runNumber(db: Database, runId: Id): number {
  const number = db.prepare<[Id], number>('SELECT number FROM price_runs WHERE id = ?').pluck().get(runId);
  if (number === undefined) throw new Error(`There is no price run ${runId}.`);
  return number;
}

const lastPosition = (db: Database, run: number): number =>
  db.prepare<[number], number | null>('SELECT max(position) FROM price_offers WHERE run = ?').pluck().get(run) ?? 0;
