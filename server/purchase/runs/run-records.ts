/*
 * Reads the records of price runs and gives them the form that the contract promises. Every
 * question goes through `readRuns`, which adds its own condition to one common SELECT and passes
 * each row to `recordOf`. The first read of a database can also write, because runs left open by
 * an earlier start of the server are ended before anything is selected.
 */
import type { Database } from 'better-sqlite3';
import type { ResultRun } from '../../../contract/purchase';
import type { Id } from '../../../contract/values';
import { endInterruptedRuns } from './runs';
import { findWholesaler } from './wholesalers';

/**
 * A row as the table has it: times in milliseconds, and null for what hasn't happened.
 */
type RunRow = Omit<ResultRun, 'started_at' | 'finished_at' | 'expires_at'> &
  Record<'started_at', number> &
  Record<'finished_at' | 'expires_at', number | null>;

const columns = `id, name, supplier, branch, started_at, finished_at, status, processed_count, total_count, matched_count,
  review_count, unmatched_count, message, error, expires_at`;

/**
 * `which` becomes part of the statement, so it has to be fixed text; whatever comes from a caller
 * belongs in `values`, which are bound to its question marks.
 */
function readRuns(db: Database, now: number, which: string, ...values: (string | number)[]): ResultRun[] {
  // Has to come before the SELECT, or a run that nobody reads any more would be given out as
  // running.
  endInterruptedRuns(db, now);
  return db
    .prepare<unknown[], RunRow>(`SELECT ${columns} FROM price_runs ${which}`)
    .all(...values)
    .map(recordOf);
}

/**
 * `finished_at` is left out while a run is open. A run without an expiry date gets the time of its
 * end, or of its start while it is open, so a failed one counts as expired from the moment it
 * ended.
 */
function recordOf({ started_at, finished_at, expires_at, ...run }: RunRow): ResultRun {
  const time = (at: number): string => new Date(at).toISOString();
  return {
    ...run,
    started_at: time(started_at),
    ...(finished_at === null ? {} : { finished_at: time(finished_at) }),
    expires_at: time(expires_at ?? finished_at ?? started_at),
  };
}

/** Those whose offers are shown, the newest first. */
export const resultRuns = (db: Database, now: number): ResultRun[] =>
  readRuns(db, now, 'WHERE expires_at > ? ORDER BY finished_at DESC, number DESC', now);

/** What was read and tried lately, the newest first. */
export const runHistory = (db: Database, now: number): ResultRun[] =>
  readRuns(db, now, 'ORDER BY number DESC LIMIT 100');

export const findRun = (db: Database, now: number, id: Id): ResultRun | undefined =>
  readRuns(db, now, 'WHERE id = ?', id)[0];

export const latestRun = (db: Database, now: number): ResultRun | undefined =>
  readRuns(db, now, 'ORDER BY number DESC LIMIT 1')[0];

/** The last crawl of each wholesaler, whatever has come of it. */
export const latestRuns = (db: Database, now: number): Record<string, ResultRun> =>
  Object.fromEntries(
    readRuns(db, now, 'WHERE number IN (SELECT max(number) FROM price_runs GROUP BY supplier, branch) ORDER BY number')
      .filter(isCrawl)
      .map((run) => [run.supplier, run]),
  );

/** A price list comes under its wholesaler's key, too, for a region that the shop has named. */
const isCrawl = ({ supplier, branch }: ResultRun): boolean =>
  branch === null || findWholesaler(supplier)?.branches.includes(branch) === true;

/**
 * The run still being read for this wholesaler and branch, if there is one. In SQL `branch = NULL`
 * is never true, so both sides turn null into an empty text.
 */
export const openRun = (db: Database, now: number, supplier: string, branch: string | null): ResultRun | undefined =>
  readRuns(
    db,
    now,
    `WHERE finished_at IS NULL AND supplier = ? AND coalesce(branch, '') = ?`,
    supplier,
    branch ?? '',
  )[0];
