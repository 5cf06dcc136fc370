/*
 * Turns a product row into the table cells of its columns. `inquiryMarketCells` works out the card
 * positions and calls `inquiryMarketCellHtml` for each column, which joins classes, attributes and
 * style with the content. That content comes from the `contents` table by column key, or from
 * `inquiryPlainValue` for a key without an entry. The row context is passed down through all of
 * it, and values that may not be the row's own are fetched by its `read`.
 */
import type { InquiryRow } from '../../contract/inquiry';
import { html, type Markup, rawHtml } from '../core/dom';
import { isWindowsProductClient } from '../core/host-mode';
import { displayInquiryUpdateDate, money } from '../core/page-helpers';
import { storedDecimal } from '../ui/stored-decimal';
import { customMarks, inquiryCellStyle, styleText } from './columns-style';
import { columnLabelOf, showsSales } from './columns-table';
import type { RowReader } from './row-values';
import { inquirySalesRank, inquirySalesValue } from './sales-inquiry-rows';
import type { InquiryColumn, InquiryColumnKey, InquiryTablePreferences } from './services';

/** What the cells of a product say. One markup serves the table and the phone's cards. */

const none = '—';
/**
 * Counted in characters of the name: 38 still pass as normal, 39 are long.
 */
const longName = 38;
/** "$ 99.999,99" fits into its column; longer amounts are written smaller. */
const longAmount = 12;

const pesos = new Intl.NumberFormat('es-AR', { style: 'currency', currency: 'ARS' });
const wholePesos = new Intl.NumberFormat('es-AR', { style: 'currency', currency: 'ARS', maximumFractionDigits: 0 });
const quantities = new Intl.NumberFormat('es-AR');
const percentages = new Intl.NumberFormat('es-AR', { maximumFractionDigits: 2 });

/** What all cells of one redraw have in common. */
export interface RowContext {
  readonly preferences: InquiryTablePreferences;
  readonly read: RowReader;
  /** Whether rows can be opened. */
  readonly canOpen: boolean;
  /** Whether products are being chosen for a common change of prices. */
  readonly isBatch: boolean;
  /** The phone app writes prices in its own way. */
  readonly isPhone: boolean;
  /**
   * Belongs to a single product, unlike the other fields: while products are being chosen, a
   * context fits only rows in the same state.
   */
  readonly isChosen: boolean;
}

/**
 * Zero is not empty, so a stock or a price of 0 is written as a number and not as a dash.
 */
const isEmpty = (value: unknown): boolean => value === undefined || value === null || value === '';

export function inquiryPreviewMoney(
  value: unknown,
  { isPhone, preferences }: Pick<RowContext, 'isPhone' | 'preferences'>,
): Markup | string {
  // This has to come before any conversion: `Number(null)` and `Number('')` are both 0, and a
  // missing price would read as a free product.
  if (isEmpty(value)) return none;
  if (!isPhone) return money(value);
  if (!preferences.showPreviewDecimals) return wholePesos.format(Number(value));
  const text = pesos.format(Number(value));
  // Splits "$ 1.234,50" into "$ 1.234" and ",50" so that the cents can be styled apart. A text
  // without two decimals at its end, such as that of NaN, is returned whole.
  const cents = /,\d{2}$/.exec(text)?.[0] ?? '';
  if (!cents) return text;
  return html`<span class="market-pesos">${text.slice(0, -cents.length)}</span><span class="market-cents">${cents}</span>`;
}

function moneyText(value: unknown, context: RowContext): Markup | string {
  const text = inquiryPreviewMoney(value, context);
  // Only plain strings are checked. A phone price already split into pesos and cents is markup and
  // passes unchanged, whatever its length.
  return typeof text === 'string' && text.length > longAmount
    ? html`<span class="market-long-amount">${text}</span>`
    : text;
}

const formatted = (value: unknown, format: Intl.NumberFormat, unit = ''): string =>
  isEmpty(value) ? none : `${format.format(Number(value))}${unit}`;

