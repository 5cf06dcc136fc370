/*
 * Answers the page's reads from the copy on the device while there is no connection.
 * `cachedAnswer` chooses by the path of the address, and throws for a path that it doesn't know
 * and for a user, account or dashboard that is missing or belongs to someone else. It neither
 * sorts the runs nor drops expired ones: the first run is taken for the latest, so the caller
 * prepares the list, for which `unexpiredRuns` and `newestFirst` are here.
 */
import { corePaths } from '../../../contract/core';
import { databasePaths } from '../../../contract/database';
import { type PurchaseResultRow, purchasePaths, type ResultRun } from '../../../contract/purchase';
import type { CachedRun, MetaRecords, OfflineUser } from './local-database';
import { isSameUser, offlineUser } from './offline-user';

/** What the device holds, read at once. */
interface DeviceCopy {
  user: OfflineUser | null;
  dashboard?: MetaRecords['dashboard'];
  account?: OfflineUser;
  /** Newest first. */
  runs: CachedRun[];
}

/** Runs that may still be shown; one without a readable end may not. */
export function unexpiredRuns(runs: CachedRun[], now: number): CachedRun[] {
  // An unreadable date parses to `NaN`, and `NaN > now` is false, so such a run drops out. One
  // that expires exactly at `now` does too.
  return runs.filter((run) => Date.parse(run.expires_at) > now);
}

export function newestFirst(runs: CachedRun[]): CachedRun[] {
  // A run that hasn't finished is placed by its start; an unreadable time counts as 0 and goes
  // last.
  const time = (run: CachedRun): number => Date.parse(run.finished_at || run.started_at) || 0;
  // `sort` works in place, so a copy keeps the caller's list as it was.
  return [...runs].sort((a, b) => time(b) - time(a));
}

/** The answer to a read while the page is offline. */
export function cachedAnswer(address: string, copy: DeviceCopy, origin: string): unknown {
  // The origin serves as the base for relative addresses; an absolute address keeps its own, and
  // only path and query are used.
  const { pathname, searchParams } = new URL(address, origin);
  switch (pathname) {
    case corePaths.me:
      if (!copy.user) throw new Error('没有离线账号资料，请先联网登录');
      return copy.user;
    case databasePaths.dashboard:
      return cachedDashboard(copy);
    case corePaths.account:
      if (!copy.account || !isSameUser(copy.account, copy.user)) throw new Error('没有本账号的离线资料，请联网后重试');
      return offlineUser(copy.account);
    case purchasePaths.resultRuns:
      return copy.runs.map(withoutContents);
    case purchasePaths.results:
      return cachedResults(copy.runs, searchParams);
    case purchasePaths.promotionCombos:
      return copy.runs.find((run) => run.id === searchParams.get('run_id'))?.combos ?? [];
    case purchasePaths.priceSearch:
      return cachedPriceSearch(copy.runs, searchParams.get('q'));
    case databasePaths.networkInfo:
      return { public_url: origin, local_url: '', offline: true };
    default:
      throw new Error('此内容没有离线资料，请恢复连接后重试');
  }
}

function cachedDashboard({ dashboard, user, runs }: DeviceCopy): unknown {
  if (!dashboard) throw new Error('没有离线缓存，请先联网登录并完成同步');
  if (!isSameUser(dashboard.current_user, user)) throw new Error('离线账号资料不一致，请重新连接后登录');
  const counts: Record<string, number> = {};
  // Counted from the latest run alone: rows with the statuses `a`, `b`, `a` give `{ a: 2, b: 1 }`,
  // and no run gives an empty object.
  for (const { result_status: status } of runs[0]?.rows ?? []) counts[status] = (counts[status] ?? 0) + 1;
  return { ...dashboard, current_user: offlineUser(dashboard.current_user), latest_run: runs[0] ?? null, counts };
}

function withoutContents({ rows: _rows, combos: _combos, cached_at: _cachedAt, ...run }: CachedRun): ResultRun {
  return run;
}

function cachedResults(runs: CachedRun[], query: URLSearchParams): PurchaseResultRow[] {
  const runId = query.get('run_id');
  // An unknown `run_id` leads to an empty list and not to the latest run, which stands in only
  // when no id is given.
  const run = runId ? runs.find(({ id }) => id === runId) : runs[0];
  const status = query.get('status');
  const offset = Number(query.get('offset')) || 0;
  // Zero counts as missing, so `limit=0` gives 500 rows. Offset and limit apply after the filters:
  // `offset=500` without a limit returns the matches 500 to 999, counted from 0.
  const limit = Number(query.get('limit')) || 500;
  return (run?.rows ?? [])
    .filter((row) => !status || row.result_status === status)
    .filter(matching(query.get('q')))
    .slice(offset, offset + limit);
}

/**
 * The limit of 200 covers all runs together, so matches from the first runs in the list take
 * precedence. A product found in several runs appears once for each.
 */
function cachedPriceSearch(runs: CachedRun[], search: string | null): PurchaseResultRow[] {
  return runs
    .flatMap(({ rows }) => rows.filter(matching(search)))
    .slice(0, 200)
    .map((row) => ({ ...row, identifiers: row.identifiers ?? [], database_barcode: row.database_barcode ?? '' }));
}

/**
 * The fields are joined by spaces into one lower-case text, so a search may span two neighbours:
 * code `A12` and EAN `789` are found by `a12 789`.
 */
function matching(search: string | null): (row: PurchaseResultRow) => boolean {
  const wanted = (search ?? '').toLocaleLowerCase();
  return (row) =>
    [
      row.specification,
      row.display_code,
      row.ean,
      row.supplier_name,
      row.database_name,
      row.match_barcode,
      ...(row.identifiers ?? []),
    ]
      .filter(Boolean)
      .join(' ')
      .toLocaleLowerCase()
      .includes(wanted);
}
