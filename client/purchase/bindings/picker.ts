/*
 * Searches the shop's products for one article number and lets the user tick those that match. The
 * ticks live in the page's checkboxes alone, and the count, the button and the saving read them
 * from there. `addToSku` and `bindArticle` open the picker, and `leavePicker` ends a binding by
 * calling what `bindArticle` was given. A running number tells the newest search from older ones.
 */
import { type BindingProduct, priceListPaths } from '../../../contract/price-lists';
import { readFor } from '../../core/current';
import { $, html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { icon } from '../../ui/look/icons';
import { money } from '../../ui/numbers/amounts';
import { storedDecimal } from '../../ui/numbers/stored-decimal';
import { presentShop } from '../present-shop';

/** Finds the shop's own product for an article of the wholesaler. */

let searches = 0;
/**
 * What to do once the article is bound; null when the picker was opened by `addToSku`.
 */
let afterBinding: (() => void) | null = null;

const input = (id: string): HTMLInputElement | null => $<HTMLInputElement>(id);

export const targetSku = (): string => input('#bindingTargetSku')?.value.trim() ?? '';

const boxes = (): HTMLInputElement[] => [
  ...document.querySelectorAll<HTMLInputElement>('#bindingProductResults input[type="checkbox"]'),
];

/** In the order of the list. */
export const chosenBarcodes = (): string[] =>
  boxes()
    .filter(({ checked }) => checked)
    .map(({ value }) => value);

/**
 * Must run after each change to the results, since replacing them takes the ticks away without a
 * `change` event.
 */
export function updateSelectedProductCount(): void {
  const { length } = chosenBarcodes();
  const line = $('#bindingSelectedCount');
  if (line) line.textContent = `已选择 ${length} 个 EAN`;
  const button = $<HTMLButtonElement>('#bindingBulkAddButton');
  if (button) button.disabled = length === 0;
}

function productRow({ barcode, name, specification, unit, retail_price, match_score }: BindingProduct): Markup {
  // Leaves out an empty specification or unit, so no stray space or dot is shown.
  const size = [specification && storedDecimal(specification), unit].filter(Boolean).join(' ');
  return html`<label class="tick">
    <input type="checkbox" value="${barcode}"><i>${rawHtml(icon('check'))}</i>
    <span><b>${name}</b><small>${[size, barcode].filter(Boolean).join(' · ')}</small></span>
    <span class="sku-price"><b>${money(retail_price)}</b><small>相似 ${Math.round(match_score * 100)}%</small></span>
  </label>`;
}

/**
 * The text takes the place of the results and their checkboxes, so the count falls to zero and the
 * button is disabled.
 */
function say(text: string): void {
  setHtml($('#bindingProductResults'), html`<p class="note">${text}</p>`);
  updateSelectedProductCount();
}

function renderProductSearchResults(products: BindingProduct[]): void {
  state.productSearchRows = products;
  if (products.length === 0) say('没有找到相似的商品，请换一个名称或输入 EAN。');
  else setHtml($('#bindingProductResults'), html`${products.map(productRow)}`);
  updateSelectedProductCount();
}

export function emptyPicker(sku = ''): void {
  // Makes a search still on its way outdated, so that its products aren't listed under another
  // article.
  searches += 1;
  state.productSearchRows = [];
  for (const [id, value] of [
    ['#bindingTargetSku', sku],
    ['#bindingProductQuery', ''],
  ] as const) {
    const field = input(id);
    if (field) field.value = value;
  }
  say('输入商品名称、规格或 EAN 搜索，可勾选多个商品。');
}

/** Shows the products that look most like the text; a given one takes the place of what was typed. */
export async function searchBindingProducts(preset?: string): Promise<void> {
  const field = input('#bindingProductQuery');
  if (field && preset !== undefined) field.value = preset;
  const query = field?.value.trim() ?? '';
  // Returns before the number is raised, so an empty query leaves a running search and the present
  // results alone.
  if (!query) return services.notice('请输入商品名称、规格或 EAN', true);
  const search = ++searches;
  say('正在搜索…');
  try {
    const products = await readFor(
      presentShop,
      () => services.api<BindingProduct[]>(`${priceListPaths.bindingProducts}?q=${encodeURIComponent(query)}`),
      () => search === searches,
    );
    if (products) renderProductSearchResults(products);
  } catch (error) {
    // Replaces the line that says a search is running; the error itself goes on to the caller.
    say('搜索没有成功，请再试一次。');
    throw error;
  }
}

const showPicker = (): void => $('#skuProductPicker')?.scrollIntoView({ behavior: 'smooth', block: 'nearest' });

function openPicker(sku: string): void {
  emptyPicker(sku);
  showPicker();
}

/** Another barcode for an article that has one. */
export function addToSku(sku: string): void {
  // Drops what an earlier `bindArticle` left behind, or this binding would call it.
  afterBinding = null;
  openPicker(sku);
  input('#bindingProductQuery')?.focus({ preventScroll: true });
}

/** Looks at once for what the article is called; `then` is called when it is bound. */
export async function bindArticle(sku: string, name: string, then: () => void): Promise<void> {
  afterBinding = then;
  openPicker(sku);
  await searchBindingProducts(name);
  // The user may have picked another article during the search; scrolling and focus then belong to
  // that one.
  if (targetSku() !== sku) return;
  // With what was found it is taller.
  showPicker();
  boxes()[0]?.focus({ preventScroll: true });
}

export function leavePicker(): void {
  const then = afterBinding;
  // Cleared before the call, so that a callback which opens the picker for another article keeps
  // its own `afterBinding`.
  afterBinding = null;
  then?.();
}
