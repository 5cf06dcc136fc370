/*
 * Prices a cart step by step with whole cents as bigints and fractions that lose nothing, as a
 * yardstick for the faster code. Each line is first priced under the offers of its own product;
 * then mixed quantities, pairs and the offer on the whole order change the lines in place, in that
 * order, because each works on the prices left by the one before. A count of free pieces by
 * barcode keeps one piece from serving two offers on several lines. The cart's total is carried
 * along separately from the lines, so that a mistake in sharing out would show as a difference. A
 * rule whose amounts can't be priced is noted by id and changes nothing.
 */
import type { PromotionRule, PromotionTier } from '../../../contract/promotions';
import { Fraction } from '../prices/exact-under-test';
import type { CartLine } from './line';

/**
 * The price of a cart reckoned the slow way: piece by piece, in exact fractions, rounded only where money is charged.
 * It shares nothing with the till's own pricing, which is held against it.
 */

interface PlainLine {
  line: CartLine;
  /**
   * Cents for one piece at the ordinary price.
   */
  unit: bigint;
  /**
   * Cents for the whole line, lowered by each stage that applies.
   */
  total: bigint;
  /** Ids of rules. */
  applied: string;
  /**
   * Set while the line is priced by itself and left alone afterwards, even when an offer on the
   * cart replaces `applied`.
   */
  offer: string;
  /**
   * Set once a mixed quantity or a pair has changed the line; no pair takes it as a companion
   * after that.
   */
  isUsed: boolean;
}

/**
 * One companion line under a pair: how many of its pieces get the bound price, and how many cents
 * that takes off the line's present total.
 */
interface Pair {
  plain: PlainLine;
  taken: number;
  saved: bigint;
}

export interface PlainCart {
  lines: { total: number; applied: string; offer: string }[];
  /** Reckoned apart from the lines: what is shared out over them must add up to it. */
  total: number;
  /**
   * Sorted, each id once, so that two results can be compared directly.
   */
  leftOut: string[];
}

/**
 * The constructor prices the lines by themselves and `price` then changes them in place. An
 * instance is good for one call of `price`: a second would take the order's discount off totals
 * already reduced.
 */
class PlainPricing {
  readonly leftOut = new Set<string>();
  readonly #day: string;
  readonly #second: number;
  readonly #weekday: number;
  /**
   * In the order of the cart, which decides whose pieces are taken first.
   */
  readonly #lines: PlainLine[];
  /** Those that offers on the cart may change. */
  readonly #open: PlainLine[];
  /**
   * Lines with the same barcode pool their pieces here.
   */
  readonly #free = new Map<string, number>();
  #total = 0n;

