/** How the store's scales write their labels. Places count from 1 at the left. */
export interface ScaleLabelRule {
  length: number;
  /** A label begins with one of them. */
  prefixes: string[];
  /** With the prefix. */
  product_start: number;
  product_length: number;
  amount_start: number;
  amount_length: number;
  /** How many of the amount's digits are decimals. */
  decimals: number;
  /** "ean13": the last of 13 digits follows from the others. */
  check: 'ean13' | 'none';
  currency: 'ARS';
}
