import type { Database } from 'better-sqlite3';
import type { Conditions } from '../store/conditions';
import type { Sql } from './chosen-sales';
import type { ListOrder } from './pages';

/** What a list is put in order by: of a row, and the least and the most of it in a group of rows. */
export interface SortColumn {
  row: string;
  least: string;
  most: string;
}

/** The same for all rows of a group. */
export const ofGroup = (value: string): SortColumn => ({ row: value, least: value, most: value });

interface Groups {
  /** A table of sums, with one row a group. */
  table: string;
  time: 'day' | 'month';
  /** The groups of which every row is in the list. */
  whole: Conditions;
}

/**
 * The first 50 rows of a list stand in the groups whose own first rows come first: no other group has a row that would
 * stand before all of those. So nobody has to look at two million rows. Answers a condition on the groups, also on those
 * that are only partly in the list; undefined when there are too few groups to leave any out.
 */
export function groupsOfFirst(
  db: Database,
  { table, time, whole }: Groups,
  { column, isDescending }: ListOrder<SortColumn>,
  rows: number,
): Sql | undefined {
  const first = isDescending ? column.most : column.least;
  const last = db
    .prepare<unknown[], { first: string | number; time: string }>(
      `SELECT ${first} AS first, ${time} AS time FROM ${table} ${whole.sql}
       ORDER BY 1 ${isDescending ? 'DESC' : 'ASC'}, 2 DESC LIMIT 1 OFFSET ?`,
    )
    .get(...whole.values, rows - 1);
  return (
    last && {
      sql: `${first} ${isDescending ? '>' : '<'} ? OR (${first} = ? AND ${time} >= ?)`,
      values: [last.first, last.first, last.time],
    }
  );
}

/** The newest come first among equals, and where nothing else is asked for. */
export const orderedBy = (order: ListOrder<SortColumn> | undefined, newestFirst: string): string =>
  order ? `${order.column.row} ${order.isDescending ? 'DESC' : 'ASC'}, ${newestFirst}` : newestFirst;
