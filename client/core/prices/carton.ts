import { exactAmount } from '../../ui/numbers/argentine-numbers';

type CartonPriceBasis = 'cost_price' | 'carton_price';

interface CartonPrices {
  cost: number | null;
  carton: number | null;
  /** Pieces in a carton. */
  quantity: number;
}

/** A piece's cost and its carton's price follow from the one changed last; null when nothing follows. */
export function linkedPrice(
  basis: string | undefined,
  { cost, carton, quantity }: CartonPrices,
): { name: CartonPriceBasis; price: number } | null {
  if (!Number.isFinite(quantity) || quantity <= 0) return null;
  if (basis === 'cost_price' && cost !== null) return { name: 'carton_price', price: exactAmount(cost * quantity) };
  if (basis === 'carton_price' && carton !== null) return { name: 'cost_price', price: exactAmount(carton / quantity) };
  return null;
}