/** A promotion without a text of its own is told by its quantity and its price. */
export function inquiryPlainValue(row: InquiryRow, key: InquiryColumnKey, read: RowReader): string {
  const { promotion_info, promotion_start_quantity: quantity, promotion_price: price } = row;
  // Both numbers must be above zero; with either missing the cell falls through to the plain
  // value, which is then a dash.
  if (key === 'promotion_info' && !promotion_info && Number(quantity) > 0 && Number(price) > 0) {
    return `满 ${Number(quantity)} 件，优惠价 ${money(price)}`;
  }
  const value = read(row, key);
  return isEmpty(value) ? none : String(value);
}

type Content = (row: InquiryRow, context: RowContext) => Markup | string;

/**
 * The makers from here on bind a column key once and return the function that is run for each row.
 */
const amount =
  (key: InquiryColumnKey): Content =>
  (row, context) =>
    moneyText(context.read(row, key), context);
const quantity =
  (key: InquiryColumnKey, unit = ''): Content =>
  (row, { read }) =>
    formatted(read(row, key), quantities, unit);
const percentage =
  (key: InquiryColumnKey): Content =>
  (row, { read }) =>
    formatted(read(row, key), percentages, '%');

/**
 * A key left out here, such as `promotion_info`, is shown by `inquiryPlainValue`.
 */
const contents: Partial<Record<InquiryColumnKey, Content>> = {
  name: nameContent,
  specification: ({ specification }) => (specification ? storedDecimal(specification) : none),
  unit: ({ unit }) => unit || none,
  retail_price: amount('retail_price'),
  barcode: ({ barcode }) => barcode || none,
  // One column serves two purposes: while sales are shown it holds the quantity sold instead of
  // the update date. The choice is made anew for each cell.
  source_updated_at: (row) => (showsSales() ? soldContent(row) : displayInquiryUpdateDate(row.source_updated_at)),
  cost_price: amount('cost_price'),
  promotion_price: amount('promotion_price'),
  original_price: amount('original_price'),
  after_tax_price: amount('after_tax_price'),
  tax_rate: quantity('tax_rate', '%'),
  promotion_start_quantity: quantity('promotion_start_quantity'),
  stock: quantity('stock'),
  total_fee_percent: percentage('total_fee_percent'),
  profit_percent: percentage('profit_percent'),
};

function soldContent(row: InquiryRow): Markup {
  const rank = inquirySalesRank(row);
  // The rank is compared with undefined and not tested for truth, so a rank of 0 would still count
  // as one.
  return html`<span class="inquiry-sales-quantity">${
    rank !== undefined && html`<span class="inquiry-sales-rank">${rank}</span>`
  }${inquirySalesValue(row)}</span>`;
}

function nameContent(row: InquiryRow, { preferences, canOpen, isBatch, isChosen, isPhone }: RowContext): Markup {
  const name = row.name || none;
  // The name's text sits in a span of its own, which gets the column's style in addition to the
  // cell around it.
  const column = preferences.columns.find(({ key }) => key === 'name');
  const style = column ? styleText(inquiryCellStyle(column, isPhone)) : '';
  // Spreading counts code points, so an emoji stored as two UTF-16 units counts once.
  const isLong = [...name].length > longName;
  const text = html`<span class="market-product-name${isLong && ' is-long'}" title="${name}" dir="auto" style="${style}">${name}</span>`;
  if (isBatch) {
    return html`<button class="batch-retail-check" type="button" aria-pressed="${isChosen}"
      ><span aria-hidden="true">${isChosen && '✓'}</span
      ><span class="visually-hidden">${isChosen ? '已选择' : '未选择'} ${name}</span></button>${text}`;
  }
  // The hint is visually hidden and given only where the name really opens the product.
  const needsHint = canOpen && !isWindowsProductClient();
  return html`${text}${needsHint && html`<span class="edit-product-hint visually-hidden">打开商品</span>`}`;
}