  constructor(lines: readonly CartLine[], moment: Date) {
    // `toISOString` writes UTC, so the moment is first shifted by the zone's offset to make the
    // text show the local day. Two hours ahead of UTC, half past midnight on 7 May would otherwise
    // come out as 6 May.
    this.#day = new Date(moment.getTime() - moment.getTimezoneOffset() * 60_000).toISOString().slice(0, 10);
    this.#second = moment.getHours() * 3600 + moment.getMinutes() * 60 + moment.getSeconds();
    this.#weekday = moment.getDay();
    // Pricing a line asks which rules are in force, so day, second and weekday must be set before
    // this.
    this.#lines = lines.map((line) => this.#byItself(line));
    this.#open = this.#lines.filter(({ line }) => line.barcode && !line.scale_barcode);
    for (const { line } of this.#open) this.#free.set(line.barcode, this.#freeOf(line.barcode) + line.quantity);
    // The last time that the total is summed from the lines; from here on each stage adjusts it by
    // its own amount.
    this.#total = this.#lines.reduce((sum, { total }) => sum + total, 0n);
  }

  price(): PlainCart {
    const rules = new Map<string, PromotionRule>();
    for (const { line } of this.#open) {
      // A later copy overwrites an earlier one with the same id, so the line added last decides
      // the terms. A copy that isn't in force never gets in and so can't displace one that is.
      for (const rule of line.promotion_rules ?? []) if (rule.id && this.#isInForce(rule)) rules.set(rule.id, rule);
    }
    // Sorted as text, so '10' comes before '9'. This order settles which of two equally good
    // offers wins.
    const byId = [...rules.keys()].sort().flatMap((id) => rules.get(id) ?? []);
    for (const rule of byId) if (rule.type === 'mixed_quantity_price') this.#mix(rule);
    this.#bindAll(byId.filter(({ type }) => type === 'bound'));
    this.#takeOffOrder(byId.filter(({ type }) => type === 'order_total'));
    return {
      lines: this.#lines.map(({ total, applied, offer }) => ({ total: Number(total), applied, offer })),
      total: Number(this.#total),
      leftOut: [...this.leftOut].sort(),
    };
  }

  #freeOf(barcode = ''): number {
    return this.#free.get(barcode) ?? 0;
  }

  /** What `work` gives; the fallback for a rule whose amounts make no sense. */
  #try<Result>(rule: PromotionRule, fallback: Result, work: () => Result): Result {
    // `work` must change nothing that outlives a failure, because only its result is replaced by
    // the fallback.
    try {
      return work();
    } catch {
      this.leftOut.add(rule.id);
      return fallback;
    }
  }

  #isInForce(rule: PromotionRule): boolean {
    const secondOf = (time: string): number => {
      const [hours = 0, minutes = 0, seconds = 0] = time.split(':').map(Number);
      return hours * 3600 + minutes * 60 + seconds;
    };
    // A missing bound is replaced by the day itself, which makes its comparison true.
    const days = (first?: string | null, last?: string | null): boolean =>
      Date.parse(first || this.#day) <= Date.parse(this.#day) && Date.parse(last || this.#day) >= Date.parse(this.#day);
    if (!days(rule.starts_on, rule.ends_on)) return false;
    const slots = rule.schedule ?? [];
    if (slots.length === 0) return true;
    for (const slot of slots) {
      const isHour =
        secondOf(slot.starts_at || '00:00:00') <= this.#second && secondOf(slot.ends_at || '23:59:59') >= this.#second;
      if (slot.weekday === this.#weekday && isHour && days(slot.starts_on, slot.ends_on)) return true;
    }
    // Seven slots with seven different weekdays leave no day out and none twice.
    const isWholeWeek = slots.length === 7 && new Set(slots.map(({ weekday }) => weekday)).size === 7;
    // Each slot must span its whole day, 86 399 being the second 23:59:59, and have ended before
    // today. A slot without an end parses to NaN, which compares as false, so it never counts as
    // lapsed.
    const isLapsed = slots.every(
      ({ starts_at, ends_at, ends_on }) =>
        secondOf(starts_at || '00:00:00') === 0 &&
        secondOf(ends_at || '23:59:59') === 86_399 &&
        Date.parse(ends_on ?? '') < Date.parse(this.#day),
    );
    return isNumbered(rule) && isWholeWeek && isLapsed;
  }

  /**
   * Needs whole numbers for price and quantity, since `BigInt` throws on a fraction.
   */
  #byItself(line: CartLine): PlainLine {
    const unit = BigInt(line.unit_price_cents);
    const ordinary = unit * BigInt(line.quantity);
    const plain: PlainLine = { line, unit, total: ordinary, applied: '', offer: '', isUsed: false };
    for (const rule of line.promotion_rules ?? []) {
      if (!this.#isInForce(rule)) continue;
      const total = this.#try(rule, null, () => underRule(rule, line.quantity, unit));
      // The first offer that can be priced is taken even when it saves nothing, so that there is
      // one to show. Later ones must be strictly cheaper, so the earlier of two equals stays.
      if (total === null || (plain.offer && total >= plain.total)) continue;
      plain.offer = rule.id;
      if (total >= ordinary) continue;
      plain.total = total;
      plain.applied = rule.id;
    }
    return plain;
  }

  #mix(rule: PromotionRule): void {
    const taking = this.#open.filter(({ line }) => rule.products?.some(({ barcode }) => barcode === line.barcode));
    // every piece by itself, in the order of the cart
    const pieces = taking.flatMap((plain) => Array<PlainLine>(plain.line.quantity).fill(plain));
    const totals = new Map(taking.map((plain) => [plain, 0n]));
    const add = (plain: PlainLine, cents: bigint): unknown => totals.set(plain, (totals.get(plain) ?? 0n) + cents);
    let together = 0n;
    const isPriced = this.#try(rule, false, () => {
      let isReached = false;
      // Seven pieces with tiers of five and two are served as one five and then one two. Each tier
      // sees only what the larger ones left.
      for (const { quantity, total_price } of largestFirst(rule.tiers)) {
        const count = (pieces.length - (pieces.length % quantity)) / quantity;
        if (count === 0) continue;
        isReached = true;
        const price = centsOf(total_price) * BigInt(count);
        together += price;
        const taken = pieces.splice(0, count * quantity);
        // The price of the sets is shared by the number of pieces each line gave, not by what
        // those pieces cost.
        const given = [...new Set(taken)].map((plain) => ({
          plain,
          weight: BigInt(taken.filter((one) => one === plain).length),
        }));
        for (const [plain, cents] of shareOut(price, given)) add(plain, cents);
      }
      return isReached;
    });
    // Also reached when a later tier fails after earlier ones were shared out; the partial sums in
    // `totals` are simply dropped.
    if (!isPriced) return;
    // Pieces beyond the last full set pay the ordinary price, not that of the line's own offer.
    for (const plain of pieces) add(plain, plain.unit);
    together += pieces.reduce((sum, { unit }) => sum + unit, 0n);
    // One dearer line rejects the whole offer, even if the lines together would cost less.
    const isDearer = taking.some((plain) => (totals.get(plain) ?? 0n) > plain.total);
    const before = taking.reduce((sum, { total }) => sum + total, 0n);
    if (isDearer || together >= before) return;
    // Uses the prices of the sets themselves, not the sum of the shares, which keeps this total
    // independent of `shareOut`.
    this.#total += together - before;
    for (const plain of taking) {
      plain.total = totals.get(plain) ?? 0n;
      plain.applied = rule.id;
      plain.isUsed = true;
      // With no free pieces left, the barcode can serve neither as the product nor as the
      // companion of a pair.
      this.#free.set(plain.line.barcode, 0);
    }
  }

