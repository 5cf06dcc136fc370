import type { ScaleLabelRule } from '../../../contract/scale-labels';

/** For tests: a scale that prints "20", the product's five digits and whole pesos. */
export const labelRule: ScaleLabelRule = {
  length: 13,
  prefixes: ['20'],
  product_start: 1,
  product_length: 7,
  amount_start: 8,
  amount_length: 5,
  decimals: 0,
  check: 'ean13',
  currency: 'ARS',
};
