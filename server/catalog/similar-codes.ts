/*
 * Counts the products for each similar code in use, and remembers when a code was picked so that
 * the five latest can be offered.
 */
import type { Database } from 'better-sqlite3';
import type { RecentSimilarCodes, SimilarCodes } from '../../contract/catalog';

const shownUses = 5;

export const similarCodes = (db: Database): SimilarCodes['items'] =>
  db
    .prepare<[], SimilarCodes['items'][number]>(
      `SELECT similar_code AS code, count(*) AS product_count
       FROM products WHERE similar_code <> '' GROUP BY similar_code ORDER BY similar_code`,
    )
    .all();

export const recentSimilarCodes = (db: Database): RecentSimilarCodes['items'] =>
  db
    .prepare<[number], { code: string }>('SELECT code FROM similar_code_uses ORDER BY used_at DESC LIMIT ?')
    .all(shownUses);

/**
 * The time is stored as ISO text in UTC, whose alphabetical order is the order of time;
 * recentSimilarCodes sorts by it.
 */
export function useSimilarCode(db: Database, code: string, now: number): void {
  db.prepare('INSERT OR REPLACE INTO similar_code_uses (code, used_at) VALUES (?, ?)').run(
    code,
    new Date(now).toISOString(),
  );
}
