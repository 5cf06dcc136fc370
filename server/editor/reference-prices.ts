import type { Database } from 'better-sqlite3';
import { unitPrice } from '../../client/label-print/drawing/unit-price';
import type {
  ExchangeRatePrice,
  PosProduct,
  PriceHistory,
  ReferencePrice,
  UnitPricePreview,
} from '../../contract/editor';
import type { LabelRegion } from '../../contract/label-print';
import type { Day } from '../../contract/values';
import { addDays, storeDay } from '../store/store-time';

/** The newest change first: what the product cost until then. */
export function priceHistory(db: Database, gid: number): PriceHistory {
  const history = db
    .prepare<[number], PriceHistory['history'][number]>(
      'SELECT retail_price, changed_at FROM price_history WHERE gid = ? ORDER BY changed_at DESC LIMIT 10',
    )
    .all(gid);
  return { history, history_supported: true };
}

/** Pesos for a dollar. There is no bank to ask here: an invented rate that rises by a little more than 2 % a month. */
export function dollarRate(day: Day): number {
  const days = (Date.parse(day) - Date.parse('2025-01-01')) / 86_400_000;
  const wobble = Math.sin(days / 5) * 6 + Math.sin(days / 17) * 11;
  return Math.round((1180 * 1.0007 ** days + wobble) * 100) / 100;
}

/** What today's price would be, had it followed the dollar since its last change. */
export function exchangeRatePrice(db: Database, product: PosProduct, now: number): ExchangeRatePrice {
  const changedAt = priceHistory(db, product.gid).history[0]?.changed_at ?? product.updated_at;
  const changedOn = storeDay(Date.parse(changedAt));
  const historicalRate = dollarRate(changedOn);
  const todayRate = dollarRate(storeDay(now));
  const dollars = product.retail_price / historicalRate;
  const exact = dollars * todayRate;
  const reference = exact < 10 ? Math.round(exact * 100) / 100 : Math.round(exact / 10) * 10;
  const change = product.retail_price > 0 ? (reference / product.retail_price - 1) * 100 : 0;
  return {
    reference_price: reference,
    retail_price: product.retail_price,
    price_changed_at: changedAt,
    historical_rate_on: changedOn,
    historical_rate: historicalRate,
    today_rate: todayRate,
    usd_amount: Math.round(dollars * 100) / 100,
    change_percent: Math.round(change * 100) / 100,
  };
}

const minimumSamples = 3;

/** What one shop asks; with its name only where the two owners have agreed on it. */
interface OthersPrice {
  shop_name?: string;
  price: number;
  date: Day;
}

/** There is no market around a demonstration: up to ten shops that ask about as much as this one. */
export function inventedMarket(product: PosProduct, now: number): OthersPrice[] {
  return Array.from({ length: product.gid % 11 }, (_, shop) => {
    const difference = ((product.gid * 31 + shop * 47) % 37) / 100 - 0.16;
    return {
      price: Math.round((product.retail_price * (1 + difference)) / 10) * 10,
      date: addDays(storeDay(now), -((shop * 13 + product.gid) % 88)),
    };
  });
}

/**
 * What other shops ask for the same barcode, by the rule that the page explains: one price a shop, those more than a
 * fifth from the mean left out, the rest averaged to ten pesos. The shops that show theirs openly stand above them.
 */
export function referencePrice(market: readonly OthersPrice[], open: readonly OthersPrice[]): ReferencePrice {
  const mean = (of: readonly OthersPrice[]): number => of.reduce((sum, { price }) => sum + price, 0) / of.length;
  const usual = market.filter(({ price }) => Math.abs(price - mean(market)) <= mean(market) * 0.2);
  const enough = usual.length >= minimumSamples;
  const anonymous = enough ? usual.slice(0, 5).sort((a, b) => b.date.localeCompare(a.date)) : [];
  return {
    reference_price: enough ? Math.round(mean(usual) / 10) * 10 : null,
    sample_count: usual.length,
    minimum_samples: minimumSamples,
    too_few_samples: !enough,
    description: '演示数据',
    sources: [
      ...open.map(({ shop_name = '', price, date }) => ({ name: shop_name, price, date, is_named: true as const })),
      ...anonymous.map(({ price, date }, place) => ({ name: `匿名门店 ${place + 1}`, price, date })),
    ],
  };
}

const plainDecimal = /^\d+(\.\d+)?$/;

/** As the product's label names it, by the country's rule until the shop has chosen its region. */
export function unitPrices(
  region: LabelRegion | null,
  price: string,
  quantity: string,
  netUnit: string,
): UnitPricePreview {
  const isReadable = plainDecimal.test(price) && plainDecimal.test(quantity);
  const found = isReadable ? unitPrice(region, price, quantity, netUnit) : null;
  if (!found) return { status: 'invalid_net_quantity', items: [] };
  const denominator = found.isHundred ? found.unit : `1 ${found.unit}`;
  return { status: 'success', items: [{ rule_version: region ?? 'NACIONAL', unit_price: found.price, denominator }] };
}
