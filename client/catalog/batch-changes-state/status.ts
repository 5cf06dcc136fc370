import { $ } from '../../core/dom';
import { isWindowsFullCatalogMode } from '../../core/host/mode';
import { batch } from './workspace';

export const searchingProducts = '正在搜索商品…';

function write(line: HTMLElement | null, message: string, isError: boolean): void {
  if (!line) return;
  line.textContent = message;
  line.hidden = message === '';
  // The camera's scanner hides a line by its class.
  line.classList.remove('hidden');
  line.classList.toggle('error', isError);
}

/** The inquiry has two search boxes; a host uses one of them. */
export const visibleSearchInput = (): HTMLInputElement | null =>
  $(isWindowsFullCatalogMode() ? '#windowsInquiryInput' : '#globalSearchInput');

function showSearching(message: string): void {
  const indicator = $('#batchSearchLoading') ?? document.createElement('p');
  indicator.id = 'batchSearchLoading';
  indicator.className = 'batch-search-loading';
  indicator.role = 'status';
  indicator.textContent = message;
  visibleSearchInput()?.parentElement?.append(indicator);
}

export function hideSearching(): void {
  $('#batchSearchLoading')?.remove();
}

/** The line above the list, which the preview shows too. A search that runs is told beside its box. */
export function showBatchStatus(message: string, isError = false): void {
  const isSearching = batch.active && !isError && message === searchingProducts;
  if (isSearching) showSearching(message);
  else hideSearching();
  for (const id of ['#batchPriceStatus', '#batchPricePreviewStatus']) write($(id), isSearching ? '' : message, isError);
}

/** The line above the edit dialog's keys. */
export function showBatchEditStatus(message: string, isError = false): void {
  write($('#batchProductEditStatus'), message, isError);
}
