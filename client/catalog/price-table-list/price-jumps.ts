import type { BatchPreviewItem } from '../../../contract/catalog';

const prices = ['cost_price', 'carton_price', 'retail_price'] as const;

/** A point taken for a comma makes a price a thousand times larger or smaller; years of inflation may lie between. */
const leastJump = 200;

/** Whether a price changes as no price does: then the list's numbers were read in the wrong way. */
export function hasPriceJump({ original, changes }: Pick<BatchPreviewItem, 'original' | 'changes'>): boolean {
  return prices.some((name) => {
    const [before, after] = [Number(original?.[name] ?? 0), Number(changes[name] ?? 0)];
    return before > 0 && after > 0 && Math.max(before / after, after / before) >= leastJump;
  });
}
