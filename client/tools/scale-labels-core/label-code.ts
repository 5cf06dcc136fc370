import type { ScaleLabelRule } from '../../../contract/scale-labels';
import { isEan13 } from '../../core/values/ean13';

/** Whether a code is one of the shop's own scale labels. What it says of product and price the server reads. */
export function validBarcode(code: string, rule: ScaleLabelRule | null | undefined): boolean {
  if (!rule || !/^\d+$/.test(code) || code.length !== rule.length) return false;
  if (!rule.prefixes.some((prefix) => code.startsWith(prefix))) return false;
  if (rule.check === 'ean13' && !isEan13(code)) return false;
  const amountAt = rule.amount_start - 1;
  return Number(code.slice(amountAt, amountAt + rule.amount_length)) > 0;
}
