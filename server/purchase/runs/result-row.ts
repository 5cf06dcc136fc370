import { metrics, qualifies } from '../../../client/purchase/results-offers/reference-cost';
import type { PriceTier, PurchaseResultRow, PurchaseResultStatus } from '../../../contract/purchase';
import { confirmedOrigin, type MatchedOffer } from './matched-offers';

/** An offer beside the product that the shop sells it as. */
export function resultRow(offer: MatchedOffer): PurchaseResultRow {
  const { code, ean, barcode, retail_price, price, profit_percent } = offer;
  const { reference_cost, cost_change_percent } = metrics(retail_price, profit_percent, price);
  const isComparable = retail_price !== null && retail_price > 0 && price > 0;
  const profit = isComparable ? retail_price - price : null;
  return {
    id: offer.position,
    result_status: statusOf(offer, reference_cost),
    match_barcode: barcode ?? '',
    display_code: ean || code,
    ean,
    supplier_key: code,
    database_name: offer.name ?? '',
    specification: offer.specification ?? '',
    unit: offer.unit ?? '',
    supplier_name: offer.offered_name,
    retail_price,
    unit_price: price,
    min_quantity: offer.minimum_quantity,
    price_tiers: tiersOf(offer),
    product_profit_percent: profit_percent,
    cost_change_percent,
    reference_cost,
    profit,
    markup: profit === null ? null : profit / price,
    in_stock: offer.in_stock === 1,
    stock_unknown: offer.in_stock === null,
    product_url: offer.url,
    source_page: offer.page,
    identifiers: [...new Set([code, ean, barcode ?? ''])].filter((text) => text !== ''),
    database_barcode: barcode ?? '',
  };
}

const tiersOf = ({ tiers }: MatchedOffer): PriceTier[] => JSON.parse(tiers);

/** From which markup on; the best first. */
const classes: readonly (readonly [number, PurchaseResultStatus])[] = [
  [0.6, '超高利润'],
  [0.45, '高利润'],
  [0.3, '好利润'],
  [0.15, '利润机会'],
];

export const profitClass = (markup: number): PurchaseResultStatus =>
  classes.find(([least]) => markup >= least)?.[1] ?? '普通';

function statusOf(offer: MatchedOffer, referenceCost: number | null): PurchaseResultStatus {
  const { price, retail_price, bound_by } = offer;
  if (offer.gid === null) return '未匹配';
  if (bound_by !== null && bound_by !== confirmedOrigin) return '待复核';
  if (isUnlikely(price, referenceCost ?? retail_price)) return '价格异常';
  if (offer.in_stock === 0) return '缺货';
  return profitClass(((retail_price ?? 0) - price) / price);
}

/** The price of a carton, or of another article, or none at all. */
const isUnlikely = (price: number, usual: number | null): boolean =>
  price <= 0 || !usual || price < usual / 4 || price > usual * 4;

/** Whether one of its quantities is sold at most so many percent above the reference cost; one that lies on the limit is. */
export function isWithin(limit: number, offer: MatchedOffer): boolean {
  const { retail_price, profit_percent } = offer;
  return [offer.price, ...tiersOf(offer).map((tier) => tier.unit_price)].some((price) => {
    const change = metrics(retail_price, profit_percent, price).cost_change_percent;
    if (change === null) return false;
    // To compare exactly takes ten times as long, and tells more of those on the limit alone.
    return Math.abs(change - limit) > 1e-6 ? change < limit : qualifies(retail_price, profit_percent, price, limit);
  });
}
