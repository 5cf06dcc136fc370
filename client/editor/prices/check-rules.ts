/** Shops price so that a product ends in 0 or 9 and brings in more than it cost. */

export function retailPriceBelowCost(retail: number | null, cost: number | null): boolean {
  if (retail === null || cost === null) return false;
  return Number.isFinite(retail) && Number.isFinite(cost) && cost > 0 && retail < cost;
}

/** Cents don't count: 1.239,50 ends in 9. */
function retailPriceNeedsEndingConfirmation(retail: number | null): boolean {
  if (retail === null || !Number.isFinite(retail) || retail < 0) return false;
  return ![0, 9].includes(Math.trunc(retail) % 10);
}

export function retailPriceNeedsValidation(retail: number | null, cost: number | null): boolean {
  return retailPriceBelowCost(retail, cost) || retailPriceNeedsEndingConfirmation(retail);
}

/** What a confirmed price is known by: a change of price or cost asks anew. */
export function retailEndingConfirmationValue(retail: number | null, cost: number | null): string {
  return `${retail?.toFixed(2) ?? ''}|${cost?.toFixed(2) ?? ''}`;
}

export function retailPriceWarningText(retail: number | null, cost: number | null): string {
  const belowCost = retailPriceBelowCost(retail, cost);
  const unusualEnding = retailPriceNeedsEndingConfirmation(retail);
  if (belowCost && unusualEnding) return '零售价低于成本价，尾数也不是 0 或 9，请核对';
  if (belowCost) return '零售价低于成本价，请核对';
  return unusualEnding ? '零售价尾数不是 0 或 9，请核对' : '';
}
