import { type Decimal, decimalParts, over, rounded, times } from '../../core/prices/decimals';
import { afterTaxPrice, suggestedPrice, toCents, toTensButSmallToCents } from '../../core/prices/from-cost';

/** A piece's cost and its carton's price follow from each other, to four decimals and exactly. */

/** Null unless both are plain decimals, and there is something in the carton. */
function priceAndQuantity(price: string | null, quantity: string | null): [Decimal, Decimal] | null {
  const [paid, pieces] = [decimalParts(price), decimalParts(quantity)];
  return paid && pieces && pieces.n > 0n ? [paid, pieces] : null;
}

/** 1 for a carton of 32 is 0.0313 a piece. */
export function cartonPriceToCost(cartonPrice: string | null, quantity: string | null): number | null {
  const [carton, pieces] = priceAndQuantity(cartonPrice, quantity) ?? [];
  return carton && pieces ? rounded(over(carton, pieces), 4) : null;
}

export function costToCartonPrice(cost: string | null, quantity: string | null): number | null {
  const [piece, pieces] = priceAndQuantity(cost, quantity) ?? [];
  return piece && pieces ? rounded(times(piece, pieces), 4) : null;
}

interface DerivedPrices {
  afterTax: number | null;
  suggested: number | null;
}

/** What the dialog shows for guidance; the phone suggests round prices. */
export function batchDerivedPrices(
  cost: number | null,
  feePercent: number | null,
  profitPercent: number | null,
  isPhone: boolean,
): DerivedPrices {
  const afterTax = afterTaxPrice(cost, feePercent ?? 0, toCents);
  return {
    afterTax: feePercent === null ? null : afterTax,
    suggested: suggestedPrice(afterTax, profitPercent, isPhone ? toTensButSmallToCents : toCents),
  };
}
