/** Cartons and loose pieces as one change of the stock. */

interface CartonInputs {
  cartons: number;
  perCarton: number;
  loose: number;
}

/** A plain decimal text with a point; empty when the numbers make no change that could be booked. */
export function cartonChange({ cartons, perCarton, loose }: CartonInputs): string {
  const isValid = [cartons, perCarton, loose].every(Number.isFinite) && (cartons === 0 || perCarton > 0);
  if (!isValid) return '';
  const total = cartons * perCarton + loose;
  // Half a unit of the last place goes away from zero, also where the sum is a hair's breadth below it.
  const rounded = Math.sign(total) * Math.round(Math.abs(total) * 10_000 * (1 + Number.EPSILON));
  return (rounded / 10_000 || 0).toLocaleString('en-US', { useGrouping: false, maximumFractionDigits: 4 });
}
