/*
 * Reads from a query which page of a list is wanted and in what order.
 */
import type { Fields } from '../requests/input';

export interface ListPage {
  page: number;
  page_size: number;
  offset: number;
}

export function readPage(query: Fields, usualSize: number): ListPage {
  const page = query.optionalWhole('page', { min: 1 }) ?? 1;
  const page_size = query.optionalWhole('page_size', { min: 1, max: 500 }) ?? usualSize;
  // Pages count from 1: page 3 of 20 skips 40 rows.
  return { page, page_size, offset: (page - 1) * page_size };
}

/** What is asked for besides the newest first, which holds among equals. */
export interface ListOrder<Column> {
  column: Column;
  isDescending: boolean;
}

export function readOrder<Key extends string, Column>(
  query: Fields,
  keys: readonly Key[],
  columns: Readonly<Record<Key, Column>>,
): ListOrder<Column> | undefined {
  // Without a sort key there is no order, and a direction sent alone has no effect.
  if (!query.has('sort_key')) return undefined;
  const column = columns[query.oneOf('sort_key', keys)];
  // Ascending unless 'desc' is sent.
  const isDescending = query.has('sort_direction') && query.oneOf('sort_direction', ['asc', 'desc']) === 'desc';
  return { column, isDescending };
}
