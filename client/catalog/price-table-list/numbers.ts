import type { Decimal } from '../../../contract/values';
import { plainSigns } from '../../ui/numbers/plain-signs';

/** How a list writes its numbers: "ar" is 1.234,50 and "en" is 1,234.50. */
export type NumberFormat = 'ar' | 'en';

const wrongForm = '数字格式不符，请检查千位号、小数及数值格式';
const outOfRange = '数字要在 0 到 999.999.999 之间，最多 4 位小数';
const largest = 999_999_999;

/** A first group of zeros groups nothing: 0.750 is three quarters. */
const forms: Record<NumberFormat, RegExp> = {
  ar: /^(?:\d+|(?!0)\d{1,3}(?:\.\d{3})+)(?:,\d{1,4})?$/,
  en: /^(?:\d+|(?!0)\d{1,3}(?:,\d{3})+)(?:\.\d{1,4})?$/,
};

function withPoint(text: string, format: NumberFormat): string {
  if (!forms[format].test(text)) throw new Error(wrongForm);
  return format === 'ar' ? text.replaceAll('.', '').replace(',', '.') : text.replaceAll(',', '');
}

/**
 * The number as a plain decimal; null for a blank text, and an error that says what is wrong for anything else. A plain
 * text is what a spreadsheet holds as a number: its point marks the decimals whatever the list's format.
 */
export function parseNumber(text: string, isPlain: boolean, format: string, allowsNegative = false): Decimal | null {
  const typed = text.trim();
  const isNegative = allowsNegative && typed.startsWith('-');
  const amount = isNegative ? typed.slice(1).trim() : typed;
  if (amount === '') return null;
  const plain = isPlain ? amount : withPoint(amount, format === 'ar' ? 'ar' : 'en');
  if (!/^\d+(?:\.\d{1,4})?$/.test(plain) || Number(plain) > largest) throw new Error(outOfRange);
  return isNegative ? `-${plain}` : plain;
}

/**
 * How a list writes these prices. Many lists have no decimals: "1.460" is 1460. "1,460" is, too, where no other price says
 * that the comma marks the cents.
 */
export function likelyFormat(prices: readonly string[]): NumberFormat {
  const read = prices.map((price) => ({ price, isAr: forms.ar.test(price), isEn: forms.en.test(price) }));
  const onlyAr = read.filter(({ isAr, isEn }) => isAr && !isEn).length;
  const onlyEn = read.filter(({ isAr, isEn }) => isEn && !isAr).length;
  const grouped = (mark: string): number =>
    read.filter(({ price, isAr, isEn }) => isAr && isEn && price.includes(mark)).length;
  return onlyEn + (onlyAr > 0 ? 0 : grouped(',')) > onlyAr + grouped('.') ? 'en' : 'ar';
}

/**
 * A price that is another one when read the other way, in a list where no price shows which is meant: "152,375". A point
 * before three digits is always one between thousands, but for the small prices in dollars.
 */
export function undecidedPrice(prices: readonly string[], isInDollars: boolean): string | undefined {
  const marked = prices.filter((price) => /^\d+[.,]/.test(price));
  const isOpen = marked.every((price) => forms.ar.test(price) === forms.en.test(price));
  return isOpen ? marked.find((price) => forms.ar.test(price) && (isInDollars || price.includes(','))) : undefined;
}

const number = /^-?\d[\d.,]*$/;

/** How a column writes its sizes or pieces: as the prices are written, unless only the other way fits all of them. */
export function formatOf(column: readonly string[], ofPrices: string): string {
  const texts = column.filter((text) => number.test(text)).map((text) => text.replace('-', ''));
  const other = ofPrices === 'ar' ? 'en' : 'ar';
  const fits = (format: NumberFormat): boolean => texts.every((text) => forms[format].test(text));
  return !fits(ofPrices === 'ar' ? 'ar' : 'en') && fits(other) ? other : ofPrices;
}

/** The amount alone: people write its currency on either side of it, and ".-" in place of its cents. */
export function withoutCurrency(text: string, isInDollars = false): string {
  const sign = isInDollars ? 'U\\$S|US\\$|USD|\\$' : 'AR\\$|ARS|\\$';
  return plainSigns(text)
    .trim()
    .replace(new RegExp(`^(?:${sign})\\s*|\\s*(?:${sign})$`, 'gi'), '')
    .replace(/(?<=\d)\s*[.,][-–—]+$/, '');
}
