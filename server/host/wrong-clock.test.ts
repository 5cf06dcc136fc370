/*
 * Checks that backups survive a computer clock that jumps far ahead or back. Each test gets a
 * fresh folder with real SQLite files, while the time is the variable `now`, which the backups
 * read through a function. Only the interval timers are faked, so `stayOpen` has to move both
 * clocks together.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ChangeStreams } from '../database/changes';
import { openAccountDatabase } from '../database/files/schema';
import { StoreDatabases } from '../database/files/stores';
import { Readers } from '../reading/readers';
import { prepareStore, storeSummary } from '../store/content';
import { StoreBackups } from './backups';
import { KeptCopies } from './kept-copies';
import { StoreHost } from './store-host';

const hour = 3_600_000;
const day = 24 * hour;
const id = 'shop';

let folder: string;
let now: number;
let copies: KeptCopies;
let backups: StoreBackups;
let stores: StoreDatabases;
let close: () => Promise<void>;

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  folder = mkdtempSync(join(tmpdir(), 'clock-'));
  now = Date.parse('2026-05-07T12:00:00Z');
  const db = openAccountDatabase(join(folder, 'accounts.db'));
  stores = new StoreDatabases(join(folder, 'stores'), {
    prepare: (store) => prepareStore(store, 0, now),
    summary: storeSummary,
    mayBegin: () => true,
  });
  const host = new StoreHost(db, stores);
  host.serve(id);
  copies = new KeptCopies(join(folder, 'backups'));
  const shop = { db, stores, host, readers: new Readers(), changes: new ChangeStreams(db), now: () => now };
  backups = new StoreBackups(shop, copies);
  // The backups work with the readers and the stores, so they end first. The account database
  // closes last, since the host and the change streams were built on it.
  close = async () => {
    await backups.close();
    await shop.readers.close();
    stores.close();
    db.close();
  };
});
afterEach(async () => {
  await close();
  vi.useRealTimers();
  rmSync(folder, { recursive: true });
});

/** The shop stays open: every hour it looks whether a copy is due. */
async function stayOpen(hours: number): Promise<void> {
  for (let passed = 0; passed < hours; passed += 1) {
    // `now` moves before the timers fire, so that the hourly check already sees the new hour. If
    // it has begun a copy, that is awaited before the next hour passes.
    now += hour;
    vi.advanceTimersByTime(hour);
    if (backups.isRunning) await backups.run(id);
  }
}

/**
 * The name serves as a mark that tells which state of the data is in place after a restore.
 */
const nameShop = (name: string) =>
  stores.of(id).prepare("INSERT OR REPLACE INTO store_settings VALUES ('name', ?)").run(name);
const nameOfShop = () => stores.of(id).prepare("SELECT value FROM store_settings WHERE name = 'name'").pluck().get();

test('a clock that was forty days ahead for an hour costs no copy, and brings no more than one a day', async () => {
  await stayOpen(25);
  now += 40 * day;
  await stayOpen(1);
  const before = copies.of(id).length;
  now -= 40 * day;
  await stayOpen(3 * 24);
  // Seventy-two hours at one copy a day make three. A check that waited for the clock to pass the
  // latest date seen would make none for forty days.
  expect(copies.of(id).length - before).toBe(3);
});

test('with the clock a year behind, the present data are kept, and can be had back', async () => {
  for (let night = 0; night < 14; night += 1) {
    nameShop(`night ${night}`);
    await backups.run(id);
    now += day;
  }
  now -= 365 * day;
  nameShop('today');
  const { time, isReversible } = await backups.restore(id);
  expect([nameOfShop(), isReversible]).toEqual(['night 13', true]);
  // The last copy was made on day 13. The clock then stood at day 14 and went back 365 days to day
  // −351, and 13 + 351 is 364.
  expect(Date.parse(time)).toBe(now + 364 * day);
  // The restore has just kept today's data, and that copy counts as the latest although its date
  // lies before all the nightly ones.
  expect(backups.status(id).last_backup_at).toBe(new Date(now).toISOString());
  await backups.restore(id);
  expect(nameOfShop()).toBe('today');
  const made = await backups.run(id);
  expect(copies.of(id).at(-1)?.path).toBe(made);
  // Fourteen nightly runs and this one make fifteen, besides what the restores kept, yet fourteen
  // remain. The new copy must be among them and last, despite its early date.
  expect(copies.of(id)).toHaveLength(14);
});
