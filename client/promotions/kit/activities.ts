import type { PromotionConflict, PromotionRule } from '../../../contract/promotions';
import type { Id } from '../../../contract/values';
import { count } from '../../ui/numbers/amounts';
import { promotionLists } from '../lists';

/**
 * An activity is what the user made in one go. One that is set by product has a rule for each product, joined by a
 * group key; every other is a single rule.
 */

/** Rules from before the group keys tell their group by their id: "quantity_price:12:779" is of "quantity_price:12". */
function promotionGroupKey({ group_key, id }: Partial<PromotionRule>): string | null {
  return group_key?.trim() || (/^(?:buy_get|quantity_discount|quantity_price):\d+(?=:)/.exec(id ?? '')?.[0] ?? null);
}

/** The same for all rules of an activity; null for a rule that has neither group nor id and stands for itself. */
export function promotionActivityKey(rule: Partial<PromotionRule>): string | null {
  const own = promotionGroupKey(rule) ?? rule.id;
  return own ? `${rule.type}:${own}` : null;
}

/** The shop's rules but for those of the activity that is being edited. */
function otherActivityRules(editedId?: Id): PromotionRule[] {
  const edited = promotionLists.rules.find(({ id }) => id === editedId);
  const key = edited && promotionActivityKey(edited);
  return key ? promotionLists.rules.filter((rule) => promotionActivityKey(rule) !== key) : promotionLists.rules;
}

/** All rules of the activity, this one first. */
export function activityRules(rule: PromotionRule): PromotionRule[] {
  const key = promotionActivityKey(rule);
  return [rule, ...promotionLists.rules.filter((other) => other.id !== rule.id && promotionActivityKey(other) === key)];
}

/** "共 3 个活动，12 款商品"; offers on the whole order have no products. */
export function promotionSummaryCount(rules: readonly PromotionRule[]): string {
  const activities = new Set(rules.map((rule) => promotionActivityKey(rule) ?? rule));
  const barcodes = rules.flatMap(({ barcode, related_barcode, products = [] }) => [
    barcode?.trim(),
    related_barcode?.trim(),
    ...products.map((product) => product.barcode),
  ]);
  const products = new Set(barcodes.filter(Boolean)).size;
  return `共 ${count(activities.size)} 个活动${products ? `，${count(products)} 款商品` : ''}`;
}

const comparable = (name: string): string => name.normalize('NFKC').trim().toLowerCase();

/** What to say of a name that another activity has; empty while it is free. */
export function duplicateRuleNameMessage(name: string, editedId?: Id): string {
  const wanted = comparable(name);
  const isTaken = wanted && otherActivityRules(editedId).some((rule) => comparable(rule.name) === wanted);
  return isTaken ? '已有同名活动，请换一个名称' : '';
}

/** A product takes part in one activity at a time: the first other one that has any of the barcodes. */
export function findPromotionConflict(barcodes: readonly string[], editedId?: Id): PromotionConflict | null {
  const wanted = barcodes.filter(Boolean);
  for (const rule of otherActivityRules(editedId)) {
    for (const code of wanted) {
      const product = productIn(rule, code);
      if (product !== null) return { type: rule.type, name: rule.name, code, product };
    }
  }
  return null;
}

/** The product's name as the rule has it; null when the rule isn't about it. */
function productIn(rule: PromotionRule, barcode: string): string | null {
  if (rule.barcode === barcode) return rule.product_name ?? '';
  if (rule.related_barcode === barcode) return rule.related_name ?? '';
  return rule.products?.find((product) => String(product.barcode) === barcode)?.product_name ?? null;
}