  /** What the rule would save now, line by line. */
  #pairs(rule: PromotionRule): Pair[] {
    const { barcode, related_barcode, bound_quantity = 0, bound_price } = rule;
    if (!barcode || barcode === related_barcode || bound_quantity < 1 || bound_price === undefined) return [];
    const price = Fraction.of(bound_price).times(100).roundHalfUp();
    // One product piece allows `bound_quantity` companions, but never more than are still free.
    // One A with a bound quantity of 2 and five free B gives 2.
    let left = Math.min(this.#freeOf(barcode) * bound_quantity, this.#freeOf(related_barcode));
    const pairs: Pair[] = [];
    for (const plain of this.#open) {
      if (plain.line.barcode !== related_barcode || plain.isUsed || price >= plain.unit) continue;
      const taken = Math.min(left, plain.line.quantity);
      // Reckoned from the ordinary price: the pair replaces the line's own offer and doesn't add
      // to it. With two of five pieces at 300 and the rest at 500 that is 2100.
      const total = BigInt(taken) * price + BigInt(plain.line.quantity - taken) * plain.unit;
      // A line that is already as cheap is passed over before `left` shrinks, so the allowance
      // goes on to the next line.
      if (taken === 0 || total >= plain.total) continue;
      pairs.push({ plain, taken, saved: plain.total - total });
      left -= taken;
    }
    return pairs;
  }

