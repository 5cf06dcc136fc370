import { isNativeApp } from '../../core/host/mode';
import { quantity } from '../../ui/numbers/amounts';
import { groupedByPointsWithComma, round2 } from '../../ui/numbers/argentine-numbers';
import { plainSigns } from '../../ui/numbers/plain-signs';
import { groupedWithoutMark } from '../box-numbers/typed';

/**
 * Amounts are typed and read here as 1,000,000.5, as on the sites that the rates come from. Only what is paid in pesos
 * has the form of the rest of the shop.
 */

const none = '—';
const noBreak = '\u00a0';

const counted = (atLeast: number, atMost: number): Intl.NumberFormat =>
  new Intl.NumberFormat('en-US', { minimumFractionDigits: atLeast, maximumFractionDigits: atMost });
const twoDecimals = counted(2, 2);
const fourDecimals = counted(4, 4);
const upToTwoDecimals = counted(0, 2);

/** A rate as it came, as a number or as text; NaN for what is none. */
export function rateOf(value: unknown): number {
  const text = typeof value === 'number' ? String(value) : typeof value === 'string' ? value.trim() : '';
  return text === '' ? Number.NaN : Number(text);
}

export const isUsableRate = (rate: number): boolean => Number.isFinite(rate) && rate > 0;

const shown = (value: unknown, write: (number: number) => string): string => {
  const number = rateOf(value);
  return Number.isFinite(number) ? write(number) : none;
};

/** "$ 130.950"; in the phone app and the desktop shell what isn't whole has both decimals. */
export function dolarMoney(value: unknown): string {
  return shown(value, (number) => {
    // What the arithmetic leaves behind, as in 144.200,0000000001, makes no cents.
    const atLeast = isNativeApp() && !Number.isInteger(round2(number)) ? 2 : 0;
    return `$${noBreak}${quantity(number, { atLeast, atMost: 2 })}`;
  });
}

export const dolarUsdMoney = (value: unknown): string =>
  shown(value, (number) => `US$${noBreak}${twoDecimals.format(number)}`);

export const yuanAmountMoney = (value: unknown): string => shown(value, (number) => twoDecimals.format(number));

export const yuanRateNumber = (value: unknown): string =>
  isUsableRate(rateOf(value)) ? fourDecimals.format(rateOf(value)) : none;

export const crossAmountText = (value: unknown): string => shown(value, (number) => upToTwoDecimals.format(number));

export const crossTwoDecimalText = yuanAmountMoney;

/** NaN also for an empty field: nothing typed is not zero. */
export function parseDolarAmount(text: string): number {
  const plain = text.replaceAll(',', '').trim();
  const number = plain === '' ? Number.NaN : Number(plain);
  return Number.isFinite(number) ? number : Number.NaN;
}

interface TypedAmount {
  text: string;
  /** Where a caret that stood at this place of the old text belongs now. */
  caretFor(before: number): number;
}

/** With the marks of these fields also where a sum of the rest of the shop is pasted: "6.999.694,50". */
function withOwnMarks(entered: string): string {
  const number = entered.replace(/[^\d.,]/g, '');
  const isArgentine = groupedByPointsWithComma.test(number) || groupedWithoutMark.test(number);
  return isArgentine ? entered.replace(/[.,]/g, (mark) => (mark === '.' ? ',' : '.')) : entered;
}

/** What was typed, with commas between the thousands and at most one point. */
export function groupTypedAmount(entered: string, mostDigits = Number.POSITIVE_INFINITY): TypedAmount {
  const typed = withOwnMarks(plainSigns(entered));
  const plain = typed.replace(/[^\d.]/g, '');
  if (plain === '') return { text: '', caretFor: () => 0 };
  const [first = '', ...further] = plain.split('.');
  const whole = (first || '0').slice(0, mostDigits);
  const decimals = further.join('').slice(0, Math.max(0, mostDigits - whole.length));
  const text = `${whole.replace(/\B(?=(\d{3})+$)/g, ',')}${plain.includes('.') ? `.${decimals}` : ''}`;
  // Counted too, else the next digit after a first "." would go before it.
  const addedZero = first === '' ? 1 : 0;
  return {
    text,
    caretFor(before) {
      const kept = typed.slice(0, before).replace(/[^\d.]/g, '').length;
      return before === 0 || kept === 0 ? 0 : placeAfter(text, kept + addedZero);
    },
  };
}

/** Just behind so many digits and points. */
function placeAfter(text: string, count: number): number {
  let passed = 0;
  for (let place = 0; place < text.length; place += 1) {
    if (text[place] !== ',') passed += 1;
    if (passed === count) return place + 1;
  }
  return text.length;
}

/** A percentage with two decimals at most, whichever mark stands before them. */
export function typedPercentage(typed: string): string {
  const plain = plainSigns(typed)
    .replaceAll(',', '.')
    .replace(/[^\d.]/g, '');
  const point = plain.indexOf('.');
  if (point < 0) return plain;
  const decimals = plain.slice(point).replaceAll('.', '').slice(0, 2);
  return `${plain.slice(0, point) || '0'}.${decimals}`;
}

/** Which marks a text has between its thousands and before its decimals. */
export type NumberStyle = 'commas' | 'argentine';

/** The amount that stands in a text, in Chinese words; nothing for "—". */
export function rateAmountReading(text: string, style: NumberStyle = 'commas'): string {
  const marked = text.replace(/[^\d.,-]/g, '');
  if (marked === '') return '';
  const plain = style === 'argentine' ? marked.replaceAll('.', '') : marked.replaceAll(',', '').replace('.', ',');
  return window.LumatraBoxCalculator?.boxCalculatorChineseAmount?.(plain) ?? '';
}
