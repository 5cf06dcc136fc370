/*
 * Puts a fake disk under untilStored, whose passes end only when the test says so, to show that
 * one pass serves several writers.
 */
import BetterSqlite3 from 'better-sqlite3';
import { expect, test, vi } from 'vitest';
import { untilStored } from './disk';

const passes: (() => void)[] = [];
vi.mock('node:fs/promises', () => ({
  open: async () => ({
    datasync: () => new Promise<void>((resolve) => passes.push(resolve)),
    close: async () => undefined,
  }),
}));

test('who writes while the disk is at work waits for its next pass, together with all others', async () => {
  const db = new BetterSqlite3(':memory:');
  db.exec('CREATE TABLE sales (id); INSERT INTO sales VALUES (1)');
  const done: string[] = [];
  const wait = (who: string) => untilStored(db).then(() => done.push(who));
  const first = wait('first');
  await vi.waitFor(() => expect(passes).toHaveLength(1));
  // The pass under way counted its changes before this row, so it can't vouch for it.
  db.exec('INSERT INTO sales VALUES (2)');
  const others = [wait('second'), wait('third')];
  passes[0]?.();
  await first;
  expect(done).toEqual(['first']);
  await vi.waitFor(() => expect(passes).toHaveLength(2));
  passes[1]?.();
  await Promise.all(others);
  // Nothing was written since the second pass, so no third begins.
  await untilStored(db);
  expect(passes).toHaveLength(2);
});
