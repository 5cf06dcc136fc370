/*
 * Adds the store's own figures to purchase result rows, limited to the metrics that the caller
 * names. rowsWithMetrics builds the plain row of an offer and copies the chosen figures onto it.
 * Stock, cost and the like are on the offer already; sales are summed from receipt lines, by a
 * statement that is prepared once and run for each product, and only if a sales metric was asked
 * for.
 */
import type { Database } from 'better-sqlite3';
import type { PurchaseResultRow } from '../../../contract/purchase';
import type { Day } from '../../../contract/values';
import { addDays } from '../../store/store-time';
import type { MatchedOffer } from './matched-offers';
import { resultRow } from './result-row';

const salesMetrics = ['sales_30_days', 'sales_60_days', 'sales_180_days'] as const;

/** The store's own figures, which are told only when they are asked for. */
export const storeMetrics = [
  'store_stock',
  ...salesMetrics,
  'cost_price',
  'total_fee_percent',
  'store_profit_percent',
  'after_tax_price',
] as const;
export type StoreMetric = (typeof storeMetrics)[number];

type Sales = Record<(typeof salesMetrics)[number], number>;

/** Each offer beside its product, with these figures of it. */
export function rowsWithMetrics(
  db: Database,
  offers: readonly MatchedOffer[],
  metrics: readonly StoreMetric[],
  today: Day,
): PurchaseResultRow[] {
  const sales = salesMetrics.some((metric) => metrics.includes(metric)) ? salesUntil(db, today) : undefined;
  return offers.map((offer) => {
    const row = resultRow(offer);
    // Without a gid there is no product to tell of: the row then lacks the metric keys altogether,
    // rather than holding nulls.
    if (offer.gid === null) return row;
    const figures = { ...ownFigures(offer), ...sales?.(offer.gid) };
    return Object.assign(row, Object.fromEntries(metrics.map((metric) => [metric, figures[metric]])));
  });
}

const ownFigures = (offer: MatchedOffer): Partial<Record<StoreMetric, number | null>> => ({
  store_stock: offer.stock,
  cost_price: offer.cost_price,
  total_fee_percent: offer.total_fee_percent,
  store_profit_percent: offer.profit_percent,
  after_tax_price: offer.after_tax_price,
});

/** What a product sold lately, under all names that it had on receipts. */
function salesUntil(db: Database, today: Day): (gid: number) => Sales | undefined {
  // total gives 0 where sum would give null, so a product without sales shows 0.
  const sumSince = (name: string): string => `round(total(iif(l.sold_at >= ?, l.quantity, 0)), 3) AS ${name}`;
  const sold = db.prepare<(Day | number)[], Sales>(
    `SELECT ${salesMetrics.map(sumSince).join(', ')} FROM sold_goods g JOIN sale_lines l ON l.goods_id = g.id
     WHERE g.gid = ? AND l.sold_at >= ?`,
  );
  // Today is one of the days: for 30 days the first is today minus 29.
  const since = (days: number): Day => addDays(today, 1 - days);
  const [month, two, half] = [since(30), since(60), since(180)];
  // The values follow the question marks: three first days, the gid, then the longest period
  // again, which bounds the lines that are read.
  return (gid) => sold.get(month, two, half, gid, half);
}
