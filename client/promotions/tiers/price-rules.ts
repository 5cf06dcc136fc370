import { money } from '../../ui/numbers/amounts';

/** What so many pieces cost together; NaN where nothing is typed yet. */
export interface QuantityPrice {
  quantity: number;
  total: number;
}

const cents = (amount: number): number => Math.round(amount * 100);

/** What so many pieces cost without the offer; null where the regular price or the quantity isn't known. */
export function regularTotalCents(regularPrice: unknown, quantity: number): number | null {
  const price = String(regularPrice ?? '').trim() === '' ? Number.NaN : Number(regularPrice);
  return Number.isFinite(price) && price >= 0 && quantity > 0 ? cents(price) * quantity : null;
}

/** The tier that fewer pieces reach, wherever it stands in the list. */
export function nextLowerTier(quantity: number, others: readonly QuantityPrice[]): QuantityPrice | null {
  const lower = others.filter(
    (tier) => Number.isInteger(tier.quantity) && tier.quantity > 0 && tier.quantity < quantity && tier.total > 0,
  );
  return lower.reduce<QuantityPrice | null>(
    (best, tier) => (best && best.quantity >= tier.quantity ? best : tier),
    null,
  );
}

/** Why nobody would take the offer; empty for a good one. */
export function quantityPriceWarning(
  { quantity, total }: QuantityPrice,
  regularCents: number | null,
  lower: QuantityPrice | null,
): string {
  if (!Number.isFinite(total)) return '';
  if (regularCents !== null && cents(total) > regularCents) {
    return `优惠后的金额不能高于原价：${quantity}件原价${money(regularCents / 100)}`;
  }
  if (!lower || total <= 0 || !Number.isSafeInteger(quantity)) return '';
  // Fractions of a centavo matter here, so the unit prices are compared without dividing.
  const isDearer = BigInt(cents(total)) * BigInt(lower.quantity) > BigInt(cents(lower.total)) * BigInt(quantity);
  return isDearer ? `满${quantity}件的单价不能高于满${lower.quantity}件的单价` : '';
}

/** The percentage that takes the regular price down to this one. */
export function discountPercent(regularPrice: number, discountedPrice: number): number {
  const regular = cents(regularPrice);
  return Math.round(((regular - cents(discountedPrice)) * 10_000) / regular) / 100;
}
