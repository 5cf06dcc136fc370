import type { SalesDetailLine } from '../../../contract/sales';

type Line = SalesDetailLine;

/** One of them was given for another. */
export const hasGift = (lines: readonly Line[]): boolean =>
  lines.some(
    ({ is_gift, gift_of_line_id: earner }) =>
      is_gift === true && Boolean(earner) && lines.some(({ line_id }) => String(line_id) === String(earner)),
  );

/** What was paid for stands before what came with it. */
export const giftsLast = (lines: readonly Line[]): Line[] => [
  ...lines.filter(({ is_gift }) => is_gift !== true),
  ...lines.filter(({ is_gift }) => is_gift === true),
];

/** The lines in their order, with those of one offer together where the first of them stands; the others stand alone. */
export function inPromotionGroups(lines: readonly Line[], isGroup: (lines: readonly Line[]) => boolean): Line[][] {
  const byOffer = new Map<string, Line[]>();
  for (const line of lines) {
    const offer = line.promotion_group_id;
    if (offer) byOffer.set(String(offer), [...(byOffer.get(String(offer)) ?? []), line]);
  }
  return lines.flatMap((line) => {
    const group = byOffer.get(String(line.promotion_group_id)) ?? [];
    if (group.length === 0 || !isGroup(group)) return [[line]];
    return group[0] === line ? [group] : [];
  });
}

export const savedTogether = (lines: readonly Line[]): number =>
  lines.reduce((sum, { discount_amount: saved }) => sum + (Number(saved) || 0), 0);
