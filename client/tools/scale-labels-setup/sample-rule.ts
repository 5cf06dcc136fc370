import type { ScaleLabelRule } from '../../../contract/scale-labels';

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
