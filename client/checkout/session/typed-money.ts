import type { Cents } from '../../../contract/values';
import { parseNumber } from '../../ui/numbers/argentine-numbers';

/** Prices and counted cash as people type them. Payments are read more strictly. */

/** Pesos, or NaN. "1.234" is a thousand, "12.5" twelve and a half, "0.750" three quarters. */
export const parseMoney = (text: unknown): number => parseNumber(text) ?? Number.NaN;

export const toCents = (pesos: number | string): Cents =>
  Math.round((typeof pesos === 'number' ? pesos : parseMoney(pesos)) * 100);
