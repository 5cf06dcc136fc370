/*
 * Shows one page of the supplier list kept in the shared `directory`, or placeholders or a failure
 * message in its place. A drawing slices the page out of `directory.list` at `directory.offset`,
 * remembers what it was drawn from, writes the rows, and then sets the count, the hint and the
 * controls. The controls come last because they are worked out from the rows then in the DOM. A
 * change to `directory` shows only after another drawing or refresh.
 */
import type { SupplierRecord } from '../../../contract/suppliers';
import { type CurrencyTest, holdCurrent } from '../../core/current';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { services } from '../../core/services';
import { blank } from '../../ui/look/blank';
import { supplierKey } from '../supplier-groups/groups';
import {
  canChangeSuppliers,
  directory,
  mayArrangeSuppliers,
  mayManageSuppliers,
  presentDirectoryPlace,
} from './directory';

export const rowsOnPage = 50;

export const supplierList = (): HTMLElement | null => $('#supplierDirectoryList');
/**
 * Trimmed, so a query of nothing but spaces counts as no query when the hint for an empty list is
 * chosen.
 */
export const supplierQuery = (): string => $<HTMLInputElement>('#supplierQuery')?.value.trim() ?? '';

export function tellSuppliers(text: string, isFailure = false): void {
  const status = $('#supplierDirectoryStatus');
  if (!status) return;
  status.textContent = text;
  // Written on success too, so that the look of an earlier failure doesn't stay on a new message.
  status.dataset.look = isFailure ? 'failed' : '';
}

/** The page that holds a position of the list. */
export const pageOf = (position: number): number => Math.max(0, rowsOnPage * Math.floor(position / rowsOnPage));

/**
 * The last page may be short: with 120 items and an offset of 100 this gives 20. Without a list it
 * gives none.
 */
export const shownSuppliers = (): SupplierRecord[] =>
  directory.list?.items.slice(directory.offset, directory.offset + rowsOnPage) ?? [];

/**
 * Until something has been drawn, the list on screen counts as out of date.
 */
let isAsDrawn: CurrencyTest = () => false;

/** The rows on screen are those of the present list, and can be moved in it. */
export const isListAsDrawn = (): boolean => isAsDrawn();

export function rememberDrawnList(): void {
  isAsDrawn = holdCurrent(
    () => directory.list,
    () => directory.offset,
    presentDirectoryPlace,
  );
}

export function drawSuppliers(): void {
  const shown = shownSuppliers();
  // Runs in the same turn as the slice above, so the list and offset remembered are those the rows
  // come from.
  rememberDrawnList();
  setHtml(supplierList(), html`${shown.map(row)}`);
  showCount(shown.length);
  const hint = supplierQuery() ? '换个名称、编号或电话再找' : '点“新建供应商”，记下第一家';
  showInstead(shown.length > 0 ? '' : blank('blank', hint));
  refreshControls();
}

/** Turns to a supplier's page, and to him. */
export function showSupplier(key: string): void {
  // A missing list and an unknown key both end as -1, and then nothing moves.
  const position = directory.list?.items.findIndex((supplier) => supplierKey(supplier) === key) ?? -1;
  if (position < 0) return;
  if (pageOf(position) !== directory.offset) {
    // Position 73 lies on the page that starts at 50, since 73 / 50 rounds down to 1.
    directory.offset = pageOf(position);
    drawSuppliers();
  }
  // The row is looked up only after a possible redraw, which replaces the elements. The key is
  // escaped because it may hold characters that would break the selector.
  const shown = supplierList()?.querySelector(`[data-key="${CSS.escape(key)}"]`);
  shown?.scrollIntoView({ block: 'nearest' });
  shown?.querySelector<HTMLElement>('.supplier-table-settings')?.focus({ preventScroll: true });
}

/** Rows of their final height, so that nothing jumps when the answer comes. */
export function drawWaiting(): void {
  const list = supplierList();
  // As many placeholders as there were rows, but from 4 to 50: an empty list gives 4, and 23 rows
  // give 23.
  const count = Math.min(Math.max(list?.children.length ?? 0, 4), rowsOnPage);
  const bones = Array.from({ length: count }, () => html`<li class="supplier-bones"><i class="bone"></i></li>`);
  setHtml(list, html`${bones}`);
  showCount(0);
  showInstead('');
  refreshControls();
}

