import { $, html, type Markup, setHtml } from '../../core/dom';
import { isWindowsFullCatalogMode } from '../../core/host/mode';
import { state } from '../../core/state';

/** The fold with the product's latest sales, and what it holds until they are read. */

export const recentSalesPanel = (): HTMLElement | null => $('#posRecentSalesPanel');

function posRecentSalesClosedLabel(): string {
  return isWindowsFullCatalogMode() ? '近60天销售记录' : '销售记录';
}

export function openRecentSalesPanel(isOpen: boolean): void {
  recentSalesPanel()?.classList.toggle('hidden', !isOpen);
  const toggle = $('#togglePosRecentSales');
  toggle?.setAttribute('aria-expanded', String(isOpen));
  toggle
    ?.querySelector('[data-recent-sales-label]')
    ?.replaceChildren(isOpen ? '收起销售记录' : posRecentSalesClosedLabel());
}

export function fillRecentSales(rows: Markup, status = ''): void {
  setHtml($('#posRecentSalesBody'), rows);
  $('#posRecentSalesStatus')?.replaceChildren(status);
}

/** A long list scrolls by itself, also by keyboard. */
export function limitRecentSales(isLong: boolean): void {
  const panel = recentSalesPanel();
  panel?.classList.toggle('scrolls', isLong);
  if (isLong) panel?.setAttribute('tabindex', '0');
  else panel?.removeAttribute('tabindex');
}

/** In place of the sales. */
export const oneRow = (text: string): Markup => html`<tr><td colspan="4">${text}</td></tr>`;

/** The documents' way back leads to their list again. */
export function forgetRecentSalesReturn(): void {
  state.posRecentSalesReturn = null;
  labelWayBack('返回销售单据');
}

export function labelWayBack(place: string): void {
  $('#backToSalesDocuments')?.replaceChildren(`← ${place}`);
}

export function resetPosRecentSales(): void {
  state.posRecentSalesController?.abort();
  state.posRecentSalesController = null;
  state.posRecentSalesRequestId += 1;
  forgetRecentSalesReturn();
  limitRecentSales(false);
  const panel = recentSalesPanel();
  if (panel) panel.dataset.barcode = '';
  openRecentSalesPanel(false);
  fillRecentSales(oneRow('点击“销售记录”查看'));
}
