/*
 * Checks that kept statements are shared only where no reader disturbs another.
 */
import BetterSqlite3 from 'better-sqlite3';
import { expect, test } from 'vitest';
import { keepStatements } from './kept-statements';

test('the same question in several forms, and while its answer is read, gives each its own answer', () => {
  const db = keepStatements(new BetterSqlite3(':memory:'));
  const sql = 'SELECT 1 AS one UNION SELECT 2';
  const rows = db.prepare(sql);
  const values = db.prepare(sql).pluck();
  expect(db.prepare(sql).raw().all()).toEqual([[1], [2]]);
  expect(rows.all()).toEqual([{ one: 1 }, { one: 2 }]);
  // While the outer loop reads, its statement is busy, so the inner one gets another: 2 rows times
  // 2 make 4 pairs.
  const pairs: unknown[] = [];
  for (const first of values.iterate())
    for (const second of db.prepare(sql).pluck().iterate()) pairs.push([first, second]);
  expect(pairs).toHaveLength(4);
  expect(db.prepare(sql)).toBe(rows);
});
