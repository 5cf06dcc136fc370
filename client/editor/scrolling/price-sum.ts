import { editorField } from '../../core/navigation/product-editor';
import type { Span } from './rules';

/** The fields of one sum, from the cost to the price: whoever changes one wants to see the others. */
const sumNames = new Set(['cost_price', 'total_fee_percent', 'profit_percent', 'retail_price']);

/** Null where there is no room for the whole sum. */
export function sumAround(field: HTMLElement, visible: Span): Span | null {
  if (!sumNames.has(field.getAttribute('name') ?? '')) return null;
  // Between them the phone has a row for dollars, which is mostly hidden.
  const rowOf = (name: string) => editorField(name)?.closest('.sum, .field')?.getBoundingClientRect();
  const [cost, price] = [rowOf('cost_price'), rowOf('retail_price')];
  if (!cost?.height || !price?.height) return null;
  const sum = { top: Math.min(cost.top, price.top), bottom: Math.max(cost.bottom, price.bottom) };
  return sum.bottom - sum.top <= visible.bottom - visible.top ? sum : null;
}
