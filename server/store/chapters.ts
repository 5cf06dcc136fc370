import type { Database } from 'better-sqlite3';

/**
 * Devices remember how far they have come with a store: in its products, its changes, its books. Once last night's copy is
 * put back, the store counts on from there and gives the same numbers to other things, and nobody can tell that from the file
 * itself. So whoever opens a store begins a chapter, whose numbers nobody has ever been given, and a device's number counts
 * only as far as its chapter came.
 */

/** What is counted, and in which table. */
const counted = { product: 'product_feed', change: 'database_changes', sale: 'sales' } as const;
type Counted = keyof typeof counted;

const lastOf = (what: Counted): string =>
  `coalesce((SELECT seq FROM sqlite_sequence WHERE name = '${counted[what]}'), 0)`;

/** By the clock, and with some luck should that have gone back: a chapter that was lost may have begun this very moment. */
const unused = `max(CAST(unixepoch('subsec') * 1000000 AS INTEGER), ${lastOf('product')}, ${lastOf('change')})
  + 1 + abs(random() % 1000000000)`;

/** A store of other sales than before knows nothing of the earlier ones. */
export function beginChapter(db: Database, { hasOtherSales = false } = {}): void {
  const begin = db.transaction(() => {
    db.exec(`
      UPDATE chapters SET last_product = ${lastOf('product')}, last_change = ${lastOf('change')}, last_sale = ${lastOf('sale')}
      WHERE last_product IS NULL;
      INSERT INTO chapters (begins) VALUES (${unused});
      DELETE FROM sqlite_sequence WHERE name IN ('${counted.product}', '${counted.change}');
      INSERT INTO sqlite_sequence (name, seq)
        SELECT value, (SELECT max(begins) FROM chapters) FROM json_each('["${counted.product}", "${counted.change}"]');
    `);
    if (hasOtherSales) db.exec('UPDATE chapters SET last_sale = -1 WHERE last_sale IS NOT NULL');
  });
  begin.immediate();
}

/** Whether a product's or a change's number was given by this store, and not by one that has since been lost. */
export function isOfThisStore(db: Database, what: 'product' | 'change', number: number): boolean {
  const last = db
    .prepare<[number], number>(
      `SELECT coalesce(last_${what}, ${lastOf(what)}) FROM chapters WHERE begins <= ? ORDER BY begins DESC LIMIT 1`,
    )
    .pluck()
    .get(number);
  return last !== undefined && number <= last;
}

/** How far the books have come: the chapter and its last sale. */
export const placeInBooks = (db: Database): string =>
  db
    .prepare<[], string>(`SELECT max(begins) || '-' || ${lastOf('sale')} FROM chapters`)
    .pluck()
    .get() ?? '';

/** Whether the books still have all that they had when a till was told this place. */
export function isInBooks(db: Database, place: string): boolean {
  const [chapter, sale] = place.split('-').map(Number);
  const last = db
    .prepare<[unknown], number>(`SELECT coalesce(last_sale, ${lastOf('sale')}) FROM chapters WHERE begins = ?`)
    .pluck()
    .get(chapter);
  return last !== undefined && sale !== undefined && sale <= last;
}
