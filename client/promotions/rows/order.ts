/*
 * Reduces each rule to a list of values for the chosen column and sorts by comparing those lists
 * place by place. Searching first narrows the rules to one type, then looks for the query in their
 * names and barcodes. Both work on new arrays and leave the one passed in as it was. The day
 * helpers cut dates with a time down to the day, so sorting and display agree on when a rule
 * starts or ends.
 */
import type { PromotionRule, PromotionType } from '../../../contract/promotions';
import { daysBetween } from '../dates/end-dates';
import { promotionActivityKey } from '../kit/activities';

/** Which activities a tab lists, and in which order. */

export type ColumnKey = 'days' | 'name' | 'rule' | 'product' | 'validity';
export const firstColumn: ColumnKey = 'days';

export interface ListOrder {
  column: ColumnKey;
  isDescending: boolean;
}

export const unnamed = '未命名活动';

/**
 * '2026-03-04T23:59:00' becomes '2026-03-04'; a missing value becomes an empty text.
 */
const dayOf = (value: string | null | undefined): string => value?.slice(0, 10) ?? '';
export const startDay = ({ starts_at, starts_on }: PromotionRule): string => dayOf(starts_at || starts_on);
/**
 * `||` also passes over an empty text, which `??` would keep. Here the plain date wins over the
 * one with a time, the other way round from `startDay`.
 */
export const endDay = ({ ends_on, ends_at }: PromotionRule): string => dayOf(ends_on || ends_at);

/** 0 on the last day, below it afterwards; null without an end. */
export function daysLeft(rule: PromotionRule, today: string): number | null {
  const days = daysBetween(today, endDay(rule));
  return Number.isNaN(days) ? null : days;
}

/**
 * A rule without an end counts as 0 here, the same as one on its last day, so neither has ended.
 */
export const hasEnded = (rule: PromotionRule, today: string): boolean => (daysLeft(rule, today) ?? 0) < 0;

type SortValue = string | number | null | undefined;

/**
 * Values come in order of weight: a later one matters only when those before it are equal. A tier
 * of 3 pieces at 20 percent becomes '3 20', and the numeric comparison puts it before '10 5'.
 */
function termsOf(rule: PromotionRule): SortValue[] {
  const { type, tiers = [] } = rule;
  if (type === 'bound') return [rule.related_name, rule.bound_price, rule.bound_quantity];
  if (type === 'buy_get') return [rule.buy_quantity, rule.gift_quantity];
  if (type === 'order_total') return [rule.amount_threshold, rule.amount_off, rule.discount_percent];
  return tiers.map(
    ({ quantity, discount_percent, unit_price, total_price }) =>
      `${quantity} ${discount_percent ?? unit_price ?? total_price ?? ''}`,
  );
}

const valuesIn: Record<ColumnKey, (rule: PromotionRule, today: string) => SortValue[]> = {
  // Infinity puts endless rules behind those with days left when ascending, and ahead of them when
  // descending.
  days: (rule, today) => [daysLeft(rule, today) ?? Number.POSITIVE_INFINITY],
  name: ({ name }) => [name || unnamed],
  rule: termsOf,
  product: ({ product_name, specification, unit, barcode, products }) => [
    product_name ?? products?.[0]?.product_name,
    specification,
    unit,
    barcode,
  ],
  validity: (rule) => [endDay(rule)],
};

/**
 * `numeric` compares runs of digits by their value, and `base` ignores case and accents. The
 * `compare` getter returns a bound function, so it works without its collator.
 */
const { compare: compareTexts } = new Intl.Collator('zh', { numeric: true, sensitivity: 'base' });

function compareValues(one: SortValue, other: SortValue): number {
  // Equality is tested first because Infinity minus Infinity is NaN, which would be no valid
  // answer for two endless rules.
  if (typeof one === 'number' && typeof other === 'number') return one === other ? 0 : one - other;
  return compareTexts(String(one ?? ''), String(other ?? ''));
}

function compareLists(one: readonly SortValue[], other: readonly SortValue[]): number {
  for (let place = 0; place < Math.max(one.length, other.length); place += 1) {
    // Past the end of the shorter list the value is undefined and compares as an empty text, so a
    // rule without tiers comes before one with them.
    const difference = compareValues(one[place], other[place]);
    if (difference) return difference;
  }
  return 0;
}

/** By the days left, what has ended comes last either way: it is there to be looked up, not to be looked after. */
export function sortedRules(
  rules: readonly PromotionRule[],
  { column, isDescending }: ListOrder,
  today: string,
): PromotionRule[] {
  const entries = rules.map((rule) => ({
    rule,
    values: valuesIn[column](rule, today),
    isLast: column === 'days' && hasEnded(rule, today),
  }));
  entries.sort((one, other) => {
    // Decided before the direction is applied, so a descending order can't bring ended rules to
    // the top.
    if (one.isLast !== other.isLast) return one.isLast ? 1 : -1;
    // Of those, what ended last may soon be wanted again.
    const isReversed = isDescending || one.isLast;
    // Ends 1 and 32 days ago give -1 and -32; the reversal puts -1 first, so the latest to end
    // leads its group.
    return compareLists(one.values, other.values) * (isReversed ? -1 : 1);
  });
  return entries.map(({ rule }) => rule);
}

function searchedTexts(rule: PromotionRule): (string | undefined)[] {
  const { name, barcode, product_name, related_barcode, related_name, products = [] } = rule;
  const together = products.flatMap((product) => [product.barcode, product.product_name]);
  return [name, barcode, product_name, related_barcode, related_name, ...together];
}

/** With `whole`, an activity of several products is found by one of them and listed with all. */
export function matchingRules(
  rules: readonly PromotionRule[],
  type: PromotionType,
  search: string,
  { whole }: { whole: boolean },
): PromotionRule[] {
  const query = search.trim().toLowerCase();
  const ofType = rules.filter((rule) => rule.type === type);
  if (!query) return ofType;
  const isFound = (rule: PromotionRule): boolean =>
    searchedTexts(rule).some((text) => text?.toLowerCase().includes(query));
  if (!whole) return ofType.filter(isFound);
  // Matches are remembered by activity key, or by the rule object itself where there is no key.
  // The second pass over `ofType` then picks up the siblings that didn't match, in their original
  // order.
  const found = new Set(ofType.filter(isFound).map((rule) => promotionActivityKey(rule) ?? rule));
  return ofType.filter((rule) => found.has(promotionActivityKey(rule) ?? rule));
}
