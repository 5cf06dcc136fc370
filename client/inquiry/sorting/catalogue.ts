import type { InquiryRow } from '../../../contract/inquiry';
import {
  cellComparison,
  decisiveValue,
  ownField,
  type RowReader,
  rowComparison,
  sortedInquiryRows,
  type Weighed,
  weigh,
} from '../../ui/columns/row-order';
import { filledInLater } from '../filled-in-later';
import type { InquiryColumn, InquirySort } from '../services';
import { searchTextsInSteps } from './filter';
import { finish, mappedInSteps, type Steps, sortedInSteps, workInTurns, workWhenIdle } from './steps';

/**
 * The order of a whole catalogue, worked out once for each column: what a search finds among tens of thousands of products
 * then stands in order without a comparison. An order outlasts a catalogue that is read anew; the few products whose cell
 * has changed since are put in their places one by one.
 */

const fewStrangers = 50;
/** One for each column that was shown: forgetting the one in use would hold up the next search. */
const orders = new Map<string, ColumnOrder>();

class ColumnOrder {
  readonly #sort: InquirySort;
  // Of the product at each place of the catalogue: its record, what its cell says, and where it stands in the column.
  #rows: InquiryRow[] = [];
  #cells: unknown[] = [];
  #seats = new Uint32Array(0);
  /** The seats from the top of the descending column to its end. */
  #descending = new Uint32Array(0);

  constructor({ key, type }: InquirySort) {
    this.#sort = { key, type, direction: 'asc' };
  }

  get type(): string {
    return this.#sort.type;
  }

