import type { ScaleLabelCode } from '../../tools/services';
import { isEan13 } from '../values/ean13';

/**
 * The labels that a shop's scales print on weighed goods: "2", the product's code of six digits, the price in whole pesos,
 * and the check digit.
 */

export const hasValidEan13CheckDigit = (code: unknown): boolean => isEan13(String(code ?? '').trim());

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
