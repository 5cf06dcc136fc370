/*
 * Turns one row of the results table into the text or markup of its cells. The row builder in
 * rows.ts looks up `contents` by column key and calls the function found there with the row and
 * the options. Amounts and percentages pass through `usableNumber`, whose null becomes a dash,
 * while prices go to `options.money`. Nothing here keeps state; whether a link was visited is
 * asked of `options.visitedLinks`.
 */
import type { PurchaseColumnKey, PurchaseResultStatus } from '../../../contract/purchase';
import { html, type Markup } from '../../core/dom';
import { quantity } from '../../ui/numbers/amounts';
import { storedDecimal } from '../../ui/numbers/stored-decimal';
import { shownCode } from '../results-offers/columns';
import { usableNumber } from '../results-offers/usable-number';
import type { PurchaseRowOptions, PurchaseTableRow } from '../services';
import { linkState, sourceVisitKey } from './visits';

/** What the cells of the analysis say. */

const none = '—';

/**
 * `rowsHtml` fills in `money` and `visitedLinks`, so cells may use both unchecked; `offline` may
 * still be absent.
 */
export type CellOptions = Required<Pick<PurchaseRowOptions, 'money' | 'visitedLinks'>> & PurchaseRowOptions;
type CellContent = Markup | string;

const amount = (value: unknown): string => {
  const number = usableNumber(value);
  return number === null ? none : quantity(number, { atMost: 4 });
};

/**
 * Takes a number that is already a percentage and drops trailing zeros: 1021.456 becomes
 * "1021,46%", 12.5 stays "12,5%".
 */
const share = (value: unknown): string => {
  const number = usableNumber(value);
  return number === null ? none : `${String(Number(number.toFixed(2))).replace('.', ',')}%`;
};

/** "+12,35%" is dearer than the reference cost. */
function change(value: unknown): string {
  const percent = usableNumber(value);
  if (percent === null) return none;
  return `${percent > 0 ? '+' : ''}${quantity(percent, { atLeast: 2, atMost: 2 })}%`;
}

/**
 * Takes a fraction, unlike `share` and `change`: 12.5 gives "1250%".
 */
export function wholePercent(fraction: unknown): string {
  const number = usableNumber(fraction);
  // Never "-0%"
  return number === null ? none : `${Math.round(number * 100) || 0}%`;
}

/** "满 6 件 · 整箱" */
export function conditionText({ _tierCondition: condition }: PurchaseTableRow): string {
  if (!condition) return '';
  // An unusable quantity counts as 0, which reads as no minimum.
  const pieces = usableNumber(condition.quantity) ?? 0;
  return [pieces > 0 ? `满 ${amount(pieces)} 件` : '不限数量', condition.label].filter(Boolean).join(' · ');
}

/** Nobody should buy these before he has looked at them, however cheap they seem. */
const doubtful: ReadonlySet<string> = new Set<PurchaseResultStatus>(['价格异常', '待复核']);

function nameBadge(row: PurchaseTableRow): Markup | false {
  // A doubtful status takes the place of the price condition, also in rows with price tiers.
  if (doubtful.has(row.result_status)) return html`<span class="state wait">${row.result_status}</span>`;
  if (!row._hasPriceTiers) return false;
  const pieces = usableNumber(row._tierCondition?.quantity) ?? 0;
  const badge = pieces > 0 ? `≥ ${amount(pieces)} 件` : '单件价';
  return html`<span class="pa-tier-primary-condition" title="${conditionText(row)}">${badge}</span>`;
}

function productName(row: PurchaseTableRow): CellContent {
  if (row._tierChild) return `↳ ${conditionText(row)}`;
  // What the shop doesn't have goes by the wholesaler's name for it.
  const isForeign = !row.database_name && Boolean(row.supplier_name);
  // With `||` an empty name falls through as well as a missing one; with neither name the dash is
  // shown without the foreign class.
  const text = row.database_name || row.supplier_name || none;
  const name = html`<span class="pa-tier-product-name${isForeign && ' pa-foreign-name'}">${text}</span>`;
  const badge = nameBadge(row);
  return badge ? html`<span class="pa-tier-name-line">${name}${badge}</span>` : name;
}

/** Pages of the web, and of the site that the price list was read from. */
const isPageAddress = (address: string): boolean => /^(https?:\/\/|\/(?!\/))/i.test(address);

function sourceLink(row: PurchaseTableRow, { offline, visitedLinks }: CellOptions): CellContent {
  if (offline) return '联网后查看';
  const address = String(row.product_url ?? '').trim();
  // Web addresses and paths with a single leading slash become links; `//host/1` and `javascript:`
  // addresses get plain text.
  if (!isPageAddress(address)) return '无链接';
  const page = row.source_page;
  const label = page ? `第 ${page} 页` : '查看';
  const hint = page ? `打开价目表第 ${page} 页` : '打开供应商的商品页';
  // The key, label and hint also go into data attributes, from which visits.ts rewrites the link
  // after a click without having the row.
  const key = sourceVisitKey(row);
  const { className, text, name } = linkState(label, hint, visitedLinks.has(key));
  return html`<a class="${className}" href="${address}" target="_blank" rel="noopener noreferrer" title="${hint}" aria-label="${name}" data-pa-source-key="${key}" data-pa-source-label="${label}" data-pa-source-hint="${hint}">${text}</a>`;
}

const stock = ({ stock_unknown, in_stock }: PurchaseTableRow): string => {
  // Unknown stock wins even where `in_stock` is true.
  if (stock_unknown) return '未说明';
  return in_stock ? '有库存' : '缺货';
};

/**
 * The `Record` type demands an entry for each column key, so a new column doesn't compile until it
 * has one here.
 */
export const contents: Record<PurchaseColumnKey, (row: PurchaseTableRow, options: CellOptions) => CellContent> = {
  ean: (row) => shownCode(row) ?? none,
  database_name: productName,
  specification: ({ specification }) => (specification ? storedDecimal(specification) : none),
  unit: ({ unit }) => unit || none,
  supplier_name: ({ supplier_name }) => supplier_name || none,
  retail_price: (row, options) => options.money(row.retail_price),
  reference_cost: (row, options) => options.money(row.reference_cost),
  unit_price: (row, options) => options.money(row.unit_price),
  cost_change_percent: (row) => change(row.cost_change_percent),
  profit: (row, options) => options.money(row.profit),
  markup: (row) => wholePercent(row.markup),
  stock,
  // A minimum of 0 shows as a dash, as a missing one does.
  min_quantity: ({ min_quantity }) => String(min_quantity || none),
  store_stock: (row) => amount(row.store_stock),
  sales_30_days: (row) => amount(row.sales_30_days),
  sales_60_days: (row) => amount(row.sales_60_days),
  sales_180_days: (row) => amount(row.sales_180_days),
  source: sourceLink,
  cost_price: (row, options) => options.money(row.cost_price),
  total_fee_percent: (row) => share(row.total_fee_percent),
  store_profit_percent: (row) => share(row.store_profit_percent),
  after_tax_price: (row, options) => options.money(row.after_tax_price),
};
