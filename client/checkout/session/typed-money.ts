import type { Cents } from '../../../contract/values';

/** Prices and counted cash as people type them. Payments are read more strictly. */

/** Pesos, or NaN. "1.234" is a thousand, "12.5" twelve and a half. */
export function parseMoney(text: unknown): number {
  let typed = String(text ?? '').replace(/[$\s]/g, '');
  const [comma, point] = [typed.lastIndexOf(','), typed.lastIndexOf('.')];
  if (comma >= 0 && point >= 0) {
    const [mark, other] = comma > point ? [',', '.'] : ['.', ','];
    typed = typed.replaceAll(other, '').replace(mark, '.');
  } else if (comma >= 0) typed = typed.replace(',', '.');
  else if (typed.indexOf('.') !== point || typed.length - point - 1 > 2) typed = typed.replaceAll('.', '');
  const pesos = typed ? Number(typed) : Number.NaN;
  return Number.isFinite(pesos) ? pesos : Number.NaN;
}

export const toCents = (pesos: number | string): Cents =>
  Math.round((typeof pesos === 'number' ? pesos : parseMoney(pesos)) * 100);
