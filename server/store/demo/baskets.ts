/*
 * Makes up the contents of a sales ticket and the way it was paid. Baskets.next draws products by
 * their demand, prices each line as of the ticket's day and may add a typed line without a
 * product. The caller then sums the lines and hands that total to paymentsOf, which splits it into
 * one or two payments. Both work with the Random they are given, so the order of calls decides
 * which values each one draws.
 */
import type { Cents, Day } from '../../../contract/values';
import { tens } from './articles-as-products';
import type { StockedProduct } from './fill-products';
import { Lottery, type Random } from './random';

interface Offer {
  type: 'quantity_discount' | 'buy_get';
  description: string;
}

export interface TicketLine {
  /** Absent where only a price was typed. */
  product?: StockedProduct;
  name: string;
  quantity: number;
  /** Of one piece without offers. */
  unitCents: Cents;
  costCents: Cents;
  amountCents: Cents;
  offer?: Offer;
}

/** What the till's keys for goods without a barcode say. */
const typedGoods = ['ALMACEN', 'VERDULERIA', 'FIAMBRERIA', 'PANADERIA', 'BAZAR'] as const;
const discounted: Offer = { type: 'quantity_discount', description: '满3件享9折' };
const withGift: Offer = { type: 'buy_get', description: '买2件送1件' };

/** What people carry to the till. */
export class Baskets {
  /**
   * A draw gives a position in `products`, so the weights must stay in the same order as that
   * list.
   */
  private readonly demand: Lottery;

  constructor(
    private readonly random: Random,
    private readonly products: readonly StockedProduct[],
  ) {
    this.demand = new Lottery(products.map((product) => product.demand));
  }

  next(day: Day, daysAgo: number): TicketLine[] {
    const { random } = this;
    const chosen = new Map<number, TicketLine>();
    // Squaring leans towards small baskets: a draw of 0.5 gives 1 + floor(0.25 * 12) = 4 tries.
    for (let left = 1 + Math.floor(random.next() ** 2 * 12); left > 0; left--) {
      const product = this.products[this.demand.draw(random)];
      // A product drawn twice uses up a try without a second line, so a ticket holds a product at
      // most once.
      if (product && !chosen.has(product.gid)) chosen.set(product.gid, this.bought(product, day, daysAgo));
    }
    const lines = [...chosen.values()];
    // Also keeps a ticket from being empty when no try found a product.
    if (lines.length === 0 || random.chance(0.04)) lines.push(this.typed(daysAgo));
    return lines;
  }

  private bought(product: StockedProduct, day: Day, daysAgo: number): TicketLine {
    const { random } = this;
    const quantity = product.loose
      ? Math.round(random.between(0.15, 2.2) * 1000) / 1000
      : random.chance(0.22)
        ? random.whole(2, 6)
        : 1;
    const then = pricesThen(daysAgo);
    // Days are compared as text, which works because both are written year first. The prices are
    // in pesos, hence the last factor for cents.
    const unitCents = tens((day < product.priceSince ? product.earlierPrice : product.price) * then) * 100;
    const costCents = Math.round(product.cost * then * 100);
    const line = { product, name: product.name, quantity, unitCents, costCents };
    const full = { ...line, amountCents: Math.round(unitCents * quantity) };
    if (product.loose) return full;
    // Product 34 at 100000 cents, three pieces: 300000 becomes 270000. Product 697 fits both
    // offers, but with two pieces it fails this test and gets the gift below.
    if (product.gid % 17 === 0 && quantity > 2)
      return { ...full, amountCents: Math.round(full.amountCents * 0.9), offer: discounted };
    // The till sells the free one on the same line.
    if (product.gid % 41 === 0 && quantity === 2) return { ...full, quantity: 3, offer: withGift };
    return full;
  }

  private typed(daysAgo: number): TicketLine {
    const unitCents = tens(this.random.between(300, 9000) * pricesThen(daysAgo)) * 100;
    return { name: this.random.of(typedGoods), quantity: 1, unitCents, costCents: 0, amountCents: unitCents };
  }
}

/** Compared with today's: each month things get dearer. */
const pricesThen = (daysAgo: number): number => 0.975 ** Math.floor(daysAgo / 30);

export interface TicketPayment {
  method: string;
  /** Of dollars: US cents. */
  amountCents: Cents;
  /** Of dollars, where their rate is sure. */
  pesosCents?: Cents;
}

/** How often people pay in each way. */
const ways = [
  ['pesos', 27],
  ['mercado_pago', 21],
  ['debit', 17],
  ['credit', 11],
  ['qr', 9],
  ['cuenta_dni', 7],
  ['transfer', 5],
  ['point', 2],
  ['fiado', 1],
  ['pvs', 0.5],
  ['coupon', 0.5],
] as const;
/**
 * The draw is an index into `ways`. The shares add up to 101: they are weights, not percentages.
 */
const chosenWays = new Lottery(ways.map(([, share]) => share));
const dollarRate = 1450;

export function paymentsOf(random: Random, total: Cents, daysAgo: number): TicketPayment[] {
  const method = ways[chosenWays.draw(random)]?.[0] ?? 'pesos';
  const rate = tens(dollarRate * pricesThen(daysAgo));
  const dollars = Math.floor(total / 100 / rate);
  if (dollars > 0 && random.chance(0.02)) return inDollars(random, dollars, rate, total);
  // Cash, totals under 5000 pesos and most others are paid in one way.
  if (method === 'pesos' || total < 500_000 || !random.chance(0.08)) return [{ method, amountCents: total }];
  // The other part is what remains after this one, so the two add up to the total exactly.
  const cash = tens((total / 100) * random.between(0.2, 0.7)) * 100;
  return [
    { method: 'pesos', amountCents: cash },
    { method, amountCents: total - cash },
  ];
}

/** The rest in pesos. An older program didn't write down every rate. */
function inDollars(random: Random, dollars: number, rate: number, total: Cents): TicketPayment[] {
  // With 13 dollars at 1450, a total of 2000000 cents leaves 115000 to pay in pesos.
  const pesosCents = dollars * rate * 100;
  const paid = { method: 'dollars', amountCents: dollars * 100, ...(random.chance(0.8) && { pesosCents }) };
  return total > pesosCents ? [paid, { method: 'pesos', amountCents: total - pesosCents }] : [paid];
}
