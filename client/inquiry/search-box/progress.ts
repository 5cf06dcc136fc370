import { $ } from '../../core/dom';
import { isAndroidFullCatalogMode, isSunmiHandheldMode } from '../../core/host/mode';
import { services } from '../../core/services';
import { state } from '../../core/state';
import type { InquiryMessage } from '../services';
import { hide, inquirySearchInput } from './box';

/** What the inquiry says while it searches and once it has: in the search box, in the line below it and in the table. */

/** Texts that say no more than the ring or the table does. */
const saidElsewhere = /^(?:正在|查询完成|商品已显示)/;
const doneShownMs = 900;

const line = (): HTMLElement | null => $('#globalSearchStatus');

export function showSearchStatus(text: string): void {
  noteSearchStep(text);
  line()?.classList.remove('hidden');
}

/** While the ring turns, the line keeps its words to itself. */
export function noteSearchStep(text: string): void {
  const status = line();
  if (status) status.textContent = text;
}

export function hideSearchStatus(): void {
  line()?.classList.add('hidden');
}

function progressElement(): { ring: HTMLElement; message: HTMLElement } {
  const existing = $('#inquirySearchProgress');
  const text = existing?.firstElementChild;
  if (existing && text instanceof HTMLElement) return { ring: existing, message: text };
  const ring = document.createElement('div');
  ring.id = 'inquirySearchProgress';
  ring.className = 'inquiry-search-progress';
  ring.setAttribute('role', 'status');
  const message = document.createElement('span');
  message.className = 'visually-hidden';
  ring.append(message);
  return { ring, message };
}

export function showInquirySearchProgress(text: string, requestId: number): void {
  const container = inquirySearchInput()?.parentElement;
  if (!container) return;
  const { ring, message } = progressElement();
  if (ring.parentElement !== container) {
    ring.parentElement?.classList.remove('inquiry-search-progress-host');
    container.append(ring);
  }
  container.classList.add('inquiry-search-progress-host');
  message.textContent = text;
  ring.dataset.requestId = String(requestId);
  ring.classList.remove('hidden');
  hideSearchStatus();
}

export function finishInquirySearchProgress(requestId: number): void {
  if (state.globalSearchRequestId !== requestId) return;
  const ring = $('#inquirySearchProgress');
  if (ring?.dataset.requestId === String(requestId)) ring.classList.add('hidden');
  const status = line();
  const text = status?.textContent?.trim() ?? '';
  if (text && !saidElsewhere.test(text)) status?.classList.remove('hidden');
}

/** Ends what is being searched, on screen too, and answers the number of the question that takes its place. */
export function takeOverInquiry(): number {
  const before = state.globalSearchRequestId ?? 0;
  finishInquirySearchProgress(before);
  enableSearchButton(true);
  state.globalSearchRequestId = before + 1;
  return before + 1;
}

/** Says that the search is done, and takes it back shortly after unless a newer one began. */
export function showSearchDone(text: string, isCurrent: () => boolean): void {
  noteSearchStep(text);
  setTimeout(() => {
    if (isCurrent()) hideSearchStatus();
  }, doneShownMs);
}

export function enableSearchButton(enabled: boolean): void {
  for (const button of document.querySelectorAll<HTMLButtonElement>('[data-run-inquiry-search]')) {
    button.disabled = !enabled;
  }
}

/** What the table says in place of products, unless there was an answer since. */
export function tableMessage(): InquiryMessage | null {
  const { inquiryMessage: message, marketSearchRows } = state;
  return message?.insteadOf === marketSearchRows ? message : null;
}

/** All products are on their way to the desktop or the phone, and will be searched when they are there. */
function isCatalogueComing(): boolean {
  if (state.marketFullLoadPromise && !state.marketFullReady) return true;
  if (!isAndroidFullCatalogMode() || isSunmiHandheldMode() || services.androidCatalogAvailable()) return false;
  return Boolean(state.androidCatalogPromise) || state.databaseDetectionPending === true;
}

/**
 * Whoever typed on or changed the mode has given up his question, and its answer was dropped: the table waits for it no
 * longer.
 */
export function stopWaiting(): void {
  if (tableMessage()?.kind !== 'reading' || isCatalogueComing()) return;
  if (state.marketSearchRows.length === 0) services.showInquiryMessage('blank', '输入条码或商品名称查询');
  else {
    state.inquiryMessage = null;
    services.renderMarketSearchRows();
  }
}

export function hideListLines(): void {
  hide('#marketRecentStatus');
  hide('#marketRecentSentinel');
}

/** The line below the list: how many products there are, or that more are coming. */
export function showListStatus(text: string): void {
  const status = $('#marketRecentStatus');
  if (!status) return;
  status.textContent = text;
  status.classList.toggle('hidden', text === '');
}
