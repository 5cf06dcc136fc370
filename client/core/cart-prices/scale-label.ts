import type { ScaleLabelCode } from '../../tools/services';

/**
 * The labels that a shop's scales print on weighed goods: "2", the product's code of six digits, the price in whole pesos,
 * and the check digit.
 */

/** Of thirteen digits. */
export function hasValidEan13CheckDigit(code: unknown): boolean {
  const digits = String(code ?? '').trim();
  if (!/^\d{13}$/.test(digits)) return false;
  const sum = [...digits.slice(0, 12)].reduce((total, digit, place) => total + Number(digit) * (place % 2 ? 3 : 1), 0);
  return (10 - (sum % 10)) % 10 === Number(digits[12]);
}

/** Null for every other code. */
export function parse255NoDecimal(code: unknown): ScaleLabelCode | null {
  const digits = String(code ?? '').trim();
  const amount_digits = digits.slice(7, 12);
  const pesos = Number(amount_digits);
  if (!digits.startsWith('2') || !hasValidEan13CheckDigit(digits) || pesos === 0) return null;
  return Object.freeze({
    mode: '255-no-decimal',
    scanned_barcode: digits,
    product_barcode: digits.slice(0, 7),
    amount_digits,
    amount_cents: pesos * 100,
  });
}
