import type { Fields } from '../requests/input';

export interface ListPage {
  page: number;
  page_size: number;
  offset: number;
}

export function readPage(query: Fields, usualSize: number): ListPage {
  const page = query.optionalWhole('page', { min: 1 }) ?? 1;
  const page_size = query.optionalWhole('page_size', { min: 1, max: 500 }) ?? usualSize;
  return { page, page_size, offset: (page - 1) * page_size };
}

/** How a list can be put in order; the newest comes first among equals, and where nothing else is asked for. */
export function readOrder<Key extends string>(
  query: Fields,
  keys: readonly Key[],
  columns: Readonly<Record<Key, string>>,
  newestFirst: string,
): string {
  if (!query.has('sort_key')) return newestFirst;
  const column = columns[query.oneOf('sort_key', keys)];
  const isDescending = query.has('sort_direction') && query.oneOf('sort_direction', ['asc', 'desc']) === 'desc';
  return `${column} ${isDescending ? 'DESC' : 'ASC'}, ${newestFirst}`;
}
