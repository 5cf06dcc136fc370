import { parseNumber } from '../../../client/ui/numbers/argentine-numbers';
import type { Column } from './headings';
import { centreOf, type PageText } from './page-texts';

/** A number in a row, as it is written. */
export interface Amount {
  text: string;
  centre: number;
}

type RowNumbers = Partial<Record<'units' | 'price' | 'original', number>>;

/** Something stands between any two numbers: could digits be parted in many ways, thirty of them would take a minute. */
const numbersOnly = /^(?:AR)?\$?\s*\d[\d.,]*(?:(?:\s*(?:AR\$?|\$)\s*|\s+)\d[\d.,]*)*\s*$/;
/** In place of the cents: "1.460.-" */
const noCents = /(?<=\d)[.,]-(?=\D|$)/g;

/** The numbers of a text that holds nothing else; narrow columns run together into one. */
export function amountsIn(text: PageText): Amount[] {
  const plain = text.text.replace(noCents, '  ');
  if (!numbersOnly.test(plain)) return [];
  const perLetter = (text.right - text.left) / plain.length;
  return [...plain.matchAll(/\d[\d.,]*/g)].map((found) => ({
    text: found[0],
    centre: text.left + (found.index + found[0].length / 2) * perLetter,
  }));
}

/** Boxes hold whole pieces, and no thousands of them. */
const isCount = (text: string): boolean => /^\d{1,4}$/.test(text) && Number(text) > 0;

/**
 * Which number stands in which column. They keep their order, and some columns are empty: first of all the former price. Only
 * where that leaves a choice does it count what stands below which heading, as headings and numbers are aligned differently. A
 * number alone is what it stands below.
 */
export function numbersOf(amounts: readonly Amount[], columns: readonly Column[]): RowNumbers | undefined {
  let best: { numbers: RowNumbers; cost: number } | undefined;
  for (const chosen of choices(columns, amounts.length)) {
    const numbers: RowNumbers = {};
    const needed = chosen.filter(({ kind }) => kind === 'units' || kind === 'price');
    let cost = amounts.length > 1 ? needed.length * -1e6 : 0;
    for (const [index, column] of chosen.entries()) {
      const amount = amounts[index];
      if (!amount) continue;
      cost += Math.abs(amount.centre - centreOf(column));
      if (column.kind === 'units' && !isCount(amount.text)) cost = Number.POSITIVE_INFINITY;
      if (column.kind === 'units' || column.kind === 'price' || column.kind === 'original')
        numbers[column.kind] ??= parseNumber(amount.text) ?? undefined;
    }
    if (cost < (best?.cost ?? Number.POSITIVE_INFINITY)) best = { numbers, cost };
  }
  return best?.numbers;
}

/** Every way to take so many of the columns. */
function choices(columns: readonly Column[], count: number): Column[][] {
  if (count === 0) return [[]];
  if (columns.length < count) return [];
  const [first, ...others] = columns;
  if (!first) return [];
  return [...choices(others, count - 1).map((rest) => [first, ...rest]), ...choices(others, count)];
}