  #bindAll(rules: readonly PromotionRule[]): void {
    const savedBy = (rule: PromotionRule): bigint =>
      this.#try(rule, 0n, () => this.#pairs(rule).reduce((sum, { saved }) => sum + saved, 0n));
    // Rules that failed count as saving nothing and drop out here, which is why the second
    // reckoning below needs no fallback.
    const ranked = rules.map((rule) => ({ rule, saved: savedBy(rule) })).filter(({ saved }) => saved > 0n);
    // The ranking is by what each rule would save before any pair is applied. Equal savings fall
    // back to the id.
    for (const { rule } of ranked.sort((a, b) => Number(b.saved - a.saved) || (a.rule.id < b.rule.id ? -1 : 1))) {
      const { barcode = '', related_barcode = '', bound_quantity = 1 } = rule;
      let used = 0;
      // Reckoned anew, because a better pair may have used up pieces or lines since the ranking.
      // The list is complete before the loop changes any line.
      for (const { plain, taken, saved } of this.#pairs(rule)) {
        plain.total -= saved;
        this.#total -= saved;
        plain.applied = rule.id;
        plain.isUsed = true;
        used += taken;
      }
      // A product piece that is only partly used up counts as used: three companions at two per
      // piece cost two pieces.
      this.#free.set(barcode, this.#freeOf(barcode) - Math.ceil(used / bound_quantity));
      this.#free.set(related_barcode, this.#freeOf(related_barcode) - used);
    }
  }

  #takeOffOrder(rules: readonly PromotionRule[]): void {
    const base = this.#open.reduce((sum, { total }) => sum + total, 0n);
    // With nothing to pay, the weights for sharing out would add up to zero, and the shares divide
    // by that sum.
    if (base === 0n) return;
    let best = { id: '', off: 0n };
    for (const rule of rules) {
      const off = this.#try(rule, 0n, () => {
        if (
          Fraction.of(rule.amount_threshold ?? '')
            .times(100)
            .roundHalfUp() > base
        )
          return 0n;
        // An amount off takes precedence; the percentage counts only when there is none.
        const amount = rule.amount_off
          ? Fraction.of(rule.amount_off).times(100)
          : Fraction.of(rule.discount_percent ?? 0)
              .times(base)
              .over(100);
        // The discount never exceeds what the lines cost, so no total falls below zero.
        return amount.compare(base) > 0 ? base : amount.roundHalfUp();
      });
      // Strictly more is needed, so the first by id wins among equals. If none takes anything off,
      // the shares below are all zero and the lines stay as they are.
      if (off > best.off) best = { id: rule.id, off };
    }
    this.#total -= best.off;
    const weights = this.#open.map((plain) => ({ plain, weight: plain.total }));
    for (const [plain, cents] of shareOut(best.off, weights)) {
      if (cents === 0n) continue;
      plain.total -= cents;
      plain.applied = best.id;
    }
  }
}

/**
 * Exactly three parts between colons: the type, digits alone, and a tail that isn't empty.
 */
const isNumbered = ({ id }: PromotionRule): boolean => {
  const [type, number = '', tail, ...more] = id.split(':');
  return type === 'quantity_discount' && number !== '' && !/\D/.test(number) && Boolean(tail) && more.length === 0;
};

/**
 * Sorts a copy, so the rule's own tiers keep their order. Tiers of equal size stay in the order
 * given, which the search for a reached tier relies on.
 */
const largestFirst = (tiers: readonly PromotionTier[] = []): PromotionTier[] =>
  [...tiers].sort((a, b) => b.quantity - a.quantity);

/** Refuses parts of a cent. */
function centsOf(pesos: number | undefined): bigint {
  // A price of 0.125 is 12.5 cents and throws; the caller's `#try` then leaves the rule out.
  const cents = Fraction.of(pesos ?? '').times(100);
  if (cents.compare(cents.roundDown()) !== 0) throw new Error(`${pesos} has parts of a cent.`);
  return cents.roundDown();
}

