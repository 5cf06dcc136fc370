import type { ScaleLabelRule } from '../../../contract/tools';
import { hasValidEan13CheckDigit } from '../../core/cart-prices/scale-label';

/** Whether a code is one of the store's own scale labels. What it says of product and price the server reads. */
export function validBarcode(code: string, rule: ScaleLabelRule | null | undefined): boolean {
  if (!rule || !/^\d+$/.test(code) || code.length !== rule.length) return false;
  if (!rule.prefixes.some((prefix) => code.startsWith(prefix))) return false;
  if (rule.check === 'ean13' && !hasValidEan13CheckDigit(code)) return false;
  const amountAt = rule.amount_start - 1;
  return Number(code.slice(amountAt, amountAt + rule.amount_length)) > 0;
}

/** The rule that a first label shows: whole pesos behind a product's code of seven digits. */
export function ruleFromSample(code: string): ScaleLabelRule {
  const [prefix] = /^2[06](?=\d{11}$)/.exec(code) ?? [];
  if (!prefix) throw new Error('请输入标签上的 13 位数字，以 20 或 26 开头。');
  return {
    length: 13,
    prefixes: [prefix],
    product_start: 1,
    product_length: 7,
    amount_start: 8,
    amount_length: 5,
    decimals: 0,
    check: 'ean13',
    currency: 'ARS',
  };
}
