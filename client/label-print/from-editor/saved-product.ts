/*
 * Turns a barcode from the editor into the exact product and version that a label is to show. If
 * the save names both, the item is built from them without a request; otherwise the product list
 * is read page by page, the product's number is compared, and a selection on the server supplies
 * the version. The guard runs after each answer, so a search for a page or save that no longer
 * counts ends there. The computer's way uses the query, search and comparison by themselves.
 */
import type { LabelProductPage, LabelProductQuery, PrintItem } from '../../../contract/label-print';
import { shopMidnight } from '../../ui/dates/buenos-aires-time';
import { labelToday } from '../picker/filters';
import { readPage } from '../picker/reading';
import type { EditorPrintOptions } from '../services';
import { callLabelPrintApi } from '../workbench-state/api';
import { nextDay } from '../workbench-state/fields';
import type { Guard } from './guard';

const beforeAllShops = '1753-01-01';
const productChanged = '商品在保存后又有变化，没有打印。请到打印里核对后补打。';
const notFound = '没有找到已保存商品的价签。请到打印里核对后补打。';

/** Where the label of a product that was saved just now, or at any time, stands. */
export function savedProductQuery(
  barcode: string,
  { pendingOnly = false, fromAnyDay = false }: { pendingOnly?: boolean; fromAnyDay?: boolean } = {},
): LabelProductQuery {
  // The end is exclusive: tomorrow's midnight takes in all of today. The start is today's midnight
  // unless any day will do.
  return {
    start_at: shopMidnight(fromAnyDay ? beforeAllShops : labelToday()),
    end_exclusive: shopMidnight(nextDay(labelToday())),
    pending_only: pendingOnly,
    query: barcode,
    cursor: null,
    limit: 200,
  };
}

/** The page of the answer that has the product; null when none has. */
export async function findSavedProduct(query: LabelProductQuery, guard: Guard): Promise<LabelProductPage | null> {
  // Goes on until a page has exactly this barcode or no cursor is left. The whole page is returned
  // because its query_id is needed for the selection.
  for (let cursor: string | null = null; ; ) {
    const page: LabelProductPage = await readPage(query, cursor);
    guard();
    if (page.items.some(({ barcode }) => barcode === query.query)) return page;
    cursor = page.next_cursor;
    if (cursor === null) return null;
  }
}

/**
 * Without an expected number, whatever product has the barcode is accepted.
 */
export function requireSameProduct(found: LabelProductPage, barcode: string, expectedGid?: number): number {
  const gid = found.items.find((row) => row.barcode === barcode)?.gid;
  if (gid === undefined || (expectedGid !== undefined && expectedGid !== gid)) throw new Error(productChanged);
  return gid;
}

const isVersion = (text: unknown): text is string => typeof text === 'string' && text.length > 0 && text.length <= 200;

/**
 * Zero, negative numbers and fractions fail and lead to a lookup. They aren't forgotten there: the
 * number found still has to equal the expected one.
 */
const isGid = (gid: unknown): gid is number => Number.isSafeInteger(gid) && Number(gid) > 0;

/** The label of exactly what was saved. Where the save says which version that is, nothing is asked. */
export async function savedItem(barcode: string, options: EditorPrintOptions, guard: Guard): Promise<PrintItem> {
  const { savedProductVersion, expectedGid, pendingHistory = false } = options;
  if (isVersion(savedProductVersion) && isGid(expectedGid)) {
    return { barcode, gid: expectedGid, expected_version: savedProductVersion, copies: 1 };
  }
  const found = await findSavedProduct(savedProductQuery(barcode, { fromAnyDay: pendingHistory }), guard);
  if (!found) throw new Error(notFound);
  const gid = requireSameProduct(found, barcode, expectedGid);
  const request = { query_id: found.query_id, selected: [barcode], select_all: false };
  const { items } = await callLabelPrintApi('selection', request);
  guard();
  const [item, another] = items;
  // Exactly one item, with the same barcode and number, or the product changed between the two
  // requests.
  if (!item || another || item.barcode !== barcode || item.gid !== gid) throw new Error(productChanged);
  return { barcode, gid, expected_version: item.expected_version, copies: 1 };
}
