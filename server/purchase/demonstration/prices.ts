/*
 * Makes up wholesaler offers out of the shop's own products. demoOffers reads a slice of products
 * by gid, lets a hash of wholesaler and barcode decide which of them are carried, and has offerFor
 * derive price, tiers and stock from further hashes. Nothing is drawn at random or stored, so an
 * unchanged product gives the same offer again. A caller goes on by passing the returned last gid
 * as the next after, and demoCombos works on whatever portion it is given.
 */
import { createHash } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import type { PriceTier } from '../../../contract/purchase';
import type { SupplierCombo, SupplierOffer } from '../runs/runs';
import type { Wholesaler } from '../runs/wholesalers';
import { demoPageOf } from './page';

interface SoldProduct {
  gid: number;
  barcode: string;
  name: string;
  retail_price: number;
  profit_percent: number;
  carton_quantity: number | null;
}

interface Manner {
  /** Of the shop's products, in percent. */
  assortment: number;
  /** Beside what the shop may pay. */
  level: number;
  /** In percent: articles whose page names no barcode, and those of which nobody knows whether they are there. */
  withoutEan: number;
  withoutStock: number;
}

const usual: Manner = { assortment: 70, level: 1, withoutEan: 2, withoutStock: 3 };
/**
 * Laid over the usual manner, so a missing field keeps its usual value. Draws end at 99, so a
 * value of 100 means every article: luvik never says whether something is there.
 */
const manners: Readonly<Record<string, Partial<Manner>>> = {
  carrefour: { assortment: 78, level: 1.06 },
  vital: { assortment: 72, level: 0.97 },
  nini: { assortment: 64, level: 0.99, withoutStock: 15 },
  luvik: { assortment: 40, level: 0.95, withoutEan: 45, withoutStock: 100 },
};

/** 0 to 99, the same at every reading. */
const chance = (...parts: readonly (string | number)[]): number =>
  createHash('md5').update(parts.join('|')).digest().readUInt32BE(0) % 100;

const toCents = (amount: number): number => Math.round(amount * 100) / 100;

export function countDemoProducts(db: Database): number {
  // A looser condition than in demoOffers, which also asks for a price and a usable margin, so the
  // count may exceed the rows that are read.
  return db.prepare<[], number>(`SELECT count(*) FROM products WHERE length(barcode) >= 12`).pluck().get() ?? 0;
}

/** About as many as there will be. */
export function expectedOffers(db: Database, { key }: Wholesaler): number {
  return Math.round((countDemoProducts(db) * (manners[key]?.assortment ?? usual.assortment)) / 100);
}

/** Invented offers for some of the products after this one, and the last product that was looked at. */
export function demoOffers(
  db: Database,
  wholesaler: Wholesaler,
  branch: string,
  after: number,
  products: number,
): { offers: SupplierOffer[]; last: number | undefined } {
  // A margin of null or 0 counts as 30, and those of -100 or less are left out because offerFor
  // divides by 1 + margin / 100. The order by gid is what lets the last row serve as a cursor.
  const rows = db
    .prepare<[number, number], SoldProduct>(
      `SELECT gid, barcode, name, retail_price, coalesce(nullif(profit_percent, 0), 30) AS profit_percent, carton_quantity
       FROM products WHERE gid > ? AND length(barcode) >= 12 AND retail_price > 0 AND coalesce(profit_percent, 0) > -100
       ORDER BY gid LIMIT ?`,
    )
    .all(after, products);
  const manner = { ...usual, ...manners[wholesaler.key] };
  return {
    offers: rows
      .filter(({ barcode }) => chance(wholesaler.key, barcode) < manner.assortment)
      .map((product) => offerFor(product, wholesaler.key, branch, manner)),
    last: rows.at(-1)?.gid,
  };
}

function offerFor(product: SoldProduct, key: string, branch: string, manner: Manner): SupplierOffer {
  const { barcode, gid, name, retail_price, profit_percent } = product;
  // The branch takes part in these draws, so price, tiers and stock differ between branches.
  // Assortment and missing barcodes are drawn without it and agree in all of them.
  const lucky = (what: string): number => chance(key, branch, barcode, what);
  const mayCost = retail_price / (1 + profit_percent / 100);
  // The draw moves the price between 0.82 and about 1.196 times the level. Sold at 1300 with 30
  // percent profit, a product may cost 1000; at level 0.97 and a draw of 50 the offer is 1000 *
  // 0.97 * 1.01 = 979.70.
  const price = toCents(mayCost * manner.level * (0.82 + lucky('price') * 0.0038));
  const code = `${key.slice(0, 2).toUpperCase()}${String(gid * 7 + 10_000)}`;
  return {
    code,
    ean: chance(key, barcode, 'ean') < manner.withoutEan ? '' : barcode,
    // Wholesalers write in Spanish, and in their own way.
    name: name.replace(/^[\p{Script=Han}\s]+/u, '') || name,
    price,
    tiers: lucky('tiers') < 30 ? tiersOf(price, product.carton_quantity || 12) : [],
    inStock: lucky('unknown') < manner.withoutStock ? null : lucky('stock') >= 7,
    url: demoPageOf(key, code),
  };
}

const tiersOf = (price: number, carton: number): PriceTier[] => [
  { unit_price: toCents(price * 0.95), minimum_quantity: carton, label: '整箱' },
  { unit_price: toCents(price * 0.91), minimum_quantity: carton * 5, label: '5 箱' },
];

/** Now and then two articles together. */
export function demoCombos(offers: readonly SupplierOffer[]): SupplierCombo[] {
  // Unknown stock (null) is good enough for a combo. Prices of 100 and 50 give 150 * 6 * 0.9 =
  // 810.
  const [first, second] = offers.filter(({ inStock }) => inStock !== false);
  if (!first || !second) return [];
  return [
    {
      name: `${first.name} + ${second.name}`,
      description: '6 + 6 件组合价',
      price: toCents((first.price + second.price) * 6 * 0.9),
      items: [first, second].map(({ code }) => ({ code, quantity: 6 })),
    },
  ];
}
