import type { Database } from 'better-sqlite3';
import { checkDigit } from '../../client/core/values/ean13';
import type { PosProduct } from '../../contract/editor';
import { readProducts } from '../store/product-records';

/** The product behind a scanned code, which may carry leading zeros or the price that a scale has printed into it. */
export function resolveBarcode(db: Database, code: string): PosProduct | null {
  const candidates = [code, code.replace(/^0+/, ''), `0${code}`, scaleCode(code)].filter(
    (candidate) => candidate !== '',
  );
  return readProducts(db, candidates)[0] ?? null;
}

/** Labels of the shop's scale: 2, six digits of the product, five of the price and the check digit. */
const scaleCode = (code: string): string =>
  /^2\d{12}$/.test(code) && checkDigit(code.slice(0, 12)) === Number(code.at(-1)) ? code.slice(0, 7) : '';
