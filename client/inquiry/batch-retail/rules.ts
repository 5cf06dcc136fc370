/*
 * Checks a price or percentage meant for many products, works out which products it would change,
 * and later puts saved prices into inquiry rows. batchRetailChanges pairs each product with the
 * shared prices and drops those that would stay as they are; withSavedPrices goes the other way,
 * from a saved product back to a shown row. Nothing here keeps state or alters what it is given.
 */
import type { PosProduct } from '../../../contract/editor';
import type { InquiryRow } from '../../../contract/inquiry';
import type { BatchRetailChange } from '../services';

/** One set of prices for many products: its limits, and what it changes. */

const noticeableDifference = 0.000001;
/**
 * Both limits are inclusive: 1000 percent passes, 1000.5 doesn't.
 */
const highest = { money: 999_999_999, percent: 1000 };

export interface NumberLimits {
  moneyField?: boolean;
  /** 0 isn't enough. */
  positive?: boolean;
  minimum?: number;
}

/**
 * A false result doesn't mean null: numbers out of range, NaN and infinity get it too. Without
 * moneyField the percent limit holds.
 */
export function isWithinLimits(
  value: number | null,
  { moneyField = false, positive = false, minimum = 0 }: NumberLimits,
): value is number {
  if (value === null || !Number.isFinite(value)) return false;
  if (value > (moneyField ? highest.money : highest.percent)) return false;
  // With positive set, minimum is ignored.
  return positive ? value > 0 : value >= minimum;
}

type SharedPrices = Pick<
  BatchRetailChange,
  'costPrice' | 'totalFeePercent' | 'profitPercent' | 'newPrice' | 'afterTaxPrice' | 'suggestedPrice'
>;

function changeOf(product: PosProduct, shared: SharedPrices): BatchRetailChange {
  // Current values that are null or absent count as 0, and those that come as text become numbers,
  // so that changesAnything can subtract them.
  return {
    barcode: String(product.barcode),
    name: product.name || '未命名商品',
    currentPrice: Number(product.retail_price ?? 0),
    currentCost: Number(product.cost_price ?? 0),
    currentFee: Number(product.total_fee_percent ?? 0),
    currentProfit: Number(product.profit_percent ?? 0),
    ...shared,
    expectedUpdatedAt: product.updated_at || '',
  };
}

function changesAnything(change: BatchRetailChange): boolean {
  // The after-tax and suggested prices are not compared: a product that differs in nothing else is
  // left out.
  const differences = [
    change.newPrice - change.currentPrice,
    change.costPrice - change.currentCost,
    change.totalFeePercent - change.currentFee,
    change.profitPercent - change.currentProfit,
  ];
  // Floating-point remainders are no change: 0.1 + 0.2 differs from 0.3 by about
  // 0.00000000000000006, while one cent, 0.01, is far above the threshold.
  return differences.some((difference) => Math.abs(difference) > noticeableDifference);
}

/** Products that already have these prices are left out. */
export function batchRetailChanges(products: readonly PosProduct[], shared: SharedPrices): BatchRetailChange[] {
  return products.map((product) => changeOf(product, shared)).filter(changesAnything);
}

/** The row with its product's new prices; the same row when its product wasn't saved. */
export function withSavedPrices(row: InquiryRow, saved: ReadonlyMap<string, PosProduct>): InquiryRow {
  // The map has to be keyed by the barcode as text, since the row's barcode is turned into a
  // string before the lookup.
  const product = saved.get(String(row.barcode));
  if (!product) return row;
  const { cost_price, total_fee_percent, after_tax_price, profit_percent, retail_price, updated_at } = product;
  return {
    ...row,
    cost_price,
    total_fee_percent,
    after_tax_price,
    profit_percent,
    retail_price,
    source_updated_at: updated_at || row.source_updated_at,
  };
}
