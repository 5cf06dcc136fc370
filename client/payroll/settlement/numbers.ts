/** Reads what was typed, where commas only group: "500,000" is 500000. What is no number is 0. */
export function payrollNumber(value: unknown): number {
  const number = Number(String(value ?? '').replace(/[\s,]/g, ''));
  return Number.isFinite(number) ? number : 0;
}

export function clampNumber(value: unknown, low: number, high: number): number {
  return Math.min(high, Math.max(low, Number(value) || 0));
}

/** To the centavo; halves go up. */
export function round2(value: number): number {
  return (Math.round(value * 100) || 0) / 100;
}

export function sum<Item>(items: readonly Item[], amount: (item: Item) => number): number {
  return items.reduce((total, item) => total + amount(item), 0);
}
