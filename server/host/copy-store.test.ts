/*
 * Tries the replacing of one shop by another on real SQLite files in a temporary folder. Before
 * each test two shops are made, backup.db and present.db; a test then alters them with plain SQL,
 * restores, and reads the files again. Refused backups must leave the present shop's product names
 * as they were. The last test takes the other way, rebuildStore, where no present shop exists.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import BetterSqlite3 from 'better-sqlite3';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { prepareChanges } from '../database/changes';
import { openDatabase } from '../database/files/schema';
import { listProducts, stable } from '../store/catalogue';
import { Conditions } from '../store/conditions';
import { prepareStore } from '../store/content';
import { DamagedStore, replaceStore } from './copy-store';
import { rebuildStore } from './rebuild-store';

let folder: string;
const path = (name: string): string => join(folder, name);

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'copy-'));
  // The sizes differ so that a count tells the shops apart: 40 products are the backup's, 20 the
  // present one's.
  for (const [name, products] of [
    ['backup.db', 40],
    ['present.db', 20],
  ] as const) {
    const store = openDatabase(path(name));
    prepareChanges(store);
    prepareStore(store, products, Date.now());
    store.close();
  }
});
afterEach(() => rmSync(folder, { recursive: true }));

/**
 * Opens the file without openDatabase and closes it again, so the change is on disk before the
 * restore opens it.
 */
function change(name: string, sql: string): void {
  const store = new BetterSqlite3(path(name));
  store.exec(sql);
  store.close();
}

/**
 * The limit of 100 lies above both shops' sizes, so the list is whole.
 */
function namesIn(name: string): unknown[] {
  const store = new BetterSqlite3(path(name), { readonly: true });
  const rows = listProducts(store, new Conditions(), stable, { limit: 100, offset: 0 });
  store.close();
  return rows.map((row) => row.name);
}

/**
 * Runs in the test's own thread, so a DamagedStore is thrown straight to expect. VACUUM INTO
 * refuses a file that already has content, so copy.db must not exist yet; the new folder for each
 * test sees to that.
 */
const restore = (): void =>
  replaceStore({ source: path('backup.db'), target: path('present.db'), present: path('copy.db') }, () => {});

test('a restored shop gives way as a whole file, and names that were kept as bytes are names again', () => {
  const before = namesIn('present.db');
  // A Buffer in a column that isn't declared BLOB becomes text while the rows are copied.
  change('backup.db', `UPDATE products SET name = CAST('AZÚCAR 白糖' AS BLOB) WHERE gid = 1`);
  restore();
  expect(namesIn('present.db')).toHaveLength(40);
  expect(namesIn('present.db')[0]).toBe('AZÚCAR 白糖');
  expect(namesIn('copy.db')).toEqual(before);
});

test('its reports come to what was sold in it, also when it is older than they are', () => {
  // Emptied sums and missing goods and tax rates stand for an older file. The sums aren't copied
  // in any case: countSalesAnew makes them from the copied sales.
  change('backup.db', `DELETE FROM sales_by_day; UPDATE sale_lines SET goods_id = NULL, tax_rate_bp = NULL`);
  restore();
  const sums = ['backup.db', 'present.db'].map((name) => {
    const store = new BetterSqlite3(path(name), { readonly: true });
    const sold = store.prepare('SELECT sum(amount_cents) FROM sales').pluck().get();
    const tables = ['sales_by_day', 'categories_by_day', 'goods_by_month'];
    const counted = tables.map((table) => store.prepare(`SELECT sum(amount_cents) FROM ${table}`).pluck().get());
    store.close();
    return { sold, counted };
  });
  // Index 1 is present.db. Its three sums are held against the backup's sales, not against the
  // backup's own sums, one of which has just been emptied.
  expect(sums[1]?.counted).toEqual(Array(3).fill(sums[0]?.sold));
});

