/*
 * Refuses an activity whose name or products clash with the rules already stored, or whose
 * products don't fit the shop. The checks store nothing: each returns quietly or throws on the
 * first fault it meets. Activity members and stored rules go through the same barcode reader, so a
 * companion or pooled product counts as taken like a main one.
 */
import type { Database } from 'better-sqlite3';
import type { PromotionConflict, PromotionRule } from '../../contract/promotions';
import { conflict, invalidInput } from '../requests/errors';
import { barcodesOf, productsOf } from '../store/promotions';
import type { Activity } from './activity-input';

/**
 * NFKC turns full-width letters into plain ones, so ' ＴＯＭＡＤＯ ' and 'Tomado' are the same name.
 */
const comparable = (name: string): string => name.normalize('NFKC').trim().toLowerCase();

/**
 * The others must leave out the rules of the activity being changed, or it would clash with
 * itself.
 */
export function requireFreeName(name: string, others: readonly PromotionRule[]): void {
  if (others.some((rule) => comparable(rule.name) === comparable(name)))
    throw conflict('已有同名活动，请换一个名称。', 'NAME_TAKEN', { field: 'name' });
}

/** A product takes part in one activity at a time. */
export function requireFreeProducts(activity: Activity, others: readonly PromotionRule[]): void {
  const wanted = new Set(productsIn(activity));
  for (const rule of others) {
    const code = barcodesOf(rule).find((barcode) => wanted.has(barcode));
    if (code === undefined) continue;
    const taken: PromotionConflict = { type: rule.type, name: rule.name, code, product: nameIn(rule, code) };
    throw conflict(`${taken.product || code} 已参加活动“${rule.name}”。`, 'PRODUCT_TAKEN', { conflict: taken });
  }
}

const productsIn = ({ members }: Activity): string[] =>
  members.flatMap(({ barcode, terms }) => barcodesOf({ ...terms, barcode }));

function nameIn(
  { barcode, product_name, related_barcode, related_name, products }: PromotionRule,
  code: string,
): string {
  if (code === barcode) return product_name ?? '';
  if (code === related_barcode) return related_name ?? '';
  return products?.find((product) => product.barcode === code)?.product_name ?? '';
}

/** They are in the shop, and none costs more than without the activity. */
export function requireFittingProducts(db: Database, activity: Activity): void {
  const barcodes = productsIn(activity);
  const known = productsOf(db, barcodes);
  const unknown = barcodes.find((barcode) => !known.has(barcode));
  if (unknown !== undefined) throw invalidInput(`商品库中没有条码 ${unknown}，请先移除该商品。`);
  for (const { barcode, terms } of activity.members) {
    // A member without a barcode gets a price of 0; it passes as long as its tiers have no
    // unit_price.
    const { name = '', retail_price = 0 } = known.get(barcode ?? '') ?? {};
    const regularCents = Math.round(retail_price * 100);
    for (const { quantity, unit_price = 0 } of terms.tiers ?? []) {
      // Here unit_price pays for the whole tier: at 1000 a piece, two may cost 2000 but not
      // 2000.01.
      if (Math.round(unit_price * 100) > regularCents * quantity)
        throw invalidInput(`“${name}”满${quantity}件，优惠后的金额不能高于原价。`);
    }
    const companion = known.get(terms.related_barcode ?? '');
    if (companion && Number(terms.bound_price) > companion.retail_price)
      throw invalidInput(`“${companion.name}”的搭配价不能高于原价。`, 'bound_price');
  }
}
