/*
 * Reads amounts, percentages and tiers from the fields of a request and throws on the first value
 * that doesn't fit. Each tier is checked by itself first, then against the one before it.
 */
import { mostTiers, type PromotionTier, type TierType } from '../../contract/promotions';
import { invalidInput } from '../requests/errors';
import type { Fields } from '../requests/input';

const largestAmount = 999_999_999;
const mostPieces = 999_999;

/**
 * True if rounding to two decimals changes nothing: 12.5 passes, while 900.001 becomes 900 and
 * fails.
 */
const hasCents = (value: number): boolean => Number(value.toFixed(2)) === value;

/** Pesos, to the centavo. */
export function readAmount(fields: Fields, name: string, min = 0): number {
  const amount = fields.number(name, {
    min,
    max: largestAmount,
    message: min > 0 ? '金额须大于零。' : '请填写正确的金额。',
  });
  if (!hasCents(amount)) throw invalidInput('价格最多填写两位小数', name);
  return amount;
}

export function readPercent(fields: Fields): number {
  const name = 'discount_percent';
  const percent = fields.number(name, { min: 0.01, max: 100, message: '减免比例须大于零，最多100。' });
  if (!hasCents(percent)) throw invalidInput('减免比例最多填写两位小数', name);
  return percent;
}

/** The more pieces, the larger the tier; and what several cost together rises too. */
export function readTiers(fields: Fields, name: string, type: TierType): PromotionTier[] {
  const most = mostTiers[type];
  const tiers = fields.records(name).map((tier): PromotionTier => {
    const quantity = tier.whole('quantity', { min: 1, max: mostPieces, message: '件数须为大于零的整数。' });
    if (type === 'quantity_discount') return { quantity, discount_percent: readPercent(tier) };
    // For quantity_price, unit_price holds what the whole tier costs, not one piece.
    const price = type === 'quantity_price' ? 'unit_price' : 'total_price';
    return { quantity, [price]: readAmount(tier, price, 0.01) };
  });
  if (tiers.length < 1 || tiers.length > most) throw invalidInput(`请设置1至${most}档。`, name);
  for (const [index, tier] of tiers.entries()) {
    // The first tier has none below it and is skipped.
    const lower = tiers[index - 1];
    if (!lower) continue;
    // Equal quantities are refused too, so no two tiers start at the same count.
    if (tier.quantity <= lower.quantity) throw invalidInput('每档件数须比上一档多。', 'quantity');
    if (type === 'mixed_quantity_price' && Number(tier.total_price) <= Number(lower.total_price))
      throw invalidInput('每档合计须比上一档高。', 'total_price');
    if (type === 'quantity_price' && isDearerByPiece(tier, lower))
      throw invalidInput(`满${tier.quantity}件的单价不能高于满${lower.quantity}件的单价。`, 'unit_price');
  }
  return tiers;
}

/** Fractions of a centavo matter here, so nothing is divided. */
function isDearerByPiece(tier: PromotionTier, lower: PromotionTier): boolean {
  const cents = ({ unit_price = 0 }: PromotionTier): bigint => BigInt(Math.round(unit_price * 100));
  // Compares by cross-multiplying. Two for 1500 and three for 2250.01 give 225001 × 2 = 450002
  // against 150000 × 3 = 450000, so the latter is dearer. Equal prices pass. BigInt is needed
  // because the largest amount times the most pieces exceeds what a number holds exactly.
  return cents(tier) * BigInt(lower.quantity) > cents(lower) * BigInt(tier.quantity);
}
