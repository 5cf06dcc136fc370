import { isRecord } from '../../core/json-record';
import { isMissing } from '../../core/values/missing-value';

/** How a table of products is put in order by one of its columns. */

export interface RowOrder {
  readonly key: string;
  readonly type: string;
  readonly direction: 'asc' | 'desc';
}

export type SortValue = number | string | null;
/** What a row shows in a column; some columns have values that aren't the row's own. */
export type RowReader<Row = object> = (row: Row, key: string) => unknown;

/** Finds equal texts whatever their case and accents, and puts 2 before 10. */
export const inquiryTextCollator = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });
/** Codes are compared sign by sign: 10 stands before 9. */
const inquiryBarcodeCollator = new Intl.Collator(undefined, { numeric: false, sensitivity: 'variant' });

export const ownField: RowReader = (row, key) => (isRecord(row) ? row[key] : undefined);

const thousandfold = new Set(['KG', 'L']);

const unitOf = (row: object): string => String(ownField(row, 'unit') ?? '').toUpperCase();

/**
 * "1,5 KG" is 1500 grams, "250 CC" 250 millilitres; a text without a number stays one. A number alone counts in the
 * product's unit.
 */
function quantityOf(value: unknown, unit: string): number | string {
  const text = String(value).toUpperCase().replaceAll(',', '.');
  const found = /(\d+(?:\.\d+)?)\s*(KG|G|L|ML|CC)?/.exec(text);
  return found ? Number(found[1]) * (thousandfold.has(found[2] ?? unit) ? 1000 : 1) : text;
}

const finite = (value: number): number | null => (Number.isFinite(value) ? value : null);

/** What a cell is worth. Null for an empty one; also for a number or a date that can't be read. */
export function inquiryRowValue<Row extends object>(
  row: Row,
  key: string,
  type: string,
  read: RowReader<Row> = ownField,
): SortValue {
  const value = read(row, key);
  if (isMissing(value)) return null;
  if (type === 'number') return finite(Number(value));
  if (type === 'date') return finite(Date.parse(String(value)));
  return type === 'spec' ? quantityOf(value, unitOf(row)) : String(value);
}

/** All of a row that decides about its place in a column. */
export function decisiveValue(row: object, { key, type }: RowOrder, read: RowReader): unknown {
  const value = read(row, key);
  return type === 'spec' ? `${value ?? ''} ${unitOf(row)}` : value;
}

const numberOf = (row: object): number => Number(ownField(row, 'source_row') ?? 0);

function compareMarketBarcode(one: unknown, other: unknown): number {
  return inquiryBarcodeCollator.compare(String(one ?? ''), String(other ?? ''));
}

/** The order of rows that are equal otherwise; the same in both directions. */
function stableInquiryTie(one: object, other: object): number {
  const codes = compareMarketBarcode(ownField(one, 'barcode'), ownField(other, 'barcode'));
  return codes || numberOf(one) - numberOf(other);
}

/** A row and what its cell is worth, worked out once for each sort. */
export interface Weighed<Row = object> {
  readonly row: Row;
  readonly value: SortValue;
  /** What the cell says, for quantities that are equal. */
  readonly text: string;
}

export type Comparison = (one: Weighed, other: Weighed) => number;

export function weigh<Row extends object>(
  row: Row,
  { key, type }: RowOrder,
  read: RowReader<Row> = ownField,
): Weighed<Row> {
  const text = type === 'spec' ? String(read(row, key) ?? '') : '';
  return { row, value: inquiryRowValue(row, key, type, read), text };
}

/** Ascending, with empty cells last; 0 for cells that are worth the same. */
export function cellComparison(type: string): Comparison {
  const { compare } = type === 'barcode' ? inquiryBarcodeCollator : inquiryTextCollator;
  return ({ value: one, text }, { value: other, text: otherText }) => {
    if (typeof one === 'number' && typeof other === 'number' && one !== other) return one - other;
    if (one === null || other === null) return Number(one === null) - Number(other === null);
    const difference = one === other ? 0 : compare(String(one), String(other));
    return difference || (text === otherText ? 0 : inquiryTextCollator.compare(text, otherText));
  };
}

export function rowComparison({ type, direction }: RowOrder): Comparison {
  const compare = cellComparison(type);
  return (one, other) => {
    const difference = compare(one, other);
    const isReversed = direction === 'desc' && one.value !== null && other.value !== null;
    return (isReversed ? -difference : difference) || stableInquiryTie(one.row, other.row);
  };
}

/** A new list; rows with an empty cell stand last in both directions. */
export function sortedInquiryRows<Row extends object>(
  rows: readonly Row[],
  order: RowOrder | null | undefined,
  read: RowReader<Row> = ownField,
): Row[] {
  if (!order?.key) return [...rows];
  return rows
    .map((row) => weigh(row, order, read))
    .sort(rowComparison(order))
    .map(({ row }) => row);
}
