/*
 * Starts test shops on real folders to check the rights of their files and the words with which a
 * start fails. All tests share one temporary folder, prepared before them with a plain file and a
 * dangling link, and removed at the end.
 */
import { chmodSync, mkdtempSync, readdirSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import BetterSqlite3 from 'better-sqlite3';
import { afterAll, expect, test } from 'vitest';
import { CannotStart } from './options';
import { startTestShop } from './shop-under-test';

const folder = mkdtempSync(join(tmpdir(), 'private-'));
const clientDir = join(folder, 'client');
writeFileSync(join(folder, 'file'), '');
// There is no folder `disk`, so the link leads nowhere. The case with the empty name takes this
// folder itself as its data folder and meets the link.
symlinkSync(join(folder, 'disk', 'accounts.db'), join(folder, 'accounts.db'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

test("nobody else on the computer reads the shop's files, nor those that an earlier version left open", async () => {
  const dataDir = join(folder, 'data');
  // The mask keeps the bits of group and others: 0o600 leaves 0, while 0o755 leaves 0o055 and is
  // listed.
  const openToOthers = () => readdirSync(dataDir).filter((name) => (statSync(join(dataDir, name)).mode & 0o077) !== 0);
  const first = await startTestShop({ dataDir, clientDir, demoProducts: 0 });
  expect(openToOthers()).toEqual([]);
  await first.stop();
  for (const name of readdirSync(dataDir)) chmodSync(join(dataDir, name), 0o755);
  const second = await startTestShop({ dataDir, clientDir, demoProducts: 0 });
  expect(openToOthers()).toEqual([]);
  await second.close();
});

test.each([
  ['a file in the place of the folder', 'file', 'is no folder'],
  ['a database on a disk that is not there', '', 'may not be written'],
])('%s ends the start in plain words', async (_title, name, reason) => {
  // Not awaited here, so that one start can be checked for both its class and its words.
  const start = startTestShop({ dataDir: join(folder, name), clientDir, demoProducts: 0 });
  await expect(start).rejects.toThrow(CannotStart);
  await expect(start).rejects.toThrow(reason);
});

test('a database that another program holds ends the start in plain words, too', async () => {
  const dataDir = join(folder, 'held');
  // A first start creates the database, so that there is one to hold.
  await (await startTestShop({ dataDir, clientDir, demoProducts: 0 })).stop();
  const other = new BetterSqlite3(join(dataDir, 'accounts.db'));
  // The lock lasts until the connection closes, as the transaction is never committed.
  other.exec('BEGIN EXCLUSIVE');
  await expect(startTestShop({ dataDir, clientDir, demoProducts: 0 })).rejects.toThrow('in use by another program');
  other.close();
});
