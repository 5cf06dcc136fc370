import type { ScaleLabelRow, ScaleLabelState } from '../../contract/scale-labels';
import type { Cents } from '../../contract/values';

/** What the pages call a label's state, as a condition. Those of time are reckoned anew at each look, and take the present. */
export const inState: Readonly<Record<ScaleLabelState, string>> = {
  unsold: `state IN ('open', 'found') AND (state = 'found' OR due_at > ?)`,
  overdue: `state = 'open' AND due_at <= ?`,
  sold: `state = 'sold'`,
  voided: `state = 'voided'`,
};

export interface StoredLabel {
  number: number;
  state: 'open' | 'found' | 'sold' | 'voided';
  product_name: string;
  barcode: string;
  amount_minor: Cents;
  created_at: number;
  due_at: number;
  sold_at: number | null;
  voided_at: number | null;
}

export function shownState({ state, due_at }: StoredLabel, now: number): ScaleLabelState {
  if (state === 'open') return due_at <= now ? 'overdue' : 'unsold';
  return state === 'found' ? 'unsold' : state;
}

export const rowOf = (label: StoredLabel, now: number): ScaleLabelRow => ({
  id: String(label.number),
  status: shownState(label, now),
  product_name: label.product_name,
  barcode: label.barcode,
  created_at: new Date(label.created_at).toISOString(),
  amount_minor: label.amount_minor,
  needs_review: label.state === 'found',
  // How long it has lain on the shelf, or did.
  age_seconds: Math.max(0, Math.floor(((label.sold_at ?? label.voided_at ?? now) - label.created_at) / 1000)),
});
