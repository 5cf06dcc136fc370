import type { InquiryRow } from '../../../contract/inquiry';
import { html, type Markup } from '../../core/dom';
import { isMissing } from '../../core/values/missing-value';
import type { RowReader } from '../../ui/columns/row-order';
import { displayInquiryUpdateDate } from '../../ui/dates/shown-date';
import { money, percentage, quantity, wholeMoney } from '../../ui/numbers/amounts';
import { storedDecimal } from '../../ui/numbers/stored-decimal';
import { showsSales } from '../columns/table';
import { inquirySalesRank, inquirySalesValue } from '../sales/rows';
import type { InquiryColumnKey, InquiryTablePreferences } from '../services';

/** What the cells of a product say. */

export const none = '—';
/** "$ 999.999,99" fits into its column; a longer amount is written smaller, for none may be cut. */
const longestAmount = 12;

/** What decides about the cells of one redraw. */
export interface RowSettings {
  readonly preferences: InquiryTablePreferences;
  readonly read: RowReader;
  /** Whether rows can be opened. */
  readonly canOpen: boolean;
  /** Whether products are being chosen for a common change of prices. */
  readonly isBatch: boolean;
  /**
   * Whether hidden columns have cells too. Our own rows are made anew when another column is shown, and take a third of the
   * time without them.
   */
  readonly isComplete: boolean;
  /** The phone app writes prices in its own way. */
  readonly isPhone: boolean;
}

function inquiryPreviewMoney(
  value: unknown,
  { isPhone, preferences }: Pick<RowSettings, 'isPhone' | 'preferences'>,
): Markup | string {
  if (isMissing(value)) return none;
  if (isPhone && !preferences.showPreviewDecimals) return wholeMoney(value);
  const text = money(value);
  if (!isPhone) return text;
  const cents = /,\d{2}$/.exec(text)?.[0] ?? '';
  if (!cents) return text;
  return html`<span class="market-pesos">${text.slice(0, -cents.length)}</span><span class="market-cents">${cents}</span>`;
}

/** A promotion without a text of its own is told by its quantity and its price. */
function inquiryPlainValue(row: InquiryRow, key: InquiryColumnKey, read: RowReader): string {
  const { promotion_info, promotion_start_quantity: quantity, promotion_price: price } = row;
  if (key === 'promotion_info' && !promotion_info && Number(quantity) > 0 && Number(price) > 0) {
    return `满 ${Number(quantity)} 件，优惠价 ${money(price)}`;
  }
  const value = read(row, key);
  return isMissing(value) ? none : String(value);
}

type Content = (row: InquiryRow, settings: RowSettings) => Markup | string;

const amount =
  (key: InquiryColumnKey): Content =>
  (row, settings) => {
    const text = inquiryPreviewMoney(settings.read(row, key), settings);
    if (typeof text !== 'string' || text.length <= longestAmount) return text;
    return html`<span style="font-size:${((longestAmount - 1) / text.length).toFixed(2)}em">${text}</span>`;
  };

const formatted =
  (key: InquiryColumnKey, write: (number: number) => string): Content =>
  (row, { read }) => {
    const value = read(row, key);
    return isMissing(value) ? none : write(Number(value));
  };

function sold(row: InquiryRow): Markup {
  const rank = inquirySalesRank(row);
  return html`<span class="inquiry-sales-quantity">${
    rank !== undefined && html`<span class="inquiry-sales-rank">${rank}</span>`
  }${inquirySalesValue(row)}</span>`;
}

const contents: Partial<Record<InquiryColumnKey, Content>> = {
  specification: ({ specification }) => (specification ? storedDecimal(specification) : none),
  source_updated_at: (row) => (showsSales() ? sold(row) : displayInquiryUpdateDate(row.source_updated_at)),
  retail_price: amount('retail_price'),
  cost_price: amount('cost_price'),
  promotion_price: amount('promotion_price'),
  original_price: amount('original_price'),
  after_tax_price: amount('after_tax_price'),
  tax_rate: formatted('tax_rate', percentage),
  promotion_start_quantity: formatted('promotion_start_quantity', quantity),
  stock: formatted('stock', quantity),
  total_fee_percent: formatted('total_fee_percent', percentage),
  profit_percent: formatted('profit_percent', percentage),
};

/** The content of every cell but the name's, which can be pressed. */
export function cellContent(row: InquiryRow, key: InquiryColumnKey, settings: RowSettings): Markup | string {
  return contents[key]?.(row, settings) ?? inquiryPlainValue(row, key, settings.read);
}
