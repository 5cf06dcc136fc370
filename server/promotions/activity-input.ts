/*
 * Turns the fields of a promotion form into an Activity, or refuses them with an error that names
 * the field at fault. Name, period and weekdays are read alike for all types, while the type
 * decides which further fields are read and how many members come out. Nothing is stored here, and
 * no product is looked up. The functions in activities.ts take the result and make one rule of
 * each member.
 */
import { type PromotionType, promotionTypes } from '../../contract/promotions';
import type { Day } from '../../contract/values';
import { invalidInput } from '../requests/errors';
import type { Fields } from '../requests/input';
import type { PromotionTerms } from '../store/promotions';
import { addDays, daysFrom, isDay, storeDay } from '../store/store-time';
import { readAmount, readPercent, readTiers } from './tiers';

/** An activity as it was filled in. */
export interface Activity {
  type: PromotionType;
  name: string;
  starts_on: Day | null;
  ends_on: Day | null;
  weekdays: number[];
  /** Has a rule for each product; every other activity is a single rule. */
  isByProduct: boolean;
  /** What each of its rules gives. */
  members: Member[];
}

export interface Member {
  /** Null for an offer on whole purchases, and for one on several products together. */
  barcode: string | null;
  /**
   * Only what is special to the type. termsOf in activities.ts spreads it last, over the terms
   * that the whole activity shares.
   */
  terms: Partial<PromotionTerms>;
}

const longestDays = 365;
const mostTogether = 10;
const wholePieces = { min: 1, max: 999_999, message: '件数须为大于零的整数。' };

/** `formerEnd` is the last day that the activity has until now. It stays allowed, also where another program has set it. */
export function readActivity(fields: Fields, now: number, formerEnd?: Day | null): Activity {
  const type = fields.oneOf('type', promotionTypes);
  // isByProduct must name the same types that readMembers sends through byProduct. It decides
  // whether the rules get a group key, and changeActivity matches rules to members by barcode only
  // where it is true.
  return {
    type,
    name: fields.text('name', { max: 100, message: '请填写活动名称，最多100个字。' }),
    ...readPeriod(fields, type, storeDay(now), formerEnd),
    weekdays: readWeekdays(fields),
    isByProduct: type === 'buy_get' || type === 'quantity_discount' || type === 'quantity_price',
    members: readMembers(fields, type),
  };
}

function readPeriod(
  fields: Fields,
  type: PromotionType,
  today: Day,
  formerEnd?: Day | null,
): Pick<Activity, 'starts_on' | 'ends_on'> {
  const [starts_on, ends_on] = [readDay(fields, 'starts_on'), readDay(fields, 'ends_on')];
  // The other types may leave either day open. The error names the first of the two that is
  // missing.
  if (type === 'mixed_quantity_price' && !(starts_on && ends_on))
    throw invalidInput('请选择开始和结束日期。', starts_on ? 'ends_on' : 'starts_on');
  if (!ends_on) return { starts_on, ends_on };
  // The day may have changed at the device already, and not yet here.
  const latest = addDays(today, longestDays + 1);
  // Never true for an activity without a former end, as ends_on is set by now.
  const isKept = ends_on === formerEnd;
  // Days are compared as text, which works because year, month and day stand in this order. A
  // former end is no excuse here: once it has passed, it must be changed.
  if (ends_on < today) throw invalidInput(`最早可选 ${addDays(today, 1)}`, 'ends_on');
  // Accepts one day more than the message offers. On 2026-03-01 the message names 2027-03-01, and
  // 2027-03-02 still passes.
  if (ends_on > latest && !isKept) throw invalidInput(`最晚可选 ${addDays(today, longestDays)}`, 'ends_on');
  // Without a first day the length counts as 0, so neither check below applies. From 2026-03-01 to
  // 2027-03-01 are 365 days, which is just allowed.
  const days = starts_on ? daysFrom(starts_on, ends_on) : 0;
  if (days < 0) throw invalidInput('结束日期不能早于开始日期。', 'ends_on');
  if (days > longestDays && !isKept) throw invalidInput(`活动最长${longestDays}天，请把结束日期改早。`, 'ends_on');
  return { starts_on, ends_on };
}

function readDay(fields: Fields, name: string): Day | null {
  const day = fields.optionalText(name, { max: 10, message: '请选择正确的日期。' });
  if (day !== undefined && !isDay(day)) throw invalidInput('请选择正确的日期。', name);
  return day ?? null;
}

