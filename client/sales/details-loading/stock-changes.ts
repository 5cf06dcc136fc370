/*
 * Turns the details panel between sold lines and manual stock changes, and loads the latter. The
 * panel's data attribute says which kind is shown, and isStockShown reads it back. The controller
 * in running belongs to the latest load; switching, clearing or loading again aborts it, so an
 * earlier reply is no longer wanted.
 */
import type { InventoryChange } from '../../../contract/editor';
import { connectionErrorText } from '../../core/connection-errors';
import { readFor } from '../../core/current';
import { $, html, setHtml, setOptionalTextContent } from '../../core/dom';
import { followSearchText } from '../detail-search/chosen-mode';
import { salesValue } from '../periods/panels';
import { stockChangeCard } from './stock-card';

/** Who changed a product's stock by hand, in place of its sales. The list never refreshes by itself. */

type DetailKind = 'sales' | 'inventory';

const hints = {
  noProduct: '请输入或扫描具体商品后，查询库存增减明细',
  changed: '查询条件已更改，请重新查询库存明细',
  reading: '正在读取库存变动…',
  none: '这个时间范围内没有手动库存变动',
};

const panel = (): HTMLElement | null => $('#salesDetails');
const kindSwitch = (): HTMLElement | null => $('#salesDetailsKind');
const searchText = (): string => salesValue('salesDetails', 'ProductSearch');

let running = new AbortController();

export const isStockShown = (): boolean => panel()?.dataset.detailKind === 'inventory';

export function selectDetailKind(kind: DetailKind): void {
  running.abort();
  const isStock = kind === 'inventory';
  if (panel()) Object.assign(panel()?.dataset ?? {}, { detailKind: kind });
  const results = $('#inventoryDetailResults');
  if (results) results.hidden = !isStock;
  kindSwitch()?.setAttribute('aria-checked', String(isStock));
}

function show(status: string, changes: readonly InventoryChange[] = []): void {
  setOptionalTextContent('inventoryDetailStatus', status);
  setHtml($('#inventoryDetailCards'), html`${changes.map(stockChangeCard)}`);
}

/**
 * Aborts before it writes, so a reply still on its way can't replace this status.
 */
export function clearStockChanges(status: string): void {
  running.abort();
  show(status);
}

export async function loadStockChanges(text: string, query: URLSearchParams | null): Promise<void> {
  running.abort();
  const own = new AbortController();
  running = own;
  const control = window.VarnoSalesDetailsControl;
  // A reply counts while its load is the latest, the stock list is still shown and the search text
  // is the one it was asked with.
  const isWanted = (): boolean => !own.signal.aborted && isStockShown() && searchText() === text;
  // Comes before the early return, so an empty search also clears the old cards and leaves its
  // hint.
  show(text ? hints.reading : hints.noProduct);
  if (!text || !query || !control) return;
  const read = () => control.readInventory(text, query, own.signal);
  // allSettled hands a failure over as a value, so the next line can show it as the status and the
  // promise of this function doesn't reject for it.
  const [reply] = await Promise.allSettled([readFor(() => control.guard(), read, isWanted)]);
  if (reply.status === 'rejected') return show(`没有读到库存变动：${connectionErrorText(reply.reason)}`);
  if (!reply.value) return;
  const { items = [] } = reply.value;
  show(items.length > 0 ? `共 ${items.length} 条手动库存变动` : hints.none, items);
}

function switchKind(): void {
  const kind = isStockShown() ? 'sales' : 'inventory';
  // The kind is set before the calls below, so code that asks isStockShown during them gets the
  // new one.
  selectDetailKind(kind);
  followSearchText();
  const control = window.VarnoSalesDetailsControl;
  control?.kindChanged(kind);
  void control?.query(1);
}

export function startStockChanges(): void {
  kindSwitch()?.addEventListener('click', switchKind);
  $('#salesDetailsProductSearch')?.addEventListener('input', () => {
    if (isStockShown()) clearStockChanges(searchText() ? hints.changed : hints.noProduct);
  });
}
