import type { PosProduct } from '../../../contract/editor';
import { type BatchRetailReply, type BatchRetailRequest, inquiryPaths } from '../../../contract/inquiry';
import { connectionErrorText } from '../../core/connection-errors';
import { holdCurrent } from '../../core/current';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { isAndroidFullCatalogMode, isWindowsFullCatalogMode } from '../../core/host/mode';
import { money } from '../../core/page-helpers';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { chosenStoreId } from '../search-box/box';
import type { BatchRetailChange } from '../services';
import { amountInRow, batchRetailPreviewDialog, setBatchRetailStatus, showModally } from './dialogs';
import { batchRetailPercentText, withSavedPrices } from './rules';

/** Old and new prices side by side, and the one save for all of them. */

const saveKey = (): HTMLButtonElement | null => $('#saveBatchRetailPrices');
const saveLabel = '确认保存全部修改';

let saveHasFailed = false;

/** Whether the products may have changed since they were read for this preview. */
export const previewIsOutdated = (): boolean => saveHasFailed;

function calculation(change: BatchRetailChange): Markup {
  const facts = [
    ['成本价', money(change.costPrice)],
    ['总费用', batchRetailPercentText(change.totalFeePercent)],
    ['税后价', money(change.afterTaxPrice)],
    ['利润', batchRetailPercentText(change.profitPercent)],
    ['建议售价', money(change.suggestedPrice)],
    ['新零售价', money(change.newPrice)],
  ];
  return html`${facts.map(([label, value]) => html`<span>${label} <b>${value}</b></span>`)}`;
}

function previewRow({ name, barcode, currentPrice, newPrice }: BatchRetailChange): Markup {
  return html`<tr><td class="name" title="${name}">${name}</td><td class="batch-retail-code">${barcode}</td><td class="num">${amountInRow(
    currentPrice,
  )}</td><td class="price">${amountInRow(newPrice)}</td></tr>`;
}

function renderBatchRetailPreview(): void {
  const { batchPendingPriceChanges: changes } = state;
  const [first] = changes;
  setHtml($('#batchRetailPreviewCalculation'), html`${first && calculation(first)}`);
  setHtml($('#batchRetailPreviewRows'), html`${changes.map(previewRow)}`);
  setBatchRetailStatus('Preview', `共 ${changes.length} 件商品会改价`);
}

export function showBatchRetailPreview(): void {
  saveHasFailed = false;
  renderBatchRetailPreview();
  showModally(batchRetailPreviewDialog());
  saveKey()?.focus();
}

function saveRequest(): BatchRetailRequest {
  return {
    items: state.batchPendingPriceChanges.map((change) => ({
      barcode: change.barcode,
      cost_price: change.costPrice,
      total_fee_percent: change.totalFeePercent,
      profit_percent: change.profitPercent,
      retail_price: change.newPrice,
      expected_updated_at: change.expectedUpdatedAt,
    })),
  };
}

/** Puts the new prices into every list that holds the products. */
function showSavedPrices(saved: ReadonlyMap<string, PosProduct>): void {
  const update = <Row extends { barcode: string }>(rows: readonly Row[]) =>
    rows.map((row) => withSavedPrices(row, saved));
  if (isAndroidFullCatalogMode()) {
    state.androidCatalogRows = update(state.androidCatalogRows ?? []);
    const isSaved = ({ barcode }: { barcode: string }): boolean => saved.has(String(barcode));
    for (const row of state.androidCatalogRows.filter(isSaved)) services.rememberAndroidCatalogWrite(row);
  }
  if (isWindowsFullCatalogMode()) state.marketAllRows = update(state.marketAllRows);
  state.marketSearchRows = update(state.marketSearchRows);
  const similar = state.inquirySimilarProducts;
  if (similar) state.inquirySimilarProducts = { ...similar, rows: update(similar.rows) };
}

function setSaving(isSaving: boolean): void {
  state.batchRetailSaving = isSaving;
  const key = saveKey();
  if (!key) return;
  key.disabled = isSaving;
  key.textContent = isSaving ? '正在整批保存…' : saveLabel;
}

export async function saveBatchRetailPrices(): Promise<void> {
  if (!services.requireOnlinePriceChange()) return;
  if (state.batchRetailSaving || state.batchPendingPriceChanges.length === 0) return;
  // The preview can be closed and another store chosen before the answer comes.
  const scope = services.posProductMetadataCacheKey();
  const isSameStore = holdCurrent(() => services.posProductMetadataCacheKey(), chosenStoreId);
  const isSameMode = holdCurrent(() => state.batchRetailModeGeneration);
  setSaving(true);
  setBatchRetailStatus('Preview', '正在保存，请不要关闭页面…');
  try {
    const reply = await services.api<BatchRetailReply>(inquiryPaths.batchRetail, {
      method: 'PUT',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(saveRequest()),
      productSaveScopeKey: scope,
    });
    if (isSameStore()) showSavedPrices(new Map(reply.items.map((product) => [String(product.barcode), product])));
    if (isSameMode()) services.resetBatchRetailSelection({ exitMode: true });
    services.renderMarketSearchRows();
    services.notice(`已保存 ${reply.saved_count ?? reply.items.length} 件商品的新价格`);
  } catch (error) {
    if (!isSameMode()) {
      services.notice(`批量改价保存未完成：${connectionErrorText(error)}`, true);
      return;
    }
    saveHasFailed = true;
    const reason = connectionErrorText(error).replace(/。$/, '');
    setBatchRetailStatus('Preview', `保存未完成：${reason}。点“返回修改”读取最新价格，填好的内容还在。`, true);
    services.notice('这一批价格的保存未完成', true);
  } finally {
    setSaving(false);
  }
}

/** Enter opened the preview: held a little too long, it must not save at once. */
export function guardSaveKey(): void {
  saveKey()?.addEventListener('keydown', (event) => {
    if (event.repeat) event.preventDefault();
  });
}
