import type { InquiryRow } from '../../contract/inquiry';
import type { PurchaseResultRow } from '../../contract/purchase';
import { isRecord } from '../core/json-record';
import type { InquirySort } from './services';

/** What a cell is worth when a table is put in order. */

/** Rows of the product table, and of the developers' table of supplier prices. */
export type SortedRow = InquiryRow | PurchaseResultRow;
export type SortValue = number | string | null;
/** What a row shows in a column; some columns have values that aren't the row's own. */
export type RowReader = (row: SortedRow, key: string) => unknown;

/** Finds equal texts whatever their case and accents, and puts 2 before 10. */
export const inquiryTextCollator = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });
/** Codes are compared sign by sign: 10 stands before 9. */
const inquiryBarcodeCollator = new Intl.Collator(undefined, { numeric: false, sensitivity: 'variant' });

export function compareMarketBarcode(one: unknown, other: unknown): number {
  return inquiryBarcodeCollator.compare(String(one ?? ''), String(other ?? ''));
}

export const ownField: RowReader = (row, key) => (isRecord(row) ? row[key] : undefined);

export const supplierRowCodes = (row: PurchaseResultRow): string =>
  [row.display_code, row.ean].filter(Boolean).join(' · ') || row.match_barcode || row.database_barcode || '';

export function supplierStockLabel(row: PurchaseResultRow): string {
  if (row.in_stock) return '有货';
  return row.stock_unknown ? '库存未知' : '缺货';
}

export const supplierBranches = (row: PurchaseResultRow): string =>
  (row.branches ?? []).map(({ name, account }) => `${name} ${account}`.trim()).join(' ');

const isSupplierRow = (row: SortedRow): row is PurchaseResultRow => 'match_barcode' in row;

function shownValue(row: SortedRow, key: string, read: RowReader): unknown {
  if (!isSupplierRow(row)) return read(row, key);
  if (key === 'identifier') return supplierRowCodes(row);
  if (key === 'stock_label') return supplierStockLabel(row);
  return key === 'branch' ? supplierBranches(row) : ownField(row, key);
}

const thousandfold = new Set(['KG', 'L']);

/** "1,5 KG" is 1500 grams, "250 CC" 250 millilitres; a text without a number stays one. */
function quantityOf(value: unknown): number | string {
  const text = String(value).toUpperCase().replaceAll(',', '.');
  const found = /(\d+(?:\.\d+)?)\s*(KG|G|L|ML|CC)?/.exec(text);
  return found ? Number(found[1]) * (thousandfold.has(found[2] ?? '') ? 1000 : 1) : text;
}

const finite = (value: number): number | null => (Number.isFinite(value) ? value : null);

/** Null for an empty cell; also for a number or a date that can't be read. */
export function inquiryRowValue(row: SortedRow, key: string, type: string, read: RowReader = ownField): SortValue {
  const value = shownValue(row, key, read);
  if (value === undefined || value === null || value === '') return null;
  if (type === 'number') return finite(Number(value));
  if (type === 'date') return finite(Date.parse(String(value)));
  return type === 'spec' ? quantityOf(value) : String(value);
}

/** Puts two cells that are both filled in ascending order. */
export function compareSortValues(one: string | number, other: string | number, type: string): number {
  if (typeof one === 'number' && typeof other === 'number') return one - other;
  return (type === 'barcode' ? inquiryBarcodeCollator : inquiryTextCollator).compare(String(one), String(other));
}

const numberOf = (row: SortedRow): number => Number(ownField(row, 'source_row') ?? 0);

/** The order of rows that are equal otherwise; the same in both directions. */
export function stableInquiryTie(one: SortedRow, other: SortedRow): number {
  const codes = compareMarketBarcode(ownField(one, 'barcode'), ownField(other, 'barcode'));
  return codes || numberOf(one) - numberOf(other);
}

interface Weighed<Row> {
  readonly row: Row;
  readonly value: SortValue;
  /** What the cell says, for quantities that are equal. */
  readonly text: string;
}

function weighed<Row extends SortedRow>(row: Row, { key, type }: InquirySort, read: RowReader): Weighed<Row> {
  const text = type === 'spec' ? String(read(row, key) ?? '') : '';
  return { row, value: inquiryRowValue(row, key, type, read), text };
}

/** Ascending, with empty cells last; 0 for rows that only their barcodes tell apart. */
function compareWeighed(one: Weighed<SortedRow>, other: Weighed<SortedRow>, type: string): number {
  if (one.value === null || other.value === null) return Number(one.value === null) - Number(other.value === null);
  return compareSortValues(one.value, other.value, type) || inquiryTextCollator.compare(one.text, other.text);
}

function inOrder(one: Weighed<SortedRow>, other: Weighed<SortedRow>, { type, direction }: InquirySort): number {
  const difference = compareWeighed(one, other, type);
  const isReversed = direction === 'desc' && one.value !== null && other.value !== null;
  return (isReversed ? -difference : difference) || stableInquiryTie(one.row, other.row);
}

/** A new list; rows with an empty cell stand last in both directions. */
export function sortedInquiryRows<Row extends SortedRow>(
  rows: readonly Row[],
  sort: InquirySort | null | undefined,
  read: RowReader = ownField,
): Row[] {
  if (!sort?.key) return [...rows];
  return rows
    .map((row) => weighed(row, sort, read))
    .sort((one, other) => inOrder(one, other, sort))
    .map(({ row }) => row);
}

/** Puts a row into a list that is already in order. */
export function insertInOrder<Row extends SortedRow>(
  rows: Row[],
  row: Row,
  sort: InquirySort,
  read: RowReader = ownField,
): void {
  const added = weighed(row, sort, read);
  let [low, high] = [0, rows.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    const other = rows[middle];
    if (other && inOrder(weighed(other, sort, read), added, sort) <= 0) low = middle + 1;
    else high = middle;
  }
  rows.splice(low, 0, row);
}

/**
 * Of a list in ascending order: the places where each run of equal cells begins, and last of all the place of the first
 * empty cell.
 */
export function equalRuns(rows: readonly SortedRow[], sort: InquirySort, read: RowReader = ownField): number[] {
  const starts: number[] = [];
  let before: Weighed<SortedRow> | null = null;
  for (const [place, row] of rows.entries()) {
    const next = weighed(row, sort, read);
    if (next.value === null) return [...starts, place];
    if (!before || compareWeighed(before, next, sort.type) !== 0) starts.push(place);
    before = next;
  }
  return [...starts, rows.length];
}
