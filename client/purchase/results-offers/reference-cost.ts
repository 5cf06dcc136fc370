import type { Decimal } from '../../core/prices/decimals';
import { usableNumber } from './usable-number';

/** What a product may cost so that its retail price still earns what it should, and how far offers lie from that. */

/** Percent above the reference cost up to which offers show, on a device that was never told otherwise. */
export const usualLimit = 15;

const invalidLimit = '进价差异请填数字';

interface CostMetrics {
  reference_cost: number | null;
  cost_change_percent: number | null;
}

export function metrics(retailPrice: unknown, profitPercent: unknown, unitPrice: unknown): CostMetrics {
  const retail = usableNumber(retailPrice);
  const profit = usableNumber(profitPercent);
  const cost = retail && profit && profit > -100 ? retail / (1 + profit / 100) : 0;
  if (retail === null || profit === null || !(cost > 0) || !Number.isFinite(cost)) {
    return { reference_cost: null, cost_change_percent: null };
  }
  const unit = usableNumber(unitPrice);
  const change = unit === null || unit < 0 ? null : (unit * (100 + profit)) / retail - 100;
  return { reference_cost: cost, cost_change_percent: usableNumber(change) };
}

/** A number as it is written, with its sign and exponent: 0.1 is exactly one tenth. */
function exactly(value: unknown): Decimal | null {
  if (usableNumber(value) === null) return null;
  const parts = /^([+-]?)(\d*)\.?(\d*)(?:e([+-]?\d+))?$/i.exec(String(value).trim());
  const exponent = Number(parts?.[4] ?? 0);
  if (!parts || Math.abs(exponent) > 308) return null;
  const [, sign, whole = '', decimals = ''] = parts;
  const digits = BigInt(whole + decimals);
  const shift = 10n ** BigInt(Math.abs(exponent));
  return {
    n: (sign === '-' ? -digits : digits) * (exponent > 0 ? shift : 1n),
    d: 10n ** BigInt(decimals.length) * (exponent < 0 ? shift : 1n),
  };
}

const plusHundred = ({ n, d }: Decimal): Decimal => ({ n: n + 100n * d, d });

/** Compared without rounding: an offer that lies exactly at the limit is wanted. */
export function qualifies(retailPrice: unknown, profitPercent: unknown, unitPrice: unknown, limit: unknown): boolean {
  parseThreshold(limit);
  const [retail, profit, unit, most] = [retailPrice, profitPercent, unitPrice, limit].map(exactly);
  if (!retail || !profit || !unit || !most) return false;
  const yields = plusHundred(profit);
  if (retail.n <= 0n || profit.n === 0n || unit.n < 0n || yields.n <= 0n) return false;
  const allowed = plusHundred(most);
  return unit.n * yields.n * retail.d * allowed.d <= retail.n * allowed.n * unit.d * yields.d;
}

export function parseThreshold(value: unknown): number | null {
  if (value === null || value === undefined || String(value).trim() === '') return null;
  const limit = usableNumber(value);
  if (limit === null) throw new Error(invalidLimit);
  return limit;
}

/** From what the device has kept: nothing at all, or a text that is empty where the user wants no limit. */
export function initialThreshold(stored: unknown): number | null {
  if (stored === null || stored === undefined) return usualLimit;
  try {
    return parseThreshold(stored);
  } catch {
    return usualLimit;
  }
}
