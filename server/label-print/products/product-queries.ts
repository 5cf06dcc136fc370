/*
 * Answers product searches page by page and turns a user's choice into barcodes with versions. A
 * first request runs the search once and keeps its product ids; later pages and "select all" go
 * back to that list by its query id. Only the ids are kept, so the rows and versions are read anew
 * each time and show what was saved since. A kept search is looked up by account and store as well
 * as by its id.
 */
import { catalogSearchModes } from '../../../contract/inquiry';
import type { LabelProductPage, LabelSelection } from '../../../contract/label-print';
import type { Id } from '../../../contract/values';
import { conflict, invalidInput } from '../../requests/errors';
import type { Fields } from '../../requests/input';
import { jsonOfPage } from '../../requests/json-reply';
import { type Asked, KeptResults } from '../../requests/kept-results';
import type { StoreAccess } from '../../rights/store-access';
import { newId } from '../ids';
import type { LabelSearch } from './search';

interface FoundProducts extends Asked {
  gids: number[];
}

/** One for both listeners. Each search of an afternoon is one. */
const queries = new KeptResults<FoundProducts>({ ms: 8 * 3_600_000, mostForAccount: 30 });

/** A `LabelProductPage`. Its pages fit together although products are saved meanwhile. */
export async function productPage(access: StoreAccess, query: Fields, now: number): Promise<Uint8Array> {
  // The limit isn't part of the cursor, so a later page may ask for another size.
  const limit = query.optionalWhole('limit', { min: 1, max: 500 }) ?? 50;
  const [queryId, offset] = cursorOf(query) ?? [await newQuery(access, searchOf(query), now), 0];
  const { gids } = requireQuery(access, queryId, now);
  const rows = await access.ask('labelRows', gids.slice(offset, offset + limit));
  // With 120 products, offset 100 and limit 50 the slice holds the last 20; `end` is 150, not
  // below 120, so there is no next cursor.
  const end = offset + limit;
  const rest: Omit<LabelProductPage, 'items'> = {
    query_id: queryId,
    total: gids.length,
    next_cursor: end < gids.length ? `${queryId}.${end}` : null,
  };
  return jsonOfPage(rows, rest);
}

/** The versions are those of this moment: what is previewed next is what the shop sells by now. */
export async function selectedProducts(access: StoreAccess, fields: Fields, now: number): Promise<LabelSelection[]> {
  // Here products deleted since the search drop out silently, while a barcode that was chosen by
  // hand and is gone refuses the whole selection.
  if (fields.flag('select_all')) {
    const { gids } = requireQuery(access, fields.text('query_id'), now);
    return access.ask('labelSelection', { gids });
  }
  const barcodes = [...new Set(fields.texts('selected'))];
  const found = await access.ask('labelSelection', { barcodes });
  const known = new Set(found.map(({ barcode }) => barcode));
  const gone = barcodes.find((barcode) => !known.has(barcode));
  if (gone !== undefined) throw conflict(`商品 ${gone} 已经删除，请重新查询后再选择。`, 'PRODUCT_GONE');
  return found;
}

async function newQuery({ ask, accountId, resourceId }: StoreAccess, search: LabelSearch, now: number): Promise<Id> {
  const id = newId('query');
  // The search is awaited before `keep` runs, so one that fails leaves nothing behind.
  queries.keep(id, { accountId, resourceId, gids: await ask('productsForLabels', search) }, now);
  return id;
}

function requireQuery(access: StoreAccess, id: Id, now: number): FoundProducts {
  const query = queries.find(id, access, now);
  if (!query) throw conflict('查询结果已过期，请重新查询。', 'QUERY_EXPIRED');
  return query;
}

function cursorOf(query: Fields): [queryId: Id, offset: number] | undefined {
  // The pattern allows a single dot, so the split gives exactly an id and an offset: "abc.50"
  // becomes "abc" and 50. Without a cursor both stay empty and a new search begins.
  const [queryId = '', offset = ''] = query.optionalText('cursor', { pattern: /^[\w-]+\.\d{1,9}$/ })?.split('.') ?? [];
  return queryId ? [queryId, Number(offset)] : undefined;
}

const searchOf = (query: Fields): LabelSearch => ({
  text: query.optionalText('query', { max: 200 }) ?? '',
  ...(query.has('search_mode') ? { mode: query.oneOf('search_mode', catalogSearchModes) } : {}),
  from: instantOf(query, 'start_at'),
  until: instantOf(query, 'end_exclusive'),
  waiting: query.flag('pending_only'),
});

function instantOf(query: Fields, name: string): string {
  // In a query "+" stands for a space.
  const at = Date.parse(query.text(name, { max: 40 }).replace(' ', '+'));
  if (Number.isNaN(at)) throw invalidInput('请选择有效日期', name);
  // Brings any offset to UTC: midnight at -03:00 becomes 03:00 of the same day, ending in Z.
  return new Date(at).toISOString();
}
