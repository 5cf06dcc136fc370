import type { BatchPreviewItem } from '../../../contract/catalog';

type Priced = Pick<BatchPreviewItem, 'original' | 'changes'>;

const prices = ['cost_price', 'carton_price', 'retail_price'] as const;

/** A point taken for a comma makes a price a thousand times larger or smaller; years of inflation may lie between. */
const leastJump = 200;

const newPrices = ({ original, changes }: Priced): { before: number; after: number }[] =>
  prices
    .filter((name) => name in changes)
    .map((name) => ({ before: Number(original?.[name] ?? 0), after: Number(changes[name]) }));

/** Whether a price changes as no price does: then the list's numbers were read in the wrong way. */
export const hasPriceJump = (item: Priced): boolean =>
  newPrices(item).some(({ before, after }) => before > 0 && Math.max(before / after, after / before) >= leastJump);

/** Whether there are new prices, and no old one that would show such a jump. */
export function areFirstPrices(items: readonly Priced[]): boolean {
  const changed = items.flatMap(newPrices);
  return changed.length > 0 && changed.every(({ before }) => before === 0);
}
