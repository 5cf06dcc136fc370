/*
 * Turns one field of a product into the text of its cell. The status and the promotion are worded
 * first, a missing value becomes a dash, and the rest is formatted by the kind of its column.
 * Prices follow the user's setting for decimals.
 */
import type { LabelProductRow } from '../../../contract/label-print';
import { isMissing } from '../../core/values/missing-value';
import { displayInquiryUpdateDate } from '../../ui/dates/shown-date';
import { money, percentage, quantity, wholeMoney } from '../../ui/numbers/amounts';
import { storedDecimal } from '../../ui/numbers/stored-decimal';
import { type LabelColumnKey, waitingWord } from './columns';
import type { LabelTableSettings } from './settings';

/** What the cells of a product say. */

const none = '—';

type Prices = Pick<LabelTableSettings, 'showPreviewDecimals'>;

const prices = new Set<LabelColumnKey>([
  'cost_price',
  'retail_price',
  'original_price',
  'after_tax_price',
  'promotion_price',
]);
const percentages = new Set<LabelColumnKey>(['total_fee_percent', 'profit_percent', 'tax_rate']);
const quantities = new Set<LabelColumnKey>(['stock', 'promotion_start_quantity']);

const price = (value: unknown, { showPreviewDecimals }: Prices): string =>
  showPreviewDecimals ? money(value) : wholeMoney(value);

function promotion(row: LabelProductRow, settings: Prices): string {
  const { promotion_info, promotion_start_quantity: start, promotion_price } = row;
  if (promotion_info) return promotion_info;
  // A field that is absent becomes NaN and fails the comparison, so a promotion needs both a
  // quantity and a price above 0.
  if (!(Number(start) > 0 && Number(promotion_price) > 0)) return none;
  return `满 ${quantity(Number(start))} 件，优惠价 ${price(promotion_price, settings)}`;
}

function numberText(key: LabelColumnKey, value: unknown, settings: Prices): string {
  // Text that is no number gives the dash: a stock of "doce" becomes NaN.
  if (!Number.isFinite(Number(value))) return none;
  if (prices.has(key)) return price(value, settings);
  // What is neither a price nor a percentage is a quantity here, with two decimals at most.
  return percentages.has(key) ? percentage(Number(value)) : quantity(Number(value), { atMost: 2 });
}

export function formatLabelCell(row: LabelProductRow, key: LabelColumnKey, settings: Prices): string {
  if (key === 'label_pending') return row.label_pending ? waitingWord : '已打印';
  if (key === 'promotion_info') return promotion(row, settings);
  const value = row[key];
  // Asked before any conversion, as Number(null) would be 0 and a missing price would read as a
  // real one.
  if (isMissing(value)) return none;
  if (key === 'specification') return storedDecimal(value);
  if (key === 'source_updated_at' || key === 'expiration_date') return displayInquiryUpdateDate(value);
  const isNumber = prices.has(key) || percentages.has(key) || quantities.has(key);
  return isNumber ? numberText(key, value, settings) : String(value);
}
