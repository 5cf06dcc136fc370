import type { Cents } from '../../../contract/values';
import { money } from './amounts';

/** What a count of the cash came to, in the same words for whoever counted and for the owner. */
export function cashDifference(cents: Cents): string {
  if (cents === 0) return '现金相符';
  return `${cents < 0 ? '少了' : '多了'} ${money(Math.abs(cents) / 100)}`;
}
