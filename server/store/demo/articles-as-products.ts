import { searchable } from '../search/words';
import type { Article, Shelf } from './assortment';
import { BarcodeIssuer } from './barcodes';
import type { Random } from './random';

const netUnits: Readonly<Record<string, string>> = { g: 'g', kg: 'kg', ml: 'mL', L: 'L', m: 'm' };
const grams: Readonly<Record<string, number>> = { kg: 1000, L: 1000 };

/** The columns of `products` that follow from what an article is; the rest is chance or bookkeeping. */
export function describe(article: Article, random: Random) {
  const { shelf, section, kind, size } = article;
  const price = priceOf(article);
  const total_fee_percent = section.taxPercent;
  const profit_percent = Math.max(12, shelf.profitPercent + random.whole(-3, 3) * 2);
  const cost_price = round(price / (1 + profit_percent / 100) / (1 + total_fee_percent / 100), 2);
  const carton_quantity = kind.loose ? 0 : random.of([6, 8, 10, 12, 12, 12, 20, 24]);
  const offered = !kind.loose && random.chance(0.06);
  const net_unit = kind.loose ? null : (netUnits[size.unit] ?? null);
  return {
    ...nameOf(article),
    unit_code: size.unit,
    specification: size.amount,
    retail_price: price,
    last_price: tens(price / random.between(1.03, 1.12)),
    cost_price,
    carton_price: round(cost_price * carton_quantity, 2),
    carton_quantity,
    total_fee_percent,
    profit_percent,
    promotion_start_quantity: offered ? 3 : 0,
    promotion_price: offered ? tens(price * 0.9) : 0,
    stock: kind.loose ? round(random.between(4, 60), 3) : random.chance(0.03) ? 0 : random.whole(1, 140),
    safe_stock: kind.loose ? 0 : random.of([0, 6, 12, 12, 24]),
    product_form: !kind.loose ? 'NORMAL' : weighedAhead(shelf) ? 'LABELLED_WEIGHT_WITH_EXPIRY' : 'DIRECT_SCALE',
    similar_code: similarCode(article),
    origin: kind.brands === 'chinese' ? 'CHINA' : 'ARGENTINA',
    net_quantity: net_unit && String(size.amount),
    net_unit,
  };
}

/** Capitals throughout, as the editor writes names too. */
function nameOf({ kind, variety, size, brand }: Article): { name: string; chinese_name: string; short_name: string } {
  const ownName = kind.headingOnly && variety.spanish !== '';
  const spanish = [ownName ? '' : kind.spanish, variety.spanish, brand?.spanish].filter(Boolean).join(' ');
  const chinese_name = `${brand?.chinese ?? ''}${variety.chinese}${ownName ? '' : kind.chinese}`;
  const suffix = `*${size.amount}${size.unit.toUpperCase()}`;
  return {
    name: `${chinese_name} ${spanish}`,
    chinese_name,
    short_name: `${spanish.slice(0, 19 - suffix.length).trim()}${suffix}`,
  };
}

/** Larger packs cost less by weight, and some makers are dearer than others. */
function priceOf({ kind, variety, size, brand }: Article): number {
  const [first = size] = kind.sizes;
  const amount = ({ amount, unit }: typeof size): number => amount * (grams[unit] ?? 1);
  const maker = brand ? 0.86 + ((brand.number * 37) % 100) / 240 : 0.8 + ((variety.spanish.length * 31) % 100) / 200;
  return tens(kind.price * (amount(size) / amount(first)) ** 0.9 * maker);
}

/** One maker's varieties of a size have one price and change it together. */
function similarCode({ kind, size, brand }: Article): string {
  if (!brand || kind.varieties.length < 3 || brand.number % 3 !== 0) return '';
  return `${searchable(brand.spanish)
    .replace(/[^A-Z]/g, '')
    .slice(0, 4)}${kind.price % 1000}-${size.amount}${size.unit}`.toUpperCase();
}

const weighedAhead = (shelf: Shelf): boolean => shelf.name === '肉类熟食' || shelf.name === '乳品冷藏';

const staples: Readonly<Record<string, number>> = {
  面包: 6,
  全脂牛奶: 6,
  汽水: 5,
  鸡蛋: 5,
  薯类: 4,
  葱类: 3,
  番茄: 3,
  马黛茶: 4,
  白糖: 3,
  葵花籽油: 4,
  意大利面: 3,
  啤酒: 4,
  矿泉水: 3,
  方便面: 3,
  小麦粉: 2,
};

/** Few products make most of the sales: what everybody needs, from the best known makers, and cheap things. */
export const demandFor = ({ kind, rank }: Article, price: number): number =>
  ((staples[kind.chinese] ?? 1) * (kind.loose ? 3 : 2 / (1 + rank) ** 1.1) * 3000) / (price + 3000);

/** Goods weighed ahead carry labels of the scale, which begin with 2; the rest has short codes that cashiers know. */
export class Barcodes {
  private readonly issuer = new BarcodeIssuer();
  private shortCode = 101;
  private scaleCode = 1;

  next({ kind, shelf, brand }: Article): string {
    if (brand) return this.issuer.next(brand.number, kind.brands === 'chinese');
    if (weighedAhead(shelf)) return `20${String(this.scaleCode++).padStart(5, '0')}`;
    return String(this.shortCode++);
  }
}

const round = (value: number, decimals: number): number => Number(value.toFixed(decimals));
export const tens = (price: number): number =>
  price > 15_000 ? Math.round(price / 100) * 100 : Math.round(price / 10) * 10;