function readWeekdays({ values }: Fields): number[] {
  const days: unknown[] = Array.isArray(values.weekdays) ? values.weekdays : [];
  // Gives the days in ascending order and once each, whatever the order sent. Only numbers match,
  // not digits sent as text.
  const known = [0, 1, 2, 3, 4, 5, 6].filter((day) => days.includes(day));
  // Fewer known days than different values means that something else was among them. [1, 1, 3]
  // gives two of two and passes, while [1, 9] gives one of two and is refused.
  if (known.length === 0 || known.length < new Set(days).size) throw invalidInput('请至少选择一天。', 'weekdays');
  return known;
}

function readMembers(fields: Fields, type: PromotionType): Member[] {
  switch (type) {
    case 'buy_get':
      return byProduct(fields, 'product_quantities', (all, barcode) => {
        const product = all.record(barcode);
        return {
          buy_quantity: product.whole('buy_quantity', wholePieces),
          gift_quantity: product.whole('gift_quantity', wholePieces),
        };
      });
    case 'quantity_discount':
      return byProduct(fields, 'product_tiers', (all, barcode) => ({ tiers: readTiers(all, barcode, type) }));
    case 'quantity_price':
      // tier_total marks the prices as being for a whole tier. When an activity is changed,
      // piecePrices may put the stored prices per piece back in place of both values.
      return byProduct(fields, 'product_tiers', (all, barcode) => ({
        tiers: readTiers(all, barcode, type),
        price_mode: 'tier_total',
      }));
    case 'bound':
      return [readBound(fields)];
    case 'order_total':
      return [{ barcode: null, terms: readOrderOffer(fields) }];
    case 'mixed_quantity_price':
      return [{ barcode: null, terms: readMixed(fields) }];
  }
}

/** `name` holds what each product gives, by its barcode. */
function byProduct(
  fields: Fields,
  name: string,
  read: (all: Fields, barcode: string) => Partial<PromotionTerms>,
): Member[] {
  const all = fields.record(name);
  const first = fields.text('barcode', { message: '请先添加商品。' });
  if (!all.has(first)) throw invalidInput('请先添加商品。', 'barcode');
  // The product named in `barcode` leads and the set drops its second mention: B with the keys A,
  // B, C gives B, A, C. It has to be sent separately, as JavaScript lists short numeric keys by
  // size and not as they were sent. createActivity answers with the rule of this first one.
  const barcodes = new Set([first, ...Object.keys(all.values)]);
  return [...barcodes].map((barcode) => ({ barcode, terms: read(all, barcode) }));
}

function readBound(fields: Fields): Member {
  const barcode = fields.text('barcode', { message: '请选择主商品。' });
  const related_barcode = fields.text('related_barcode', { message: '请选择搭配商品。' });
  if (related_barcode === barcode) throw invalidInput('搭配商品不能和主商品相同。', 'related_barcode');
  const bound_quantity = fields.whole('bound_quantity', wholePieces);
  return { barcode, terms: { related_barcode, bound_quantity, bound_price: readAmount(fields, 'bound_price') } };
}

/** Takes an amount off, or a percentage. */
function readOrderOffer(fields: Fields): Partial<PromotionTerms> {
  const amount_threshold = readAmount(fields, 'amount_threshold');
  // Equal means both or neither were filled in, and exactly one is needed.
  if (fields.has('amount_off') === fields.has('discount_percent'))
    throw invalidInput('请填写减的金额或减免比例。', 'amount_off');
  if (fields.has('amount_off')) return { amount_threshold, amount_off: readAmount(fields, 'amount_off', 0.01) };
  return { amount_threshold, discount_percent: readPercent(fields) };
}

function readMixed(fields: Fields): Partial<PromotionTerms> {
  // Repeats are dropped before counting, so eleven entries with one repeated are ten products and
  // pass.
  const barcodes = [...new Set(fields.texts('products'))];
  if (barcodes.length < 1 || barcodes.length > mostTogether)
    throw invalidInput(`请选择1至${mostTogether}种商品`, 'products');
  // The products share one set of tiers, so this is a single rule, and its member has no barcode
  // of its own.
  return {
    products: barcodes.map((barcode) => ({ barcode })),
    tiers: readTiers(fields, 'tiers', 'mixed_quantity_price'),
  };
}
