/*
 * Sorts result rows by one column without touching the array that came in. Each row's value is
 * turned once into a weight: runs of text and numbers for textual columns, a number for the
 * others, null for an empty cell. Comparing then works on the weights alone, and rows that weigh
 * the same fall back to their ids.
 */
import { withoutAccents } from '../../core/values/folded-name';
import type { PurchaseResultsView, PurchaseTableRow } from '../services';
import { isColumn, isText, value } from './columns';

/** Puts the rows of the analysis in order: 9 before 10, "Café" beside "cafe", and empty cells last. */

const letters = new Intl.Collator('es', { sensitivity: 'base', numeric: false });

type Run = string | number | bigint;

/** Texts and numbers in turn, beginning with a text that may be empty. Long codes stay exact. */
function runsOf(text: string): Run[] {
  const plain = withoutAccents(text).toLowerCase();
  // The group in the pattern keeps the numbers in the split, at the odd places: "Item 10" gives
  // "item ", 10 and an empty text.
  return plain.split(/(\d+(?:[.,]\d+)?)/).map((run, index) => {
    if (index % 2 === 0) return run;
    // From 16 digits on, a number may no longer hold each digit exactly.
    return /^\d{16,}$/.test(run) ? BigInt(run) : Number(run.replace(',', '.'));
  });
}

function compareRuns(one: readonly Run[], other: readonly Run[]): number {
  for (const [index, run] of one.entries()) {
    const against = other[index];
    if (against === undefined) return 1;
    // Texts stand against texts, numbers against numbers.
    const isText = typeof run === 'string' || typeof against === 'string';
    // Greater and less work between a bigint and a number, where subtracting one from the other
    // would throw.
    const difference = isText
      ? letters.compare(String(run), String(against))
      : Number(run > against) - Number(run < against);
    if (difference) return difference;
  }
  return one.length - other.length;
}

type Weight = readonly Run[] | number | null;

function weightOf(row: PurchaseTableRow, key: string, isTextual: boolean): Weight {
  const worth = value(row, key);
  if (worth === null || worth === '') return null;
  return isTextual ? runsOf(String(worth)) : Number(worth);
}

function compare(one: Weight, other: Weight): number {
  if (typeof one === 'number' && typeof other === 'number') return one - other || 0;
  return typeof one === 'object' && typeof other === 'object' && one && other ? compareRuns(one, other) : 0;
}

export const sortRows: PurchaseResultsView['sortRows'] = (rows, key, direction = 'asc') => {
  if (!isColumn(key)) return [...rows];
  const turn = direction === 'desc' ? -1 : 1;
  return rows
    .map((row, index) => ({ row, weight: weightOf(row, key, isText(key)), place: Number(row.id || index) }))
    .sort((one, other) => {
      const emptyLast = Number(one.weight === null) - Number(other.weight === null);
      // Neither the empty cells nor the ids are multiplied by the direction, so both keep their
      // order when the sort is reversed.
      return emptyLast || turn * compare(one.weight, other.weight) || one.place - other.place || 0;
    })
    .map(({ row }) => row);
};
