const isCount = (value: unknown): value is number => Number.isInteger(value) && Number(value) >= 1;

/** What a piece costs on average where some are paid and others are given on top; null where that can't be said. */
export function buyGetAveragePrice(price: unknown, buyQuantity: unknown, giftQuantity: unknown): number | null {
  const regular = String(price ?? '').trim() === '' ? Number.NaN : Number(price);
  if (!Number.isFinite(regular) || regular < 0 || !isCount(buyQuantity) || !isCount(giftQuantity)) return null;
  return (regular * buyQuantity) / (buyQuantity + giftQuantity);
}
