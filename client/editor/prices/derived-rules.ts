import { exactAmount as exact } from '../../ui/numbers/argentine-numbers';

type Round = (amount: number) => number;

export function afterTaxPrice(cost: number, feePercent: number, round: Round): number {
  return round(exact(cost * (1 + feePercent / 100)));
}

/** Full tens; below ten pesos to the cent. */
export function suggestedRetailPrice(afterTax: number, profitPercent: number, toCents: Round): number {
  const price = exact(afterTax * (1 + profitPercent / 100));
  return price < 10 ? toCents(price) : Math.round(exact(price / 10)) * 10;
}

export type CartonPriceBasis = 'cost_price' | 'carton_price';

interface CartonPrices {
  cost: number | null;
  carton: number | null;
  /** Pieces in a carton. */
  quantity: number;
}

/** The other price that follows from the one changed last; null when nothing follows. */
export function linkedPrice(
  basis: string | undefined,
  { cost, carton, quantity }: CartonPrices,
): { name: CartonPriceBasis; price: number } | null {
  if (!Number.isFinite(quantity) || quantity <= 0) return null;
  if (basis === 'cost_price' && cost !== null) return { name: 'carton_price', price: exact(cost * quantity) };
  if (basis === 'carton_price' && carton !== null) return { name: 'cost_price', price: exact(carton / quantity) };
  return null;
}