  *learning(catalogue: readonly InquiryRow[], read: RowReader): Steps {
    const rows = [...catalogue];
    const weighed = yield* mappedInSteps(rows, (row, place) => ({ place, ...weigh(row, this.#sort, read) }));
    const column = yield* sortedInSteps(weighed, rowComparison(this.#sort));
    const descending = turnedRound(column, this.#sort.type);
    yield;
    this.#rows = rows;
    this.#cells = rows.map((row) => decisiveValue(row, this.#sort, read));
    this.#seats = new Uint32Array(rows.length);
    for (const [seat, { place }] of column.entries()) this.#seats[place] = seat;
    this.#descending = descending;
  }

  /** Null when too many of the rows are new to it. */
  sorted(
    catalogue: readonly InquiryRow[],
    found: readonly InquiryRow[],
    sort: InquirySort,
    read: RowReader,
  ): InquiryRow[] | null {
    const { taken, strangers } = this.#seat(catalogue, found, read);
    if (strangers.length > fewStrangers) return null;
    const ordered = this.#fromTheTop(taken, found, sort.direction);
    for (const stranger of strangers) insertInOrder(ordered, stranger, sort, read);
    return ordered;
  }

  /** Learning takes long, so it is done before it must be done. */
  isOutdated(catalogue: readonly InquiryRow[], read: RowReader): boolean {
    return this.#seat(catalogue, catalogue, read).strangers.length > fewStrangers / 2;
  }

  #seat(catalogue: readonly InquiryRow[], found: readonly InquiryRow[], read: RowReader) {
    const [seats, rows] = [this.#seats, this.#rows];
    const isFixed = !filledInLater.some((field) => field === this.#sort.key);
    /** Which of the found rows sits there, counted from 1. */
    const taken = new Uint32Array(seats.length);
    const strangers: InquiryRow[] = [];
    let next = 0;
    for (let index = 0; index < found.length && strangers.length <= fewStrangers; index++) {
      const row = found[index];
      if (row === undefined) continue;
      // What was found stands in the order of the catalogue.
      let place = next;
      while (place < catalogue.length && catalogue[place] !== row) place++;
      if (place < catalogue.length) next = place + 1;
      if ((isFixed && rows[place] === row) || this.#knows(row, place, read)) taken[seats[place] ?? 0] = index + 1;
      else strangers.push(row);
    }
    return { taken, strangers };
  }

  /** Whether the record says what the one at its place said, perhaps in an earlier reading of the catalogue. */
  #knows(row: InquiryRow, place: number, read: RowReader): boolean {
    const isSame =
      this.#rows[place]?.barcode === row.barcode && this.#cells[place] === decisiveValue(row, this.#sort, read);
    if (isSame) this.#rows[place] = row;
    return isSame;
  }

  #fromTheTop(taken: Uint32Array, found: readonly InquiryRow[], direction: InquirySort['direction']): InquiryRow[] {
    const descending = this.#descending;
    // Of its full length from the start: a list that grows is several times slower.
    const rows = new Array<InquiryRow>(found.length);
    let count = 0;
    for (let step = 0; step < taken.length; step++) {
      const seat = direction === 'desc' ? (descending[step] ?? 0) : step;
      const index = taken[seat] ?? 0;
      const row = index > 0 ? found[index - 1] : undefined;
      if (row !== undefined) rows[count++] = row;
    }
    rows.length = count;
    return rows;
  }
}

/** The last of the equal cells come first, each in their own order; the empty cells stay at the end. */
function turnedRound(column: readonly Weighed[], type: string): Uint32Array<ArrayBuffer> {
  const compare = cellComparison(type);
  const seats = new Uint32Array(column.length);
  const filled = column.findLastIndex(({ value }) => value !== null) + 1;
  let next = 0;
  for (let end = filled; end > 0; ) {
    const last = column[end - 1];
    let start = end - 1;
    for (let before = column[start - 1]; last && before && compare(before, last) === 0; before = column[start - 1])
      start--;
    for (let seat = start; seat < end; seat++) seats[next++] = seat;
    end = start;
  }
  for (let seat = filled; seat < column.length; seat++) seats[next++] = seat;
  return seats;
}

function insertInOrder(rows: InquiryRow[], row: InquiryRow, sort: InquirySort, read: RowReader): void {
  const compare = rowComparison(sort);
  const added = weigh(row, sort, read);
  let [low, high] = [0, rows.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    const other = rows[middle];
    if (other && compare(weigh(other, sort, read), added) <= 0) low = middle + 1;
    else high = middle;
  }
  rows.splice(low, 0, row);
}

function orderOf(sort: InquirySort): ColumnOrder {
  const kept = orders.get(sort.key);
  if (kept?.type === sort.type) return kept;
  const order = new ColumnOrder(sort);
  orders.set(sort.key, order);
  return order;
}

/** As `sortedInquiryRows`, for rows that were found in a whole catalogue and stand in its order. */
export function sortedCatalogueRows(
  catalogue: readonly InquiryRow[],
  found: readonly InquiryRow[],
  sort: InquirySort,
  read: RowReader = ownField,
): InquiryRow[] {
  const order = orderOf(sort);
  const known = order.sorted(catalogue, found, sort, read);
  if (known) return known;
  // Otherwise the rows themselves don't come from the catalogue.
  if (order.isOutdated(catalogue, read)) finish(order.learning(catalogue, read));
  return order.sorted(catalogue, found, sort, read) ?? sortedInquiryRows(found, sort, read);
}

let prepared: readonly InquiryRow[] = [];

/** Makes ready, in quiet moments, what the first search in a catalogue and the first press on a head will need. */
export function prepareCatalogue(
  catalogue: readonly InquiryRow[],
  columns: readonly InquiryColumn[],
  read: RowReader,
): void {
  if (prepared === catalogue) return;
  prepared = catalogue;
  workWhenIdle(
    preparation(
      catalogue,
      columns.filter(({ visible }) => visible),
      read,
    ),
  );
}

/** Makes ready, before a new catalogue is shown, what its first search and its order need. */
export async function readyCatalogue(
  catalogue: readonly InquiryRow[],
  sort: InquirySort,
  read: RowReader,
): Promise<void> {
  const order = orderOf(sort);
  if (order.isOutdated(catalogue, read)) await workInTurns(order.learning(catalogue, read));
  await workInTurns(searchTextsInSteps(catalogue));
}

function* preparation(catalogue: readonly InquiryRow[], columns: readonly InquiryColumn[], read: RowReader): Steps {
  yield* searchTextsInSteps(catalogue);
  for (const { key, type } of columns) {
    const order = orderOf({ key, type, direction: 'asc' });
    if (order.isOutdated(catalogue, read)) yield* order.learning(catalogue, read);
    yield;
  }
}
