import type { InquiryRow } from '../../contract/inquiry';
import { equalRuns, insertInOrder, ownField, type RowReader, sortedInquiryRows } from './row-values';
import type { InquirySort } from './services';

/**
 * The order of a whole catalogue, worked out once for each column: what a search finds among tens of thousands of products
 * then stands in order without a comparison. Products are known by their barcodes, so an order outlasts a catalogue that is
 * read anew. The few whose cell has changed since are put in their places one by one.
 */

const fewStrangers = 50;
const keptOrders = 8;
const orders = new Map<string, ColumnOrder>();

class ColumnOrder {
  readonly #sort: InquirySort;
  /** Where each product stands in the ascending column. */
  readonly #places = new Map<string, number>();
  /** What the cell at each place says. */
  #cells: unknown[] = [];
  /** The places from the top of the descending column to its end. */
  #descending = new Uint32Array();

  constructor({ key, type }: InquirySort) {
    this.#sort = { key, type, direction: 'asc' };
  }

  learn(catalogue: readonly InquiryRow[], read: RowReader): void {
    const { placed, strangers } = this.#place(catalogue, read, 'asc');
    // What is nearly in order is sorted in no time.
    const rows = sortedInquiryRows([...placed, ...strangers], this.#sort, read);
    this.#places.clear();
    for (const [place, row] of rows.entries()) this.#places.set(row.barcode, place);
    this.#cells = rows.map((row) => read(row, this.#sort.key));
    this.#descending = turnedRound(equalRuns(rows, this.#sort, read), rows.length);
  }

  /** Null when too many of the rows are new to it. */
  sorted(rows: readonly InquiryRow[], sort: InquirySort, read: RowReader): InquiryRow[] | null {
    const { placed, strangers } = this.#place(rows, read, sort.direction);
    if (strangers.length > fewStrangers) return null;
    for (const stranger of strangers) insertInOrder(placed, stranger, sort, read);
    return placed;
  }

  #place(rows: readonly InquiryRow[], read: RowReader, direction: InquirySort['direction']) {
    const { key } = this.#sort;
    const strangers: InquiryRow[] = [];
    /** Which row stands at each place, counted from 1. */
    const standing = new Uint32Array(this.#cells.length);
    for (let index = 0; index < rows.length; index++) {
      const row = rows[index];
      if (!row) continue;
      const place = this.#places.get(row.barcode);
      if (place === undefined || standing[place] !== 0 || this.#cells[place] !== read(row, key)) strangers.push(row);
      else standing[place] = index + 1;
    }
    const placed: InquiryRow[] = [];
    for (let step = 0; step < standing.length; step++) {
      const place = direction === 'desc' ? (this.#descending[step] ?? 0) : step;
      const row = rows[(standing[place] ?? 0) - 1];
      if (row) placed.push(row);
    }
    return { placed, strangers };
  }
}

/** The last run of equal cells comes first, each in its own order; the empty cells stay at the end. */
function turnedRound(runs: readonly number[], count: number): Uint32Array {
  const places = new Uint32Array(count);
  let next = 0;
  const add = (from: number, to: number): void => {
    for (let place = from; place < to; place++) places[next++] = place;
  };
  for (let run = runs.length - 2; run >= 0; run--) add(runs[run] ?? 0, runs[run + 1] ?? 0);
  add(runs.at(-1) ?? 0, count);
  return places;
}

function orderOf(sort: InquirySort): ColumnOrder {
  const name = `${sort.key} ${sort.type}`;
  const order = orders.get(name) ?? new ColumnOrder(sort);
  // The column in use is the last to be forgotten.
  orders.delete(name);
  orders.set(name, order);
  const [oldest] = orders.keys();
  if (orders.size > keptOrders && oldest !== undefined) orders.delete(oldest);
  return order;
}

/** As `sortedInquiryRows`, for rows that were found in a whole catalogue. */
export function sortedCatalogueRows(
  catalogue: readonly InquiryRow[],
  found: readonly InquiryRow[],
  sort: InquirySort,
  read: RowReader = ownField,
): InquiryRow[] {
  const order = orderOf(sort);
  const known = order.sorted(found, sort, read);
  if (known) return known;
  order.learn(catalogue, read);
  return order.sorted(found, sort, read) ?? sortedInquiryRows(found, sort, read);
}
