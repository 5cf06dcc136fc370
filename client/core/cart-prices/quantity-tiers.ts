import type { PromotionRule, PromotionTier } from '../../../contract/promotions';

/** What a number of pieces costs together: "3 for $ 1.000". All money here is in whole cents but for the tiers' prices. */

interface QuantityTier {
  quantity: number;
  /** Of all its pieces together, in pesos with at most two decimals. */
  total_price: string | number;
}

interface QuantityTierPreview {
  /** The tiers that were used, the largest first. */
  groups: { quantity: number; count: number; total_cents: number }[];
  /** Pieces left over, at their ordinary price. */
  remainder: number;
  ordinary_cents: number;
  total_cents: number;
}

/** What the tiers need to know of a line in the cart. */
export interface TierLine {
  readonly barcode: string;
  /** The whole label of a weighed product, whose price is the label's. */
  readonly scale_barcode?: string;
  readonly quantity: number;
  readonly unit_price_cents: number;
}

/** Pesos with at most two decimals, in cents. */
function centsOf(pesos: unknown): number {
  const [, whole, decimals = ''] = /^(\d+)(?:\.(\d{1,2}))?$/.exec(String(pesos)) ?? [];
  if (whole === undefined) throw new Error('价格最多填写两位小数');
  return safe(Number(whole + decimals.padEnd(2, '0')), '价格太大，请检查');
}

function safe(cents: number, message: string): number {
  if (!Number.isSafeInteger(cents)) throw new Error(message);
  return cents;
}

function priceTiers(
  quantity: number,
  tiers: readonly QuantityTier[],
  unitPrice: string | number,
  mostTiers = Number.POSITIVE_INFINITY,
): QuantityTierPreview {
  if (!Number.isSafeInteger(quantity) || quantity < 0) throw new Error('件数须为整数');
  if (!Array.isArray(tiers) || tiers.length < 1 || tiers.length > mostTiers) throw new Error('请填写 1 至 6 档价格');
  const prices = new Map<number, number>();
  for (const tier of tiers) {
    if (!Number.isSafeInteger(tier.quantity) || tier.quantity < 1 || prices.has(tier.quantity)) {
      throw new Error('每档件数须为整数，且不能重复');
    }
    prices.set(tier.quantity, centsOf(tier.total_price));
  }

  const groups: QuantityTierPreview['groups'] = [];
  let remainder = quantity;
  // The largest tier first and as often as it fits: the rule that a cashier can explain.
  for (const [size, cents] of [...prices].sort(([a], [b]) => b - a)) {
    const count = Math.floor(remainder / size);
    if (count === 0) continue;
    groups.push({ quantity: size, count, total_cents: count * cents });
    remainder -= count * size;
  }
  const ordinary_cents = remainder * centsOf(unitPrice);
  const total = groups.reduce((sum, group) => sum + group.total_cents, ordinary_cents);
  return { groups, remainder, ordinary_cents, total_cents: safe(total, '合计超出范围') };
}

/** What so many pieces cost under one to six tiers; fails with a message for the user. */
export function calculate(
  quantity: number,
  tiers: readonly QuantityTier[],
  unitPrice: string | number,
): QuantityTierPreview {
  return priceTiers(quantity, tiers, unitPrice, 6);
}

/** The same total for a saved rule, which may have more tiers than the trial takes. */
export function quantityTotalMinor(quantity: number, unitPriceCents: number, tiers: readonly PromotionTier[]): number {
  const stored = tiers.map(({ quantity: size, total_price, unit_price }) => ({
    quantity: Number(size),
    total_price: total_price ?? unit_price ?? '',
  }));
  return priceTiers(quantity, stored, unitPriceCents / 100).total_cents;
}

/**
 * The amount in whole cents by weight, adding up to it exactly: the cents that rounding down leaves over go to the
 * largest remainders, the earlier first.
 */
export function sharesOf(amount: number, weights: readonly number[]): number[] {
  const whole = BigInt(weights.reduce((sum, weight) => sum + weight, 0));
  const rests: { index: number; rest: bigint }[] = [];
  let missing = amount;
  const shares = weights.map((weight, index) => {
    if (weight === 0) return 0;
    const exact = BigInt(amount) * BigInt(weight);
    const share = Number(exact / whole);
    rests.push({ index, rest: exact % whole });
    missing -= share;
    return share;
  });
  rests.sort((a, b) => Number(b.rest - a.rest));
  for (const { index } of rests.slice(0, missing)) shares[index] = (shares[index] ?? 0) + 1;
  return shares;
}

/**
 * What the lines cost that share a rule's tiers, whichever of its products their pieces are: by the line's place in the
 * cart. Empty when there are too few pieces for any tier.
 */
export function mixedTotalsMinor(
  lines: readonly TierLine[],
  rule: Pick<PromotionRule, 'products' | 'tiers'>,
): Map<number, number> {
  const barcodes = new Set(rule.products?.map(({ barcode }) => barcode));
  const taking: { index: number; free: number; total: number; unit: number }[] = [];
  for (const [index, line] of lines.entries()) {
    const free = Number(line.quantity);
    if (!barcodes.has(line.barcode) || line.scale_barcode || !Number.isSafeInteger(free) || free <= 0) continue;
    taking.push({ index, free, total: 0, unit: line.unit_price_cents });
  }
  let pool = taking.reduce((sum, { free }) => sum + free, 0);
  let isApplied = false;
  const tiers = (rule.tiers ?? []).map(({ quantity, total_price }) => ({ size: Number(quantity), total_price }));
  const usable = tiers.filter(({ size }) => Number.isSafeInteger(size) && size >= 1);
  for (const { size, total_price } of usable.sort((a, b) => b.size - a.size)) {
    const count = Math.floor(pool / size);
    if (count === 0) continue;
    const price = safe(count * centsOf(total_price), '价格太大，请检查');
    let needed = count * size;
    pool -= needed;
    const given = taking.map((line) => {
      const pieces = Math.min(line.free, needed);
      line.free -= pieces;
      needed -= pieces;
      return pieces;
    });
    for (const [place, share] of sharesOf(price, given).entries()) {
      const line = taking[place];
      if (line) line.total += share;
    }
    isApplied = true;
  }
  if (!isApplied) return new Map();
  return new Map(taking.map(({ index, free, total, unit }) => [index, total + free * unit]));
}
