/*
 * Provokes real failures of SQLite and checks what people get to read. The first test asks
 * `refusalFor` directly; the others damage the files of a running shop and go through its routes.
 */
import { rmSync } from 'node:fs';
import BetterSqlite3 from 'better-sqlite3';
import { afterEach, expect, test, vi } from 'vitest';
import { teamPaths } from '../../contract/team';
import { startTestShop, type TestShop } from '../shop-under-test';
import { refusalFor } from './errors';

/**
 * Undefined while no shop runs, as in the first test, so that the cleanup has nothing to close.
 */
let shop: TestShop | undefined;
afterEach(async () => {
  await shop?.close();
  shop = undefined;
});

/**
 * Hands back what was thrown, or undefined if the work succeeded, which then fails the
 * expectation.
 */
function errorOf(work: () => unknown): unknown {
  try {
    work();
  } catch (error) {
    return error;
  }
  return undefined;
}

test('a full disk is named, with what to do', () => {
  const db = new BetterSqlite3(':memory:');
  db.exec('CREATE TABLE products (name TEXT)');
  // Two pages stand in for a full disk: the insert below needs 200,000 characters, two hex digits
  // for each of 100,000 bytes, and SQLite reports SQLITE_FULL.
  db.pragma('max_page_count = 2');
  const error = errorOf(() => db.exec(`INSERT INTO products VALUES (hex(zeroblob(100000)))`));
  expect(refusalFor(error)).toMatchObject({ status: 507, reply: { detail: expect.stringMatching(/^磁盘已满/) } });
  expect(refusalFor(new Error('anything else'))).toBeUndefined();
});

test('reading goes on where nothing can be written', async () => {
  shop = await startTestShop();
  const owner = await shop.signedIn();
  // A second connection to the shop's own file. The trigger is stored in the database, so it goes
  // on stopping updates of `sign_ins` after this connection is closed.
  const accounts = new BetterSqlite3(`${shop.dataDir}/accounts.db`);
  // Long ago, so that the next request notes its own time.
  accounts.exec(`UPDATE sign_ins SET last_used_at = 0;
    CREATE TRIGGER no_room BEFORE UPDATE ON sign_ins BEGIN SELECT RAISE(ABORT, 'no room'); END`);
  accounts.close();
  const { status, body } = await owner.get<{ barcode: string }[]>('/api/catalog/products/recent?limit=5');
  expect([status, body.length]).toEqual([200, 5]);
});

test('what the disk did not take is answered as a failure, in words', async () => {
  // Keeps one expected complaint out of the test's output; later ones would be printed.
  vi.spyOn(console, 'error').mockReturnValueOnce();
  shop = await startTestShop({ demoProducts: 0 });
  const owner = await shop.signedIn();
  // Taken away while the server has the database open, and after signing in, which still had to be
  // written.
  rmSync(`${shop.dataDir}/accounts.db-wal`);
  const reply = await owner.post(teamPaths.currentTerminal, { device_name: 'Caja 1', device_info: '' });
  expect(reply).toMatchObject({ status: 500, body: { detail: expect.any(String) } });
});
