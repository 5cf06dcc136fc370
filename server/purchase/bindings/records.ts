/*
 * Writes which barcodes belong to a wholesaler's article and which one of them is primary.
 * Binding, choosing and unbinding each run in a transaction of their own, and the primary mark
 * moves inside it, through `setPrimary`. So an article is never seen between losing one primary
 * barcode and getting the next.
 */
import type { Database } from 'better-sqlite3';
import type { SkuBindingRequest } from '../../../contract/price-lists';
import type { SkuUnbound } from '../../../contract/purchase';
import { confirmedOrigin } from '../runs/matched-offers';

interface Sku {
  supplier: string;
  sku: string;
}

/**
 * The barcodes go in as one JSON text, so the statement stays the same for any number of them.
 */
export const unknownBarcodes = (db: Database, barcodes: readonly string[]): string[] =>
  db
    .prepare<[string], string>('SELECT value FROM json_each(?) WHERE value NOT IN (SELECT barcode FROM products)')
    .pluck()
    .all(JSON.stringify(barcodes));

/** One barcode of each article counts for its profit: the chosen one, else the former, else the first. */
export function bindBarcodes(
  db: Database,
  { supplier, sku }: Sku,
  { barcodes, primary_barcode }: Omit<SkuBindingRequest, 'supplier_key'>,
  scores: ReadonlyMap<string, number>,
): void {
  // Binding a barcode again keeps its row, with its id and its primary mark, and renews only
  // origin and score.
  const bind = db.prepare(
    `INSERT INTO sku_bindings (supplier, sku, barcode, origin, score) VALUES (?, ?, ?, ?, ?)
     ON CONFLICT (supplier, sku, barcode) DO UPDATE SET origin = excluded.origin, score = excluded.score`,
  );
  db.transaction(() => {
    for (const barcode of barcodes) bind.run(supplier, sku, barcode, confirmedOrigin, scores.get(barcode) ?? null);
    // `undefined` leaves the mark where it is. If 111 is primary and 222 is bound without a
    // choice, 111 stays; if the product of 111 is gone, 222 takes over.
    const chosen = primary_barcode ?? (primaryOf(db, { supplier, sku }) ? undefined : barcodes[0]);
    if (chosen !== undefined) setPrimary(db, { supplier, sku }, chosen);
  })();
}

/** One whose product is gone counts for nothing. */
const primaryOf = (db: Database, { supplier, sku }: Sku): string | undefined =>
  db
    .prepare<[string, string], string>(
      `SELECT barcode FROM sku_bindings WHERE supplier = ? AND sku = ? AND is_primary
         AND barcode IN (SELECT barcode FROM products)`,
    )
    .pluck()
    .get(supplier, sku);

/**
 * The old mark goes first, so two are never left. The barcode must already be bound to the
 * article, or it ends up with no primary one. Callers hold the transaction around both updates.
 */
function setPrimary(db: Database, { supplier, sku }: Sku, barcode: string): void {
  db.prepare('UPDATE sku_bindings SET is_primary = 0 WHERE supplier = ? AND sku = ?').run(supplier, sku);
  db.prepare('UPDATE sku_bindings SET is_primary = 1 WHERE supplier = ? AND sku = ? AND barcode = ?').run(
    ...[supplier, sku, barcode],
  );
}

interface Binding extends Sku {
  barcode: string;
  is_primary: 0 | 1;
}

const findBinding = (db: Database, id: number): Binding | undefined =>
  db.prepare<[number], Binding>('SELECT supplier, sku, barcode, is_primary FROM sku_bindings WHERE id = ?').get(id);

/** Answers whose article it is; nothing for a binding that is gone. */
export function makePrimary(db: Database, id: number): Sku | undefined {
  return db.transaction(() => {
    const binding = findBinding(db, id);
    if (binding) setPrimary(db, binding, binding.barcode);
    return binding;
  })();
}

/** The first of the others takes the place of a primary one. */
export function unbind(db: Database, id: number): SkuUnbound {
  return db.transaction(() => {
    const binding = findBinding(db, id);
    // A binding that is gone is an answer and no error, so unbinding may be repeated.
    if (!binding) return { removed: false, primary_moved: false, primary_barcode: null, remaining_count: 0 };
    db.prepare('DELETE FROM sku_bindings WHERE id = ?').run(id);
    const { supplier, sku } = binding;
    // Read after the deletion, so the unbound one isn't among them. A primary one comes first,
    // then those that still have a product, then the oldest.
    const others = db
      .prepare<[string, string], string>(
        `SELECT barcode FROM sku_bindings WHERE supplier = ? AND sku = ?
         ORDER BY is_primary DESC, barcode IN (SELECT barcode FROM products) DESC, id`,
      )
      .pluck()
      .all(supplier, sku);
    const [next] = others;
    // With ids 1, 2 and 3 and the third primary, unbinding 3 marks 1, if their products exist.
    // Unbinding 2 marks nothing, and `next` is then the barcode of 3, still primary.
    if (binding.is_primary && next !== undefined) setPrimary(db, binding, next);
    return {
      removed: true,
      primary_moved: binding.is_primary === 1 && next !== undefined,
      primary_barcode: next ?? null,
      remaining_count: others.length,
    };
  })();
}
