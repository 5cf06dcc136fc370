import type { LabelProductPage, LabelProductQuery, LabelProductRow } from '../../../contract/label-print';
import type { Id } from '../../../contract/values';
import { services } from '../../core/services';
import { emptyProductList, type ProductList, page } from '../workbench-state/page';
import { isSelected } from '../workbench-state/selection';
import { type LabelProductPages, rowsOf } from './reading';

/** What becomes of the list of products, and of what is chosen in it. */

const foundBy = (rows: readonly LabelProductRow[], query: Id): [string, Id][] =>
  rows.map(({ barcode }) => [barcode, query]);

function listOf(query: LabelProductQuery, pages: LabelProductPages): ProductList {
  const [{ query_id, total }] = pages;
  const rows = rowsOf(pages);
  return {
    ...emptyProductList(),
    rows,
    result: { query_id, total },
    query,
    pages: [...pages],
    queryOf: new Map(foundBy(rows, query_id)),
    loadMode: query.search_mode ?? 'auto',
  };
}

/** Another list, in which nothing is chosen yet. */
export function takeProducts(query: LabelProductQuery, pages: LabelProductPages): void {
  page.products = listOf(query, pages);
  services.clearLabelPreview();
}

/** The barcodes of all rows that get a label. */
const chosenBarcodes = (rows: readonly LabelProductRow[]): string[] =>
  rows.map(({ barcode }) => barcode).filter(isSelected);

/** Of the list before, what is chosen and still needs its label, though a newer list doesn't have it. */
function keptRows(before: ProductList, now: ProductList): LabelProductRow[] {
  const hasWaitingOnly = now.query?.pending_only === true;
  return before.rows.filter(
    (row) => isSelected(row.barcode) && !now.queryOf.has(row.barcode) && !(hasWaitingOnly && row.label_pending),
  );
}

/** The same list, as the shop stands now: what was chosen stays chosen while it is there. */
export function renewProducts(query: LabelProductQuery, pages: LabelProductPages): void {
  const before = page.products;
  const now = listOf(query, pages);
  const kept = keptRows(before, now);
  const rows = kept.length > 0 ? [...now.rows, ...kept] : now.rows;
  for (const { barcode } of kept) now.queryOf.set(barcode, before.queryOf.get(barcode) ?? '');
  // Of "all" a narrow window knows only the first pages.
  const isPartial = before.rows.length < (before.result?.total ?? 0);
  const chosen = chosenBarcodes(isPartial ? now.rows : before.rows);
  const selected = new Set(chosen.filter((barcode) => now.queryOf.has(barcode)));
  page.products = {
    ...now,
    rows,
    result: now.result && { ...now.result, total: now.result.total + kept.length },
    tablePage: before.tablePage,
    selected,
    overrides: new Map([...before.overrides].filter(([barcode]) => selected.has(barcode))),
  };
  if (selected.size !== chosen.length) services.clearLabelPreview();
}

/** What was found by a search joins the list, chosen; what is there already is replaced in its place. */
export function joinProducts(
  found: readonly LabelProductRow[],
  { query_id }: Pick<LabelProductPage, 'query_id'>,
): void {
  const before = page.products;
  const byBarcode = new Map(before.rows.map((row) => [row.barcode, row]));
  for (const row of found) byBarcode.set(row.barcode, row);
  const rows = [...byBarcode.values()];
  const result = { query_id, total: rows.length };
  page.products = {
    ...before,
    rows,
    result,
    pages: [{ ...result, items: rows, next_cursor: null }],
    pageIndex: 0,
    tablePage: 0,
    queryOf: new Map([...before.queryOf, ...foundBy(found, query_id)]),
    selected: new Set([...chosenBarcodes(before.rows), ...found.map(({ barcode }) => barcode)]),
    excluded: new Set(),
    allSelected: false,
    reading: 'not yet',
  };
  services.clearLabelPreview();
}
