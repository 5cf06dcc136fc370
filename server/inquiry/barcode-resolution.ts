import type { Database } from 'better-sqlite3';
import { checkDigit } from '../../client/core/values/ean13';
import type { PosProduct } from '../../contract/editor';
import { readProducts } from '../store/product-records';

/** The codes on packages have so many digits; shorter ones are the shop's own, in which zeros may count. */
const [shortestCode, longestCode] = [8, 14];

export const withoutLeadingZeros = (code: string): string => code.replace(/^0+(?=\d)/, '');

/**
 * Some programs write zeros in front of a code, and others take them away. The first of these that the shop has is the
 * product.
 */
export function spellingsOf(code: string): string[] {
  const short = withoutLeadingZeros(code);
  if (short.length < shortestCode) return [code, short, `0${code}`];
  const lengths = Array.from({ length: Math.max(0, longestCode - short.length) }, (_, more) => short.length + more + 1);
  return [code, short, ...lengths.map((length) => short.padStart(length, '0'))];
}

/** The product behind a scanned code, which may have the price in it that a scale has printed. */
export function resolveBarcode(db: Database, code: string): PosProduct | null {
  const candidates = [...spellingsOf(code), scaleCode(code)].filter((candidate) => candidate !== '');
  return readProducts(db, candidates)[0] ?? null;
}

/** Labels of the shop's scale: 2, six digits of the product, five of the price and the check digit. */
const scaleCode = (code: string): string =>
  /^2\d{12}$/.test(code) && checkDigit(code.slice(0, 12)) === Number(code.at(-1)) ? code.slice(0, 7) : '';
