import type { Cents } from '../../../contract/values';

/**
 * What somebody pays, to the cent. An amount that could be read in two ways is none: "1.234" may be a thousand or one and
 * a bit.
 */
export function strictPaymentCents(text: unknown): Cents {
  const typed = plainAmount(String(text ?? '').trim());
  if (!typed) return 0;
  const [, whole = '', decimals = ''] = /^(?=\.?\d)(\d*)(?:\.(\d{1,2}))?$/.exec(typed) ?? [];
  if (!whole && !decimals) return Number.NaN;
  const cents = BigInt(whole || '0') * 100n + BigInt(decimals.padEnd(2, '0'));
  return cents > BigInt(Number.MAX_SAFE_INTEGER) ? Number.NaN : Number(cents);
}

/** Of comma and point the last one divides, and the other groups. */
function plainAmount(text: string): string {
  const [comma, point] = [text.lastIndexOf(','), text.lastIndexOf('.')];
  if (comma < 0) return text;
  if (point < 0) return text.replace(',', '.');
  return comma > point ? text.replaceAll('.', '').replace(',', '.') : text.replaceAll(',', '');
}