/** Rounded down; the cents left over go to those who lost most by it, the earlier first. */
function shareOut(
  amount: bigint,
  among: readonly { plain: PlainLine; weight: bigint }[],
): (readonly [PlainLine, bigint])[] {
  // Must not be zero, since every share is divided by it.
  const whole = among.reduce((sum, { weight }) => sum + weight, 0n);
  const exact = among.map(({ weight }) => Fraction.of(amount).times(weight).over(whole));
  const lost = exact.map((share) => share.minus(share.roundDown()));
  // 600 over weights of 1000, 2000 and 3001 rounds down to 99, 199 and 300, so two cents are
  // missing. They go to the first two, which lost about 0.98 and 0.97.
  let missing = amount - exact.reduce((sum, share) => sum + share.roundDown(), 0n);
  const extra = new Set<number>();
  for (; missing > 0n; missing -= 1n) {
    let most = -1;
    for (const [index, loss] of lost.entries()) {
      // Each line gets at most one extra cent, and only a strictly greater loss displaces an
      // earlier line.
      if (!extra.has(index) && (most < 0 || loss.compare(lost[most] ?? 0) > 0)) most = index;
    }
    extra.add(most);
  }
  return among.map(({ plain }, index) => [plain, (exact[index]?.roundDown() ?? 0n) + (extra.has(index) ? 1n : 0n)]);
}

function underRule(rule: PromotionRule, quantity: number, unit: bigint): bigint {
  const ordinary = unit * BigInt(quantity);
  const cheaper = (total: bigint): bigint => (total < ordinary ? total : ordinary);
  const { tiers = [], buy_quantity: buy = 0, gift_quantity: gift = 0 } = rule;
  if (rule.type === 'buy_get') {
    let total = 0n;
    // Seven pieces under two plus one hold six in full sets. Of those, the first two of every
    // three are paid, and the seventh is paid because its set isn't full: five in all.
    const inSets = quantity - (quantity % (buy + gift));
    for (let piece = 0; piece < quantity; piece += 1) {
      if (piece >= inSets || piece % (buy + gift) < buy) total += unit;
    }
    return total;
  }
  if (rule.type === 'quantity_price' && rule.price_mode === 'tier_total') {
    // Two tiers of one size would leave the price open, so the rule is refused rather than one of
    // them picked.
    if (tiers.length === 0 || new Set(tiers.map((tier) => tier.quantity)).size < tiers.length) throw new Error('Tiers');
    // Converts all prices up front, so a tier with parts of a cent spoils the rule even if the
    // line never reaches that tier.
    const prices = largestFirst(tiers).map((tier) => ({ size: tier.quantity, price: centsOf(tier.unit_price) }));
    let [total, left] = [0n, quantity];
    for (const { size, price } of prices) {
      for (; left >= size; left -= size) total += price;
    }
    return cheaper(total + BigInt(left) * unit);
  }
  // Offers on the cart end here too: by itself the line costs the ordinary price under them,
  // though they can still be the offer shown.
  if (rule.type !== 'quantity_price' && rule.type !== 'quantity_discount') return ordinary;
  // Reversed before the stable sort, so that the later of two tiers of equal size is found first.
  const tier = largestFirst(tiers.toReversed()).find((one) => one.quantity <= quantity);
  if (!tier) return ordinary;
  if (rule.type === 'quantity_price') {
    return cheaper(
      Fraction.of(tier.unit_price ?? '')
        .times(100)
        .roundHalfUp() * BigInt(quantity),
    );
  }
  const price = Fraction.of(100)
    .minus(tier.discount_percent ?? 0)
    .over(100)
    .times(unit);
  // The rounding is done on one piece before multiplying. 15 % off 1999 is 1699.15: 1699 to the
  // cent, or 17 whole pesos and so 1700 for a numbered discount.
  const charged = isNumbered(rule) ? price.over(100).roundHalfUp() * 100n : price.roundHalfUp();
  return cheaper(charged * BigInt(quantity));
}

/**
 * Makes a fresh instance for each cart, since pricing uses up its state.
 */
export const plainCart = (lines: readonly CartLine[], moment: Date): PlainCart =>
  new PlainPricing(lines, moment).price();
