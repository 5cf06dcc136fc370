/*
 * Makes the rows that fill the table when it has no products to show. messageRows takes the
 * message that was set for the table or, failing that, has messageOfEmptyList work one out from
 * the state. What is still being read is asked before what is truly empty, so that nobody is told
 * there are no products too early. The result is markup for drawRows: one wide row, or a busy line
 * above placeholder rows.
 */
import { html, type Markup } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { blank } from '../../ui/look/blank';
import { isPhoneLayout } from '../../ui/phone-layout';
import { tableMessage } from '../search-box/progress';
import type { InquiryMessage, InquiryTablePreferences } from '../services';
import { boneCells } from './cells';
import { wideRow } from './markup';

/** What the table says in place of products. */

/** They fill a usual screen. */
const boneRows = 24;

/**
 * The first half is needed because two missing ids would also be equal.
 */
const isBarcodeLookedUp = (): boolean =>
  Boolean(state.barcodeLookupPendingRequestId) && state.barcodeLookupPendingRequestId === state.globalSearchRequestId;

function hintForSearch(): string {
  // One character that is neither digit nor space is enough: "779 12" passes as a barcode, "leche
  // 1" gets the advice to search by keyword.
  const looksForWords = state.marketSearchMode === 'barcode' && /[^\d\s]/.test(state.marketSearchQuery);
  if (looksForWords) {
    return isPhoneLayout() ? '这里只查条码，按名称查请点“关键词”。' : '这里只查条码，按名称查请先按 F2 换成关键词。';
  }
  return state.marketPrimaryCategory ? '换一个关键词，或者去掉分类再试试。' : '换一个关键词再试试。';
}

/** An empty list speaks for itself. */
function messageOfEmptyList(): InquiryMessage {
  if (isBarcodeLookedUp()) return { kind: 'reading', title: '正在查询这个条码…' };
  const isStarting = state.overviewRead && !state.databaseConnection;
  const isCatalogueRead = state.marketFullLoadPromise && !state.marketFullReady;
  if (isStarting || isCatalogueRead) return { kind: 'reading', title: '正在读取商品…' };
  if (!state.marketRecentMode) return { kind: 'blank', title: '没有找到商品', explanation: hintForSearch() };
  if (state.marketPrimaryCategory) return { kind: 'blank', title: '这个分类里还没有商品' };
  const mayCreate = services.canCreateProductInSelectedDatabase();
  const explanation = mayCreate ? '扫描或输入条码，就可以新建第一件商品。' : '店主录入商品后，会显示在这里。';
  return { kind: 'blank', title: '还没有商品', explanation };
}

export function messageRows(preferences: InquiryTablePreferences): Markup[] {
  const { kind, title, explanation, key } = tableMessage() ?? messageOfEmptyList();
  if (kind !== 'reading') {
    const shelf = kind === 'failed' ? 'failed' : 'blank';
    return [wideRow(blank(shelf, title, explanation, key), { name: 'inquiry-message' })];
  }
  const ring = html`<span class="busy-ring" aria-hidden="true"></span>`;
  // These rows carry no data-market-row, so clicks, arrow keys and renderedMarketRows pass them
  // by.
  const bones = html`<tr class="market-bones" aria-hidden="true">${boneCells(preferences)}</tr>`;
  return [
    wideRow(html`<p>${ring}${title}</p>`, { name: 'inquiry-reading' }),
    ...Array.from({ length: boneRows }, () => bones),
  ];
}
