/** What a line of the fee calculator takes: percentages as people write them here, "1,5" or "21 %". */

export type FeeKind = 'plain' | 'signed';

/** One for each line of the calculator, from top to bottom. */
export interface FeeLine {
  kind: FeeKind;
  /** It is always taken off, whatever its sign. */
  isDiscount?: boolean;
}

export const feeLines: readonly FeeLine[] = [
  { kind: 'plain' },
  { kind: 'plain' },
  { kind: 'plain' },
  { kind: 'signed', isDiscount: true },
  { kind: 'plain' },
  { kind: 'signed' },
];

const mostPlain = 99;
/** What may still become an entry while it is being typed. */
const begun: Record<FeeKind, RegExp> = {
  plain: /^\+?\d*(?:[.,]\d{0,2})?(?:(?<=\d[.,]?) *%?)?$/,
  signed: /^[+-]?\d{0,4}(?:[.,]\d{0,2})?(?:(?<=\d[.,]?) *%?)?$/,
};
const complete = /^(?:[+-]?(?:\d+(?:[.,]\d{0,2})?|[.,]\d{1,2}) *%?)?$/;

const numberOf = (text: string): number => Number(text.replace(/ *%$/, '').replace(',', '.'));
const withoutSign = (text: string): string => text.replace(/^[+-]/, '');

/** Whether the text may stand in the line, also half typed. */
export function mayStand(text: string, { kind }: FeeLine): boolean {
  const isTooMuch = kind === 'plain' && numberOf(text) > mostPlain;
  return begun[kind].test(text.trim()) && !isTooMuch;
}

export const isComplete = (text: string, line: FeeLine): boolean => complete.test(text.trim()) && mayStand(text, line);

/** The text as the line keeps it. */
export const accepted = (text: string, { isDiscount }: FeeLine): string => (isDiscount ? withoutSign(text) : text);

export function withOtherSign(text: string): string {
  return text.startsWith('-') ? text.slice(1) : `-${text.replace(/^\+/, '')}`;
}

/** In hundredths of a percent: these add up without the noise of binary fractions. */
function hundredths(text: string, { isDiscount }: FeeLine): number {
  const value = Math.round(numberOf(text.trim()) * 100);
  return isDiscount ? -Math.abs(value) : value;
}

export interface FeeSum {
  /** Lines whose text is no entry. */
  invalid: number[];
  total: number;
}

export function sumOfFees(texts: readonly string[]): FeeSum {
  const invalid: number[] = [];
  let sum = 0;
  for (const [index, line] of feeLines.entries()) {
    const text = texts[index] ?? '';
    if (isComplete(text, line)) sum += hundredths(text, line);
    else invalid.push(index);
  }
  return { invalid, total: sum / 100 };
}

export interface FeeLimits {
  min: number;
  max: number;
}

/** Whether the fee field takes the total: within its limits, with two decimals at most. */
export function isTotal(value: number, { min, max }: FeeLimits): boolean {
  const isExact = Math.abs(value * 100 - Math.round(value * 100)) < 1e-7;
  return Number.isFinite(value) && value >= min && value <= max && isExact;
}
