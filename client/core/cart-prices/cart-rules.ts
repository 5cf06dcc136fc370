import type { PromotionRule } from '../../../contract/promotions';
import { scaleDecimalHalfUp } from '../prices/decimals';
import { attempt, type CartLine, described, type LeftOut, type LinePricing, piecesOf, unitPriceOf } from './line';
import { mixedTotalsMinor, sharesOf } from './quantity-tiers';

/** The offers that look at more than one line. Each finds the prices that those before it left. */

export interface CartPlace {
  readonly line: CartLine;
  readonly pricing: LinePricing;
  /** A companion already: a second pair leaves the line alone. */
  isPaired: boolean;
}

/** Pieces that no offer on several lines has used, by barcode. */
type FreePieces = Map<string, number>;

interface Change {
  place: CartPlace;
  total: number;
}

function charge(changes: readonly Change[], rule: PromotionRule): void {
  const applied = described(rule);
  for (const { place, total } of changes) {
    const discount = place.pricing.original - total;
    Object.assign(place.pricing, { total, discount, applied } satisfies Partial<LinePricing>);
  }
}

/** Any six of these for one price. An offer that would make one of its lines dearer doesn't count at all. */
export function applyMixedQuantities(
  places: readonly CartPlace[],
  free: FreePieces,
  rules: readonly PromotionRule[],
  leftOut?: LeftOut,
): void {
  const lines = places.map(({ line }) => line);
  for (const rule of rules) {
    const totals = attempt(rule, () => mixedTotalsMinor(lines, rule), leftOut) ?? [];
    const changes = [...totals].flatMap(([index, total]): Change[] => {
      const place = places[index];
      return place ? [{ place, total }] : [];
    });
    if (changes.some(({ place, total }) => total > place.pricing.total)) continue;
    if (!changes.some(({ place, total }) => total < place.pricing.total)) continue;
    charge(changes, rule);
    for (const { place } of changes) free.set(place.line.barcode, 0);
  }
}

interface Companion extends Change {
  taken: number;
}

/** The lines that a product brings down in price, as far as its pieces reach. */
function companionsOf(rule: PromotionRule, places: readonly CartPlace[], free: FreePieces): Companion[] {
  const { barcode = '', related_barcode: related = '' } = rule;
  const perPiece = Number(rule.bound_quantity);
  const price = String(rule.bound_price ?? '').trim();
  const isComplete = barcode && barcode !== related && Number.isInteger(perPiece) && perPiece >= 1;
  if (!isComplete || !price || !(Number(price) >= 0)) return [];
  const bound = scaleDecimalHalfUp(price, 100);
  let allowance = Math.min((free.get(barcode) ?? 0) * perPiece, free.get(related) ?? 0);
  const companions: Companion[] = [];
  for (const place of places) {
    if (place.line.barcode !== related || place.isPaired) continue;
    const unit = unitPriceOf(place.line);
    const taken = Math.min(allowance, piecesOf(place.line));
    const total = place.pricing.original - taken * (unit - bound);
    if (taken <= 0 || total >= place.pricing.total) continue;
    companions.push({ place, total, taken });
    allowance -= taken;
  }
  return companions;
}

const sum = (values: readonly number[]): number => values.reduce((total, value) => total + value, 0);

/** A cheaper companion for each piece of a product; the pair that saves most comes first. */
export function applyBoundPairs(
  places: readonly CartPlace[],
  free: FreePieces,
  rules: readonly PromotionRule[],
  leftOut?: LeftOut,
): void {
  const ranked = rules.flatMap((rule) => {
    const companions = attempt(rule, () => companionsOf(rule, places, free), leftOut) ?? [];
    return companions.length
      ? [{ rule, benefit: sum(companions.map((one) => one.place.pricing.total - one.total)) }]
      : [];
  });
  for (const { rule } of ranked.sort((a, b) => b.benefit - a.benefit)) {
    const companions = companionsOf(rule, places, free);
    const used = sum(companions.map(({ taken }) => taken));
    if (used === 0) continue;
    const { barcode = '', related_barcode: related = '' } = rule;
    free.set(barcode, (free.get(barcode) ?? 0) - Math.ceil(used / Number(rule.bound_quantity)));
    free.set(related, (free.get(related) ?? 0) - used);
    charge(companions, rule);
    for (const { place } of companions) place.isPaired = true;
  }
}

function orderDiscount(rule: PromotionRule, base: number): number {
  if (base < scaleDecimalHalfUp(rule.amount_threshold, 100)) return 0;
  const off =
    Number(rule.amount_off) > 0
      ? scaleDecimalHalfUp(rule.amount_off, 100)
      : scaleDecimalHalfUp(rule.discount_percent ?? 0, base, 100);
  return Math.min(base, off);
}

/** The offer on the whole order that takes most off, shared out over the lines by what they cost. */
export function applyOrderTotal(
  places: readonly CartPlace[],
  rules: readonly PromotionRule[],
  leftOut?: LeftOut,
): void {
  const totals = places.map(({ pricing }) => pricing.total);
  const base = sum(totals);
  if (base === 0) return;
  let best: { rule: PromotionRule; discount: number } | null = null;
  for (const rule of rules) {
    const discount = attempt(rule, () => orderDiscount(rule, base), leftOut) ?? 0;
    if (discount > (best?.discount ?? 0)) best = { rule, discount };
  }
  if (!best) return;
  const cuts = sharesOf(best.discount, totals);
  const changes = places.flatMap((place, index): Change[] => {
    const cut = cuts[index];
    return cut ? [{ place, total: place.pricing.total - cut }] : [];
  });
  charge(changes, best.rule);
}
