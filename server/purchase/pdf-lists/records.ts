/*
 * Keeps the record of each price list from the upload to the stored result. addList creates it as
 * parsing, along with its file; keepProgress then counts pages until keepContent turns it to ready
 * or keepFailure to failed. A failed record stays readable until the next addList clears it away.
 * endInterruptedLists closes the records that an earlier start left as parsing.
 */
import type { Database } from 'better-sqlite3';
import type { PdfPricing } from '../../../contract/price-lists';
import type { ReadList } from './read-list';

/** A file with what its sender says of it. */
export interface SentList {
  supplier: string;
  template: string;
  region: string;
  name: string;
  valid_from: string | null;
  valid_to: string | null;
  /**
   * With supplier and region this tells whether the same file is there already.
   */
  sha256: string;
  content: Buffer;
}

/** Older ones are removed with their files: nobody buys at the prices of last year. */
const keptLists = 30;
const keptUnreadLines = 50;

/** A file that is there already keeps its record. Those that couldn't be read have said why, and make room. */
export function addList(db: Database, { content, ...list }: SentList): { id: number; isNew: boolean } {
  return db.transaction(() => {
    const { supplier, region, sha256 } = list;
    // This comes before the search, so that a failed file sent again isn't found and is read anew.
    db.prepare(`DELETE FROM pdf_lists WHERE status = 'failed'`).run();
    const known = db
      .prepare<string[], number>('SELECT id FROM pdf_lists WHERE supplier = ? AND region = ? AND sha256 = ?')
      .pluck()
      .get(supplier, region, sha256);
    if (known !== undefined) return { id: known, isNew: false };
    const added = db
      .prepare(
        `INSERT INTO pdf_lists (supplier, template, region, name, valid_from, valid_to, sha256, status)
         VALUES (@supplier, @template, @region, @name, @valid_from, @valid_to, @sha256, 'parsing')`,
      )
      .run(list);
    const id = Number(added.lastInsertRowid);
    db.prepare('INSERT INTO pdf_files (list, content) VALUES (?, ?)').run(id, content);
    // The 30 highest ids stay, the new one among them, and so does a list marked is_offered,
    // however old.
    db.prepare(
      `DELETE FROM pdf_lists WHERE NOT is_offered AND id NOT IN (SELECT id FROM pdf_lists ORDER BY id DESC LIMIT ?)`,
    ).run(keptLists);
    return { id, isNew: true };
  })();
}

export function keepProgress(db: Database, id: number, pagesRead: number, pageCount: number): void {
  db.prepare('UPDATE pdf_lists SET pages_read = ?, page_count = ? WHERE id = ?').run(pagesRead, pageCount, id);
}

export function keepFailure(db: Database, id: number, error: string): void {
  db.prepare(`UPDATE pdf_lists SET status = 'failed', error = ? WHERE id = ?`).run(error, id);
}

export function keepContent(db: Database, list: number, { items, combos, unread }: ReadList): void {
  const addItem = db.prepare(
    `INSERT INTO pdf_items (list, position, page, code, name, detail, units_per_box, box_count, price, original_price)
     VALUES (@list, @position, @page, @code, @name, @detail, @unitsPerBox, @boxCount, @price, @originalPrice)`,
  );
  const addCombo = db.prepare(
    'INSERT INTO pdf_combos (list, position, page, name, price, items) VALUES (@list, @position, @page, @name, @price, @items)',
  );
  // All or nothing: a list doesn't become ready with only part of its articles. Positions count
  // from 0 in the order of reading, by which the questions sort.
  db.transaction(() => {
    for (const [position, item] of items.entries()) addItem.run({ ...item, list, position });
    for (const [position, combo] of combos.entries())
      addCombo.run({ ...combo, items: JSON.stringify(combo.items), list, position });
    db.prepare(`UPDATE pdf_lists SET status = 'ready', unread_count = ?, unread_lines = ? WHERE id = ?`).run(
      ...[unread.length, JSON.stringify(unread.slice(0, keptUnreadLines)), list],
    );
  })();
}

/** Where the taxes are included, the former rate stays for whoever finds out that they aren't. */
export function keepPricing(db: Database, id: number, pricing: PdfPricing): void {
  // With 0.21 stored, 'included' and a rate of 0 leave 0.21, while 'excluded' and 0.105 store
  // 0.105.
  db.prepare(
    `UPDATE pdf_lists SET tax_mode = @tax_mode, tax_rate = iif(@tax_mode = 'excluded', @tax_rate, tax_rate) WHERE id = @id`,
  ).run({ id, ...pricing });
}

/**
 * Once per connection: a second run would fail lists that are being read at that moment. Being
 * weak, the set keeps no discarded connection in memory.
 */
const looked = new WeakSet<Database>();

/** Those that an earlier start of the server has left: nobody reads on. */
export function endInterruptedLists(db: Database): void {
  if (looked.has(db)) return;
  looked.add(db);
  db.prepare(
    `UPDATE pdf_lists SET status = 'failed', error = '服务器重新启动，读取中断了，请重新导入这份 PDF。' WHERE status = 'parsing'`,
  ).run();
}

/**
 * Gives undefined once the list has been removed; the reading then ends without starting a thread.
 */
export const fileOf = (db: Database, id: number): { name: string; content: Buffer } | undefined =>
  db
    .prepare<[number], { name: string; content: Buffer }>(
      'SELECT l.name, f.content FROM pdf_lists l JOIN pdf_files f ON f.list = l.id WHERE l.id = ?',
    )
    .get(id);