const classes: Partial<Record<InquiryColumnKey, string>> = {
  name: 'market-name-column',
  specification: 'market-spec-column',
  unit: 'market-unit-column',
  retail_price: 'market-user-price-column market-number-column',
  barcode: 'market-barcode-column',
  source_updated_at: 'market-updated-column',
};

/** What a click or a key on the product's name is for. */
function nameTarget({ barcode }: InquiryRow, { canOpen, isBatch, isChosen }: RowContext): Markup | false {
  // Choosing takes precedence over opening: in batch mode the name carries no edit attribute even
  // when rows can be opened.
  if (isBatch) return html` data-batch-product="${barcode}" title="${isChosen ? '点击取消选择' : '点击选择'}"`;
  return canOpen && html` data-edit-product="${barcode}" tabindex="-1"`;
}

/**
 * The fixed classes win over the column's type, and conditions that don't hold are filtered out
 * before joining.
 */
function cellClass({ key, type, visible }: InquiryColumn, { canOpen, isBatch }: RowContext): string {
  return [
    classes[key] ?? (type === 'number' ? 'market-number-column' : ''),
    key === 'name' && isBatch && 'batch-retail-select-cell',
    key === 'name' && !isBatch && canOpen && 'editable-product-cell',
    !visible && 'inquiry-column-hidden',
  ]
    .filter(Boolean)
    .join(' ');
}

/** Where a visible cell stands on the phone's card, as a CSS grid area. */
export function inquiryMarketCellHtml(
  row: InquiryRow,
  column: InquiryColumn,
  context: RowContext,
  cardPosition = '',
): Markup {
  const { key, visible } = column;
  const style = inquiryCellStyle(column, context.isPhone);
  const marks = Object.entries(customMarks(style)).filter(([, isSet]) => isSet);
  // Starts with a semicolon because it is appended to the style text. It stays empty for a hidden
  // column or when no position is given, and the card attribute is then left out too.
  const position = visible && cardPosition ? `;--inquiry-card-position:${cardPosition}` : '';
  // The fallback is taken only when the key has no entry, as each entry returns a text or markup.
  const content = contents[key]?.(row, context) ?? inquiryPlainValue(row, key, context.read);
  return html`<td class="${cellClass(column, context)}" data-column-key="${key}" data-label="${columnLabelOf(column)}"${
    key === 'specification' && html` data-unit="${row.unit || none}"`
  }${key === 'name' && nameTarget(row, context)}${position && rawHtml(' data-inquiry-card-field')}${marks.map(
    ([mark]) => rawHtml(` ${mark}`),
  )} style="${styleText(style)}${position}">${content}</td>`;
}

/** Two columns share a line of the phone's card; one that stands alone fills it. */
export function cardPositions(columns: readonly InquiryColumn[]): string[] {
  let line = 0;
  const positions: string[] = [];
  for (let index = 0; index < columns.length; index += 2) {
    const [left, right] = [columns[index]?.visible, columns[index + 1]?.visible];
    if (left || right) line += 1;
    const whole = `${line} / 1 / auto / span 2`;
    // Each side looks at its neighbour: if that one is hidden, this one spans both halves. The
    // hidden cell gets a position as well, but `inquiryMarketCellHtml` ignores it.
    positions.push(right ? `${line} / 1` : whole, left ? `${line} / 2` : whole);
  }
  // An odd number of columns leaves a position too many: three columns make four, and the last is
  // cut off.
  return positions.slice(0, columns.length);
}

/**
 * The positions are matched to the columns by index, so both must come from the same list, hidden
 * columns included.
 */
export function inquiryMarketCells(row: InquiryRow, context: RowContext): Markup[] {
  const { columns } = context.preferences;
  const positions = cardPositions(columns);
  return columns.map((column, index) => inquiryMarketCellHtml(row, column, context, positions[index]));
}
