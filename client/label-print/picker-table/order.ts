/*
 * Holds the order in which products are listed and sorts them by it. The table's heads and the
 * phone's sort keys change that order, and the list asks for its rows here before it cuts a page
 * from them. The order is shared by both and lasts as long as the page is loaded.
 */
import type { LabelProductRow } from '../../../contract/label-print';
import { type RowOrder, sortedInquiryRows } from '../../ui/columns/row-order';
import { type LabelColumnKey, labelPrintColumns } from './columns';

interface LabelSort {
  readonly key: LabelColumnKey;
  readonly direction: RowOrder['direction'];
}

/** The newest change first. */
let sort: LabelSort = { key: 'source_updated_at', direction: 'desc' };

export const labelSort = (): LabelSort => sort;

/** The same column again turns the order round. */
export function sortLabelsBy(key: LabelColumnKey): void {
  // Another column starts upwards; the same one goes from asc to desc and back to asc.
  const isTurned = sort.key === key && sort.direction === 'asc';
  sort = { key, direction: isTurned ? 'desc' : 'asc' };
}

function sortLabelRows(rows: readonly LabelProductRow[], { key, direction }: LabelSort): LabelProductRow[] {
  // The status is a yes or no, which is compared as a number.
  const type = labelPrintColumns.find((column) => column.key === key)?.type ?? 'text';
  return sortedInquiryRows(rows, { key, direction, type: type === 'status' ? 'number' : type });
}

let sorted: { rows: readonly LabelProductRow[]; by: LabelSort; result: LabelProductRow[] } | null = null;

/** In the order of the table's heads; worked out once for each list. */
export function rowsInOrder(rows: readonly LabelProductRow[]): readonly LabelProductRow[] {
  // Compared by identity: a new array or a new sort object leads to a new sorting, whereas rows
  // changed within the same array would go unnoticed.
  if (sorted?.rows !== rows || sorted.by !== sort) sorted = { rows, by: sort, result: sortLabelRows(rows, sort) };
  return sorted.result;
}