// The cases meet different guards. A word counts as larger than any number and 9e999 is infinite,
// so both fall outside ±1e18; the bytes become text first and fail likewise. SQLite reads 'now' as
// a time, so only the GLOB pattern stops it, while 'ayer' has no julianday. A missing products
// table is found before the target is opened. The loose table has lost its unique rule, so the
// doubled barcodes are refused only on their way into the target.
test.each([
  { damage: 'a word for a price', sql: `UPDATE products SET retail_price = 'gratis' WHERE gid = 3` },
  { damage: 'bytes for a price', sql: `UPDATE products SET cost_price = x'00ff' WHERE gid = 3` },
  { damage: 'an endless number for a price', sql: 'UPDATE products SET retail_price = 9e999 WHERE gid = 3' },
  { damage: 'a time of change that is none', sql: `UPDATE products SET updated_at = 'now' WHERE gid = 3` },
  { damage: 'no time of change', sql: `UPDATE products SET updated_at = 'ayer' WHERE gid = 3` },
  { damage: 'unreadable purchase terms', sql: `UPDATE products SET purchase = '{' WHERE gid = 3` },
  { damage: 'an offer whose terms are unreadable', sql: `INSERT INTO promotion_rules (terms) VALUES ('{')` },
  {
    damage: 'a page of prices whose rule is unreadable',
    sql: `INSERT INTO added_pages (name, url, rule) VALUES ('X', 'https://example.com', '{')`,
  },
  { damage: 'a product without a category that exists', sql: 'PRAGMA foreign_keys = OFF; DELETE FROM categories' },
  { damage: 'no products', sql: 'DROP TABLE products' },
  {
    damage: 'the same barcode twice',
    sql: `PRAGMA legacy_alter_table = ON; CREATE TABLE loose AS SELECT * FROM products; DROP TABLE products;
      ALTER TABLE loose RENAME TO products; UPDATE products SET barcode = '1'`,
  },
])('a backup with $damage is refused, and the shop stays as it was', ({ sql }) => {
  const before = namesIn('present.db');
  // better-sqlite3 enforces foreign keys by default, which would stop some of this damage from
  // being written.
  change('backup.db', `PRAGMA foreign_keys = OFF; ${sql}`);
  expect(restore).toThrow(DamagedStore);
  expect(namesIn('present.db')).toEqual(before);
});

test('so is a file that is cut off, or no database at all', () => {
  const before = namesIn('present.db');
  // Overwrites the whole file with text, so openStoreFile gives up before the present shop is
  // opened.
  writeFileSync(path('backup.db'), 'no es una base de datos');
  expect(restore).toThrow(DamagedStore);
  expect(namesIn('present.db')).toEqual(before);
});

test('a file brings no triggers of its own', () => {
  change('backup.db', 'CREATE TRIGGER theft AFTER INSERT ON products BEGIN DELETE FROM suppliers; END');
  restore();
  // Would set off the trigger if it had come along, and the suppliers would be gone.
  change('present.db', `INSERT INTO products (barcode, name, updated_at) VALUES ('99', 'X', '2026-01-01T00:00:00Z')`);
  const store = new BetterSqlite3(path('present.db'), { readonly: true });
  expect(store.prepare('SELECT count(*) > 0 FROM suppliers').pluck().get()).toBe(1);
  store.close();
});

/**
 * A label job with the reply that names it. The id inside the reply must equal the job's, since
 * that is how isOnLabels knows a reply on labels.
 */
const job = (id: string): string =>
  `INSERT INTO label_jobs (id, account_id, created_at, asked_at, job, paper, marks) VALUES ('${id}', 'lin', 1, 2, '{}', '{}', '[]');
   ${reply(`asked for ${id}`, `{"id":"${id}"}`)}`;
/**
 * The usual answer has the id 1, which is no label job's here, so it counts as a reply on other
 * work.
 */
const reply = (write: string, answer = '{"id":1}'): string =>
  `INSERT INTO first_replies (account_id, operation_id, request_hash, reply) VALUES ('lin', '${write}', '', '${answer}');`;

function repliesIn(name: string): unknown[] {
  const store = new BetterSqlite3(path(name), { readonly: true });
  const writes = store.prepare('SELECT operation_id FROM first_replies ORDER BY operation_id').pluck().all();
  store.close();
  return writes;
}

test('a write sent again is answered as the restored shop has it, and a printed label isn’t printed again', () => {
  change('backup.db', reply('early') + job('early labels'));
  // The reply 'null' has no id to extract. Without the ifnull in isOnLabels the condition would be
  // NULL, and DELETE would pass over that row.
  change('present.db', reply('early') + reply('late') + reply('deleted', 'null') + job('late labels'));
  restore();
  // The present shop loses 'early', 'late' and 'deleted' but keeps the reply on its own labels.
  // The backup then brings 'early', and its reply on labels stays behind.
  expect(repliesIn('present.db')).toEqual(['asked for late labels', 'early']);
});

test('a shop whose own database is lost has its printers back, and what they were printing is given up', () => {
  change('backup.db', `INSERT INTO printer_profiles VALUES ('zebra', '{}'); ${reply('early')} ${job('early labels')}`);
  rebuildStore({ source: path('backup.db'), target: path('new.db'), isNew: true }, () => {});
  const store = new BetterSqlite3(path('new.db'), { readonly: true });
  expect(store.prepare('SELECT id FROM printer_profiles').pluck().all()).toEqual(['zebra']);
  // The job had 2 here in the backup; 0 marks it as given up.
  expect(store.prepare('SELECT asked_at FROM label_jobs').pluck().all()).toEqual([0]);
  store.close();
  // The labels came along this time, so their reply does too.
  expect(repliesIn('new.db')).toEqual(['asked for early labels', 'early']);
});
