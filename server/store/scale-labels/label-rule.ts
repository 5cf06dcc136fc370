/*
 * Reads the product and the amount out of the code that a scale prints, by the positions in a
 * rule, and checks such a rule when somebody enters it. `readLabel` and `requireLabel` share the
 * same test and differ in what a fault becomes: undefined for callers who can try something else,
 * a refusal for the rest. Reading relies on what `readRule` ensures: both places lie within the
 * code and don't overlap.
 */
import { isEan13 } from '../../../client/core/values/ean13';
import type { ScaleLabelRule } from '../../../contract/scale-labels';
import type { Cents } from '../../../contract/values';
import { invalidInput } from '../../requests/errors';
import type { Fields } from '../../requests/input';

/** What a label's code says. */
export interface ReadLabel {
  barcode: string;
  product_code: string;
  amount_minor: Cents;
}

/**
 * Positions count from 1, as people count them: from 3 on, five digits of 2001234012508 are 01234.
 */
const digitsOf = (code: string, start: number, length: number): string => code.slice(start - 1, start - 1 + length);

/** Why a code is none of the shop's labels; undefined when it is one. */
function faultOf(rule: ScaleLabelRule, code: string): string | undefined {
  // This comes first because the steps below cut the code at fixed places and take the pieces for
  // numbers.
  const isOurs = /^\d+$/.test(code) && code.length === rule.length && rule.prefixes.some((one) => code.startsWith(one));
  if (!isOurs) return '这不是本店电子秤的标签，请核对条码。';
  if (rule.check === 'ean13' && !isEan13(code)) return '条码的最后一位对不上，请重新扫描或输入。';
  if (Number(digitsOf(code, rule.amount_start, rule.amount_length)) === 0) return '这张标签上的金额是 0，请重新打印。';
  return undefined;
}

/**
 * Only for codes in which `faultOf` found nothing. The product code stays a text and keeps its
 * leading zeros. The amount becomes cents: 01250 is 125000 without decimals, and 1250 with two.
 */
const read = (rule: ScaleLabelRule, barcode: string): ReadLabel => ({
  barcode,
  product_code: digitsOf(barcode, rule.product_start, rule.product_length),
  amount_minor: Number(digitsOf(barcode, rule.amount_start, rule.amount_length)) * 10 ** (2 - rule.decimals),
});

export const readLabel = (rule: ScaleLabelRule, code: string): ReadLabel | undefined =>
  faultOf(rule, code) === undefined ? read(rule, code) : undefined;

export function requireLabel(rule: ScaleLabelRule, code: string): ReadLabel {
  const fault = faultOf(rule, code);
  if (fault !== undefined) throw invalidInput(fault, 'barcode');
  return read(rule, code);
}

const longestCode = 32;

/** A rule as somebody has entered it. One that can't be right would file each tray under a wrong product or price. */
export function readRule(fields: Fields): ScaleLabelRule {
  const check = fields.oneOf('check', ['ean13', 'none'], '请选择校验方式。');
  const length = fields.whole('length', {
    min: 4,
    max: longestCode,
    message: `条码位数应在 4 到 ${longestCode} 之间。`,
  });
  // The 12 that bounds the places below holds only for 13 digits.
  if (check === 'ean13' && length !== 13) throw invalidInput('EAN-13 校验只用于 13 位条码。', 'length');
  const prefixes = [...new Set(fields.texts('prefixes', 50))];
  if (prefixes.length === 0 || !prefixes.every((prefix) => /^\d+$/.test(prefix) && prefix.length < length))
    throw invalidInput('请输入标签条码开头的数字，例如 20。', 'prefixes');

  // The last digit of an EAN-13 belongs to neither.
  const last = check === 'ean13' ? 12 : length;
  // `end` is the position after the last digit. With `last` at 12, a place that starts at 8 has at
  // most 5 digits, and its `end` is 13.
  const place = (name: 'product' | 'amount', most: number, message: string): { start: number; end: number } => {
    const start = fields.whole(`${name}_start`, { min: 1, max: last, message });
    const size = fields.whole(`${name}_length`, { min: 1, max: Math.min(most, last - start + 1), message });
    return { start, end: start + size };
  };
  const product = place('product', longestCode, '商品代码的位置超出了条码，请核对。');
  // More digits would be more than a number holds exactly.
  const amount = place('amount', 10, '金额的位置超出了条码，请核对。');
  // Places may touch: 3 to 8 and 8 to 13 pass, as 8 is not below 8. Were the amount to start at 7,
  // digit 7 would belong to both.
  if (product.start < amount.end && amount.start < product.end)
    throw invalidInput('商品代码和金额的位置重叠了，请核对。', 'amount_start');
  // No more than 2, so that the power of ten in `read` doesn't go below zero and amounts stay
  // whole cents.
  const decimals = { min: 0, max: Math.min(2, amount.end - amount.start), message: '金额最多有 2 位小数。' };
  return {
    length,
    prefixes,
    product_start: product.start,
    product_length: product.end - product.start,
    amount_start: amount.start,
    amount_length: amount.end - amount.start,
    decimals: fields.whole('decimals', decimals),
    check,
    currency: fields.oneOf('currency', ['ARS'], '标签金额只支持阿根廷比索。'),
  };
}
