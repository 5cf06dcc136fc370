import type { CatalogSearchMode } from '../../../contract/inquiry';
import type { LabelProductPage, LabelProductQuery, LabelProductRow } from '../../../contract/label-print';
import { callLabelPrintApi } from '../workbench-state/api';
import { hasWholeList } from '../workbench-state/layout';
import { listFilter } from './filters';

/** Asks the server for products. */

const wideRows = 200;
const narrowRows = 50;

export interface LabelSearch {
  readonly mode: CatalogSearchMode;
  readonly text: string;
}

/** Who looks for something means the whole shop, whatever the list is made of. */
export function listQuery(search?: LabelSearch): LabelProductQuery {
  const isWhole = hasWholeList();
  return {
    ...listFilter(),
    ...(search && { pending_only: false }),
    query: search?.text ?? '',
    cursor: null,
    limit: isWhole ? wideRows : narrowRows,
    // A narrow window leaves it to the server what the text means.
    ...(search && isWhole && { search_mode: search.mode }),
  };
}

export const readPage = (query: LabelProductQuery, cursor: string | null): Promise<LabelProductPage> =>
  callLabelPrintApi('products', { ...query, cursor });

export const rowsOf = (pages: readonly LabelProductPage[]): LabelProductRow[] => pages.flatMap(({ items }) => items);

export type LabelProductPages = [LabelProductPage, ...LabelProductPage[]];

/**
 * The whole list, or the first page of it for a narrow window, which reads the others when they are turned to. Tells how
 * many products there are before each further page.
 */
export async function readProducts(
  query: LabelProductQuery,
  tell: (count: number, total: number) => void = () => {},
): Promise<LabelProductPages> {
  const first = await readPage(query, null);
  const pages: LabelProductPages = [first];
  if (query.limit === narrowRows) return pages;
  const seen = new Set<string>();
  let count = first.items.length;
  for (let cursor = first.next_cursor; cursor !== null; ) {
    if (seen.has(cursor)) throw new Error('分页结果异常，请重新加载');
    seen.add(cursor);
    tell(count, first.total);
    const page = await readPage(query, cursor);
    if (page.query_id !== first.query_id || page.total !== first.total) {
      throw new Error('商品在加载时有变化，请重新加载');
    }
    pages.push(page);
    count += page.items.length;
    cursor = page.next_cursor;
  }
  if (count !== first.total) throw new Error('商品尚未完整加载，请重试');
  return pages;
}
