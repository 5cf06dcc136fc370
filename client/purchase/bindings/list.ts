/*
 * Lists the bindings in pages, grouped by article number, and keeps the page's rows and offset in
 * the shared state. `loadSkuBindings` reads the search field, fetches, stores and draws, then
 * fills in the total by a second request. `turnBindings` moves the offset and loads through the
 * services. A running number marks the newest load, so that an older answer can be told from it.
 */
import { priceListPaths, type SkuBinding, type SkuGroup } from '../../../contract/price-lists';
import { purchasePaths } from '../../../contract/purchase';
import { type CurrencyTest, readFor } from '../../core/current';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { count } from '../../ui/numbers/amounts';
import { storedDecimal } from '../../ui/numbers/stored-decimal';
import { presentShop } from '../present-shop';

/** The wholesaler's article numbers that stand for products of the shop. */

const groupsOnPage = 10;
/**
 * Null equals no search text, not even an empty one, so the next load starts at the first page.
 */
let lastQuery: string | null = null;
let loads = 0;

const wholePercent = (fraction: number): string => `${Math.round(fraction * 100)}%`;

/** Who bound it, and how much the two names are alike: a low figure shows a slip. */
function bindingAudit({ origin, score }: SkuBinding): string {
  // Every origin but `manual` is shown as bound automatically and awaiting a check, whatever its
  // score.
  if (origin !== 'manual') return '自动绑定，待复核';
  // A score of null has no figure to show, while 0 is shown as 0%; 0.874 becomes 87%.
  return score === null ? '人工绑定' : `人工绑定 · 相似 ${wholePercent(score)}`;
}

function bindingRow(binding: SkuBinding, { sku }: SkuGroup): Markup {
  const { id, barcode, name, specification, unit, is_primary } = binding;
  const primary = is_primary
    ? html`<span class="state ok">主要</span>`
    : html`<button class="key dense" type="button" data-make-primary-binding="${id}" aria-label="把 ${barcode} 设为主要">设为主要</button>`;
  return html`<li>
    <p><b>${name || '店里已没有这件商品'}</b> ${specification && `${storedDecimal(specification)} ${unit}`}</p>
    <p class="note">${barcode} · ${bindingAudit(binding)}</p>
    ${primary}
    <button class="key dense" type="button" data-remove-binding="${id}" data-binding-barcode="${barcode}" data-binding-sku="${sku}" aria-label="解除 ${barcode} 的绑定">解绑</button>
  </li>`;
}

function groupOf(group: SkuGroup): Markup {
  const { sku, product_name, barcodes, bindings } = group;
  return html`<li class="sku-group">
    <header>
      <p><b>${sku}</b> ${product_name || '供应商商品名未知'}</p>
      <span class="note">${barcodes.length} 个 EAN</span>
      <button class="key dense" type="button" data-add-binding="${sku}" aria-label="给 ${sku} 添加 EAN">添加</button>
    </header>
    <ul>${bindings.map((binding) => bindingRow(binding, group))}</ul>
  </li>`;
}

const searchText = (): string => $<HTMLInputElement>('#skuBindingSearch')?.value.trim() ?? '';

/** The next load begins with the first page of this search. */
export function searchBindingsFor(sku: string): void {
  const search = $<HTMLInputElement>('#skuBindingSearch');
  if (search) search.value = sku;
  lastQuery = null;
}

function draw(): void {
  const { skuBindings: groups, skuBindingOffset: offset } = state;
  // An empty search and none at all give the same text, which explains how to make a first
  // binding.
  const none = lastQuery ? '没有找到符合的绑定。' : '还没有绑定。在未绑定的商品旁边按“绑定”，选出店里的同一件商品。';
  const list = groups.length > 0 ? html`${groups.map(groupOf)}` : html`<li class="note">${none}</li>`;
  setHtml($('#skuBindingList'), list);
  const page = $('#skuBindingPage');
  // The offset counts groups and not pages: 20 gives page 3.
  if (page) page.textContent = `第 ${Math.floor(offset / groupsOnPage) + 1} 页 · 每页 10 个 SKU`;
  const [previous, next] = ['#skuBindingPrev', '#skuBindingNext'].map((id) => $<HTMLButtonElement>(id));
  if (previous) previous.disabled = offset === 0;
  if (next) next.disabled = !state.skuBindingHasNext;
}

export async function loadSkuBindings(): Promise<void> {
  const query = searchText();
  // Another search text makes the old offset meaningless. This holds for turning pages too: if the
  // text was changed meanwhile, the load begins at the first page.
  if (query !== lastQuery) {
    state.skuBindingOffset = 0;
    lastQuery = query;
  }
  const load = ++loads;
  const isNewest = (): boolean => load === loads;
  // Asks for one group more than a page shows. If 11 come back there is a next page, and the
  // eleventh is cut off before drawing.
  const asked = new URLSearchParams({
    limit: String(groupsOnPage + 1),
    offset: String(state.skuBindingOffset),
    ...(query && { q: query }),
  });
  const groups = await readFor(
    presentShop,
    () => services.api<SkuGroup[]>(`${purchasePaths.skuBindings}?${asked}`),
    isNewest,
  );
  if (!groups) return;
  // The last one of a page may be gone.
  if (groups.length === 0 && state.skuBindingOffset > 0) {
    // Steps back a page and reads again, say from offset 20 to 10. It ends at the latest at offset
    // 0, where an empty list is drawn as such.
    state.skuBindingOffset = Math.max(0, state.skuBindingOffset - groupsOnPage);
    return loadSkuBindings();
  }
  state.skuBindings = groups.slice(0, groupsOnPage);
  state.skuBindingHasNext = groups.length > groupsOnPage;
  draw();
  // Comes after the drawing, so the list doesn't wait for the number.
  await loadBoundSkuCount(isNewest);
}

async function loadBoundSkuCount(isNewest: CurrencyTest): Promise<void> {
  const badge = $('#skuBindingTotal');
  const { total } = await services
    .api<{ total: number }>(priceListPaths.skuBindingCount)
    // The list itself is there: a missing number is no news.
    .catch(() => ({ total: null }));
  // A newer load fills the badge itself, so an older total is dropped.
  if (badge && isNewest()) badge.textContent = total === null ? '—' : `${count(total)} 个`;
}

export async function turnBindings(step: number): Promise<void> {
  // Going back needs no such test, because the offset below is held at zero.
  if (step > 0 && !state.skuBindingHasNext) return;
  const before = state.skuBindingOffset;
  state.skuBindingOffset = Math.max(0, before + step * groupsOnPage);
  try {
    await services.loadSkuBindings();
  } catch (error) {
    // The page on the screen is still the old one, so the offset must go back to it, or the next
    // turn would skip a page.
    state.skuBindingOffset = before;
    throw error;
  }
}