export function drawNothing(): void {
  supplierList()?.replaceChildren();
  showCount(0);
  showInstead(blank('failed', '没有可以显示的供应商', '点“重新查询”再试一次。'));
  refreshControls();
}

function row(supplier: SupplierRecord): Markup {
  const { name, code, contact, phone, mobile, stopped } = supplier;
  const called = name || code;
  // Empty numbers are dropped first, so a single number carries no dot. The contact cell shows a
  // dash only if there is neither a contact nor a number.
  const numbers = [phone, mobile].filter(Boolean).join(' · ');
  return html`<li class="supplier-row supplier-table-row" data-key="${supplierKey(supplier)}">
    <span class="supplier-name"><b>${name || '—'}</b><small>${code}${stopped && html` <i class="state plain">已停用</i>`}</small></span>
    <span class="supplier-contact"><span>${contact || (numbers ? '' : '—')}</span><span>${numbers}</span></span>
    <span class="catalog-sort-pill">
      <button class="key bare" type="button" data-supplier-rank="-1" aria-label="上移 ${called}">↑</button>
      <button class="key bare" type="button" data-supplier-rank="1" aria-label="下移 ${called}">↓</button>
      <button class="key bare catalog-sort-grip" type="button" data-supplier-grip title="按住拖动，或用上下键"
        aria-label="拖动调整 ${called} 的位置">⠿</button>
    </span>
    <button class="key bare supplier-table-settings" type="button" aria-label="查看和修改 ${called}">⚙</button>
  </li>`;
}

function showCount(shown: number): void {
  const count = $('#supplierCount');
  const { list, offset } = directory;
  if (!count) return;
  // Offsets count from zero and people from one: an offset of 50 with 20 rows reads 51–70. With no
  // rows the range is left out, while the total stays as long as there is a list.
  const places = shown > 0 ? ` · ${offset + 1}–${offset + shown}` : '';
  count.textContent = list ? `共 ${list.total} 条${places}` : '';
}

function showInstead(markup: Markup | ''): void {
  setHtml($('#supplierDirectoryEmpty'), html`${markup}`);
}

function setDisabled(selector: string, isDisabled: boolean): void {
  const control = $<HTMLButtonElement | HTMLInputElement>(selector);
  if (control) control.disabled = isDisabled;
}

/** What can be pressed, after anything has begun or ended. */
export function refreshControls(): void {
  const { edited, isReading, list, offset } = directory;
  const isFormOpen = edited !== null;
  setDisabled('#supplierQuery', isFormOpen);
  setDisabled('#supplierRefresh', isFormOpen);
  setDisabled('#supplierAdd', isFormOpen || isReading || !list || !canChangeSuppliers());
  const add = $('#supplierAdd');
  if (add) add.hidden = !services.hasSupplierRight();
  setDisabled('#supplierPrevious', isFormOpen || !list || offset === 0);
  // Measured against the items held, not `total`. With 100 items and an offset of 50, 50 + 50
  // reaches 100, so there is no next page.
  setDisabled('#supplierNext', isFormOpen || !list || offset + rowsOnPage >= list.items.length);
  const mayArrange = !isFormOpen && mayArrangeSuppliers();
  const mayOpen = !isFormOpen && mayManageSuppliers();
  // Placeholders carry another class and are passed over here.
  const rows = [...(supplierList()?.querySelectorAll<HTMLElement>('.supplier-table-row') ?? [])];
  for (const [index, each] of rows.entries()) {
    // The place in the whole list, not on the page: the first row of page two can still move up.
    // This relies on the rows standing in list order from `offset`.
    const position = offset + index;
    for (const button of each.querySelectorAll<HTMLButtonElement>('.catalog-sort-pill > button')) {
      const { supplierRank } = button.dataset;
      const isEnd =
        (supplierRank === '-1' && position === 0) || (supplierRank === '1' && position + 1 === list?.items.length);
      // Kept apart from `disabled`, which is also set when arranging isn't allowed. The grip has
      // no rank, so it gets no boundary and is never stopped by an end.
      if (supplierRank) button.dataset.boundary = String(isEnd);
      button.disabled = !mayArrange || isEnd;
    }
    const settings = each.querySelector<HTMLButtonElement>('.supplier-table-settings');
    if (settings) settings.disabled = !mayOpen;
  }
}
