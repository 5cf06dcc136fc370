/*
 * Draws the answer of the preview: products in groups by what happens to them, then the rows left
 * out and those skipped as titles or sums. `showPreview` fills the list, unticks the boxes of the
 * last preview and shows those questions that this one raises. It reads names and row places from
 * `work`, so `previewedRows` must be set before it is called. `openReading` also serves the
 * preview's status text, so that the status and the box ask about the same price.
 */
import type { BatchIssue, BatchPreview, BatchPreviewItem } from '../../../contract/catalog';
import type { Purchase } from '../../../contract/purchase';
import { $, html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { isMissing } from '../../core/values/missing-value';
import { count, money, quantity } from '../../ui/numbers/amounts';
import { storedDecimal } from '../../ui/numbers/stored-decimal';
import { importFields, isImportField, isPrice, newProductFields } from '../price-table-list/fields';
import type { CollectedRows } from '../price-table-list/import-rows';
import { type NumberFormat, parseNumber } from '../price-table-list/numbers';
import { areFirstPrices, hasPriceJump } from '../price-table-list/price-jumps';
import type { LeftOutRow } from '../price-table-list/product-rows';
import { work } from '../price-table-list/work';
import { refreshControls } from './controls';

/**
 * A field in both maps takes the label from `newProductFields`.
 */
const labels: Readonly<Record<string, string>> = { ...importFields, ...newProductFields };

interface Group {
  title: string;
  /** Many of them are folded away: nothing happens to them. */
  isQuiet?: boolean;
  /**
   * Tried in the order of `groups`, so a condition needn't exclude the earlier ones: an item with
   * errors and a jump lands under the errors.
   */
  fits(item: BatchPreviewItem): boolean;
}

/** What needs the eye comes first. The first that fits counts. */
const groups: readonly Group[] = [
  { title: '需要改正', fits: ({ errors }) => errors.length > 0 },
  { title: '价格相差几百倍，请检查“数字写法”', fits: hasPriceJump },
  { title: '零售价低于成本', fits: ({ retail_below_cost }) => retail_below_cost === true },
  { title: '店里没有，不会导入', isQuiet: true, fits: ({ original, is_new }) => !original && !is_new },
  { title: '新增', fits: ({ is_new }) => is_new },
  { title: '修改', fits: ({ changes, purchase }) => Object.keys(changes).length > 0 || purchase !== undefined },
  { title: '无修改', isQuiet: true, fits: () => true },
];
/**
 * Up to this many, even a quiet group is shown open.
 */
const fewItems = 5;

const textOf = (issue: BatchIssue): string => (typeof issue === 'string' ? issue : issue.message || issue.code);

function nameOf(field: string, code: string): string {
  // Fields other than category and unit have no list of names, and their value is shown as it is.
  // So is a code that the metadata doesn't know.
  const list =
    field === 'category_code' ? work.metadata?.categories : field === 'unit_code' ? work.metadata?.units : [];
  return list?.find((choice) => choice.code === code)?.name ?? code;
}

function shown(field: string, value: unknown): string {
  if (isMissing(value)) return '—';
  // Prices are shown as money, other numbers with four decimals at most; text goes through
  // `nameOf`.
  if (typeof value === 'number')
    return isImportField(field) && isPrice(field) ? money(value) : quantity(value, { atMost: 4 });
  return nameOf(field, String(value));
}

function change(item: BatchPreviewItem, [field, value]: [string, unknown]): Markup {
  // Spreading null gives an empty object, so a product that isn't in the shop yet has no old
  // values and shows a dash before the arrow.
  const before: Readonly<Record<string, unknown>> = { ...item.original };
  return html`<li class="${field === 'retail_price' && 'pti-retail'}">${labels[field] ?? field}：<span>${shown(field, before[field])}</span> → <b>${shown(field, value)}</b></li>`;
}

function purchaseLine(purchase: Purchase): string {
  if (purchase.currency === 'ARS') return '进货币种改为比索';
  const { cost_usd, carton_usd, rate } = purchase;
  return `美元成本 ${storedDecimal(cost_usd)} · 整箱 ${storedDecimal(carton_usd)} · 汇率 ${storedDecimal(rate)}`;
}

function changesOf(item: BatchPreviewItem): Markup {
  // Errors take the place of the changes: such an item shows what is wrong, not what would have
  // been altered.
  if (item.errors.length > 0)
    return html`${item.errors.map((error) => html`<p class="pti-wrong">${textOf(error)}</p>`)}`;
  const changes = Object.entries(item.changes);
  if (changes.length > 0) return html`<ul>${changes.map((entry) => change(item, entry))}</ul>`;
  // With a warning below it, an item without changes doesn't also say that nothing changes.
  return item.warnings.length > 0 ? html`` : html`<p>无修改</p>`;
}

function entry(item: BatchPreviewItem): Markup {
  // A new product goes by the name the list gives it, one that exists by the name it has in the
  // shop.
  const name = (item.is_new && item.changes.name) || item.original?.name || item.name || '未命名商品';
  const { barcode, listed_barcode: listed = barcode } = item;
  // Places go by the listed barcode. Without one the row is left out; index 1 is shown as row 2.
  const row = work.previewedRows.get(listed);
  return html`<li class="pti-item">
    <div><b>${item.is_new && html`<span class="state plain">新</span> `}${name}</b><small>${barcode}${listed !== barcode && `（表格里是 ${listed}）`}${row !== undefined && ` · 第${row + 1}行`}</small></div>
    <div>${changesOf(item)}${item.purchase && html`<p>${purchaseLine(item.purchase)}</p>`}
      ${item.warnings.map((warning) => html`<p class="pti-warning">${textOf(warning)}</p>`)}</div>
  </li>`;
}

const fold = (title: string, gist: string, isOpen: boolean, content: Markup): Markup =>
  html`<details ${isOpen && rawHtml('open')}><summary>${title}<small>${gist}</small></summary>${content}</details>`;

function grouped(items: readonly BatchPreviewItem[]): Markup[] {
  // Copies with empty lists of their own, so a second preview doesn't find the items of the first
  // in `groups`.
  const placed = groups.map((group) => ({ ...group, items: [] as BatchPreviewItem[] }));
  // The last group fits everything, so no item is lost.
  for (const item of items) placed.find(({ fits }) => fits(item))?.items.push(item);
  return placed
    .filter((group) => group.items.length > 0)
    .map(({ title, isQuiet, items: ofGroup }) => {
      // Six unchanged products are folded away, five are not; six changed ones stay open.
      const isOpen = !isQuiet || ofGroup.length <= fewItems;
      return fold(title, `${count(ofGroup.length)} 件`, isOpen, html`<ul>${ofGroup.map(entry)}</ul>`);
    });
}

/** What the list has that is no product of a shop, for whoever misses it. */
function notProducts(rows: readonly LeftOutRow[]): Markup {
  const entries = rows.map(
    ({ row, name, reason }) => html`<li class="pti-item">
      <div><b>${name || '未命名商品'}</b><small>第${row + 1}行</small></div>
      <div><p class="pti-warning">${reason}，没有导入。</p></div>
    </li>`,
  );
  return fold('表格里不能导入的行', `${count(rows.length)} 行`, rows.length <= fewItems, html`<ul>${entries}</ul>`);
}

/** Rows that were taken for titles and sums: the user sees whether one was a product. */
function skipped(titles: readonly number[]): Markup {
  const rows = `第 ${titles.map((row) => row + 1).join('、')} 行`;
  return fold('跳过的标题和合计', `${count(titles.length)} 行`, false, html`<p class="pti-item">${rows}</p>`);
}

function summary(preview: BatchPreview): string {
  // The server may leave out the counts of new products and of stock changes; they are shown as 0
  // then.
  const { total_count, created_count = 0, modified_count, inventory_count = 0, error_count } = preview;
  const parts = [
    `共 ${count(total_count)} 件`,
    `新增 ${count(created_count)} 件`,
    `修改 ${count(modified_count)} 件`,
    `库存变动 ${count(inventory_count)} 件`,
    `错误 ${count(error_count)} 件`,
  ];
  return parts.join(' · ');
}

/** A price that only the user can read: no other of the list shows how it is meant, nor does any old one. */
export const openReading = ({ items }: BatchPreview, { undecided }: CollectedRows): string | undefined =>
  !work.isFormatChosen && areFirstPrices(items) ? undecided : undefined;

/**
 * Shows the question about one doubtful price, or hides it when there is none.
 */
function askForReading(undecided: string | undefined): void {
  $('#ptiReadingLabel')?.toggleAttribute('hidden', !undecided);
  const text = $('#ptiReadingText');
  if (!undecided || !text) return;
  const chosen = $<HTMLSelectElement>('#ptiFormat')?.value === 'en' ? 'en' : 'ar';
  const amount = (format: NumberFormat): string =>
    quantity(Number(parseNumber(undecided, false, format)), { atLeast: 2, atMost: 2 });
  // Both readings side by side: 152,375 under `en` is 152.375,00, under `ar` 152,38. The amounts
  // themselves are written in the page's one style, whichever reading they come from.
  text.textContent = `“${undecided}”是 ${amount(chosen)}，不是 ${amount(chosen === 'en' ? 'ar' : 'en')}`;
}

export function showPreview(preview: BatchPreview, collected: CollectedRows): void {
  const { titles, leftOut } = collected;
  const results = $('#ptiResults');
  if (!results) return;
  const line = $('#ptiSummary');
  if (line) line.textContent = summary(preview);
  setHtml(
    $('#ptiItems'),
    html`${grouped(preview.items)}${leftOut.length > 0 && notProducts(leftOut)}${titles.length > 0 && skipped(titles)}`,
  );
  // Consent given to the last preview must not count for this one. The boxes are cleared before
  // `refreshControls` looks at them.
  for (const box of results.querySelectorAll<HTMLInputElement>('input')) box.checked = false;
  const isBelowCost = preview.items.some(({ retail_below_cost }) => retail_below_cost);
  // The box to accept the jumps and the button to leave them out appear together.
  for (const id of ['#ptiJumpLabel', '#ptiSkipJumps'])
    $(id)?.toggleAttribute('hidden', !preview.items.some(hasPriceJump));
  askForReading(openReading(preview, collected));
  $('#ptiBelowLabel')?.toggleAttribute('hidden', !isBelowCost);
  $('#ptiNegativeLabel')?.toggleAttribute('hidden', !preview.requires_negative_confirmation);
  results.hidden = false;
  refreshControls();
  // The list keeps its scroll position when its content is replaced, and what needs the eye is at
  // the top.
  $('#ptiItems')?.scrollTo(0, 0);
  results.scrollIntoView({ block: 'start' });
}
