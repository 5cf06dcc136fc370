/** How much room a product takes and what it weighs, from one carton to a whole delivery. */

export type LogisticsInput = Partial<
  Record<'length' | 'width' | 'height' | 'perCarton' | 'perPallet' | 'weight' | 'pallets', number | string | null>
>;

/** In cubic metres and kilograms; null where something that it takes is missing or no such quantity. */
export interface LogisticsTotals {
  cartonVolume: number | null;
  palletVolume: number | null;
  totalVolume: number | null;
  cartonWeight: number | null;
  palletWeight: number | null;
  totalWeight: number | null;
}

const cubicMetresPerCubicCentimetre = 0.000001;
const wholeNumbers = new Set(['perPallet', 'pallets']);

function factorOf(input: LogisticsInput, name: keyof LogisticsInput): number | null {
  const value = input[name];
  const number = String(value ?? '').trim() ? Number(value) : Number.NaN;
  const isUsable = Number.isFinite(number) && number > 0 && (!wholeNumbers.has(name) || Number.isInteger(number));
  return isUsable ? number : null;
}

function product(...factors: (number | null)[]): number | null {
  let result = 1;
  for (const factor of factors) {
    if (factor === null) return null;
    result *= factor;
  }
  // Beyond it the last digits would be invented.
  return result > 0 && result <= Number.MAX_SAFE_INTEGER ? result : null;
}

export function calculate(input: LogisticsInput): LogisticsTotals {
  const factor = (name: keyof LogisticsInput): number | null => factorOf(input, name);
  const size = [factor('length'), factor('width'), factor('height')];
  const cartonVolume = product(...size, cubicMetresPerCubicCentimetre);
  const palletVolume = product(cartonVolume, factor('perPallet'));
  const cartonWeight = product(factor('weight'), factor('perCarton'));
  const palletWeight = product(cartonWeight, factor('perPallet'));
  return {
    cartonVolume,
    palletVolume,
    totalVolume: product(palletVolume, factor('pallets')),
    cartonWeight,
    palletWeight,
    totalWeight: product(palletWeight, factor('pallets')),
  };
}

export function isWhole(input: LogisticsInput): boolean {
  const names = ['length', 'width', 'height', 'perCarton', 'perPallet', 'weight', 'pallets'] as const;
  return names.every((name) => factorOf(input, name) !== null);
}
