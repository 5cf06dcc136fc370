/*
 * Shows the pending changes and saves them in one request. `showBatchRetailPreview` draws from
 * `state.batchPendingPriceChanges`; saving sends that list, then puts the products of the reply
 * into the lists on screen and leaves the choosing mode. A save can outlast its dialog, its mode
 * and even the chosen store, so what was current at the start is held and compared when the answer
 * comes. `state.batchRetailSaving` lets only one save run at a time.
 */
import type { PosProduct } from '../../../contract/editor';
import { type BatchRetailReply, type BatchRetailRequest, inquiryPaths } from '../../../contract/inquiry';
import { isConnectionFailure } from '../../core/connection-errors';
import { holdCurrent } from '../../core/current';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { isAndroidFullCatalogMode, isWindowsFullCatalogMode } from '../../core/host/mode';
import { chosenStoreId } from '../../core/navigation/chosen-store';
import { errorStatus } from '../../core/requests/error';
import { isInDoubt, isUnreadableReply, reasonOf } from '../../core/requests/refusals';
import { newRequestId } from '../../core/requests/sending';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { money, percentage } from '../../ui/numbers/amounts';
import type { BatchRetailChange } from '../services';
import { amountInRow, batchRetailPreviewDialog, setBatchRetailStatus, showModally } from './dialogs';
import { withSavedPrices } from './rules';

/** Old and new prices side by side, and the one save for all of them. */

const saveKey = (): HTMLButtonElement | null => $('#saveBatchRetailPrices');
const saveLabel = '确认保存全部修改';
const stillSaving = '上一批价格还在保存，最多等半分钟就能保存这一批。';

/**
 * Set by a failed save of the batch on screen and cleared when a preview is shown anew.
 */
let saveHasFailed = false;

/** Whether the products may have changed since they were read for this preview. */
export const previewIsOutdated = (): boolean => saveHasFailed;

function calculation(change: BatchRetailChange): Markup {
  const facts = [
    ['成本价', money(change.costPrice)],
    ['总费用', percentage(change.totalFeePercent)],
    ['税后价', money(change.afterTaxPrice)],
    ['利润', percentage(change.profitPercent)],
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
  // The typed values are the same for the whole batch, so the calculation is shown once, from the
  // first change.
  const [first] = changes;
  setHtml($('#batchRetailPreviewCalculation'), html`${first && calculation(first)}`);
  setHtml($('#batchRetailPreviewRows'), html`${changes.map(previewRow)}`);
  const scale = `共 ${changes.length} 件商品会改价`;
  // The user can leave the mode during a save and prepare another batch, whose preview then opens
  // while the first is still under way.
  setBatchRetailStatus('Preview', state.batchRetailSaving ? `${scale}。${stillSaving}` : scale);
}

export function showBatchRetailPreview(): void {
  saveHasFailed = false;
  renderBatchRetailPreview();
  showModally(batchRetailPreviewDialog());
  saveKey()?.focus();
}

/** The last save and its id: the same again is the same save, and is done only once. */
let lastSave = { items: '', id: '' };

function saveRequest(): BatchRetailRequest {
  const items = state.batchPendingPriceChanges.map((change) => ({
    barcode: change.barcode,
    cost_price: change.costPrice,
    total_fee_percent: change.totalFeePercent,
    profit_percent: change.profitPercent,
    retail_price: change.newPrice,
    expected_updated_at: change.expectedUpdatedAt,
  }));
  // The text covers barcodes, prices, versions and their order. A retry of an unchanged list keeps
  // its id; a new price of 170 instead of 160, or a product read again with another `updated_at`,
  // makes a new one.
  const text = JSON.stringify(items);
  if (text !== lastSave.items) lastSave = { items: text, id: newRequestId() };
  return { request_id: lastSave.id, items };
}

/** The answer was lost on its way, and the prices may have been saved all the same. */
const isUnanswered = (error: unknown): boolean =>
  [502, 504].includes(errorStatus(error)) ||
  isUnreadableReply(error) ||
  isInDoubt(error) ||
  (errorStatus(error) === 0 && isConnectionFailure(error));

/**
 * Two cases with opposite advice. Without an answer, such as status 504, the user presses save
 * again, which sends the same id. With any other failure the user goes back and has the products
 * read again.
 */
function tellFailure(error: unknown, isPreviewShown: boolean): void {
  const outcome = isUnanswered(error) ? '没有收到保存结果，价格可能已经改好' : '这一批价格的保存未完成';
  const reason = isUnanswered(error) ? '' : `：${reasonOf(error)}`;
  // The dialog's status line no longer belongs to this batch, so the notice has to carry the
  // reason as well.
  if (!isPreviewShown) {
    services.notice(`${outcome}${reason}`, true);
    return;
  }
  const advice = isUnanswered(error)
    ? `再点一次“${saveLabel}”就能确认，不会重复改价。`
    : '点“返回修改”读取最新价格，填好的内容还在。';
  setBatchRetailStatus('Preview', `${outcome}${reason}。${advice}`, true);
  services.notice(outcome, true);
}

/** Puts the new prices into every list that holds the products. */
function showSavedPrices(saved: ReadonlyMap<string, PosProduct>): void {
  const update = <Row extends { barcode: string }>(rows: readonly Row[]) =>
    rows.map((row) => withSavedPrices(row, saved));
  if (isAndroidFullCatalogMode()) {
    // Replaced before the loop below, so that the rows it hands on already have the new prices.
    state.androidCatalogRows = update(state.androidCatalogRows ?? []);
    const isSaved = ({ barcode }: { barcode: string }): boolean => saved.has(String(barcode));
    for (const row of state.androidCatalogRows.filter(isSaved)) services.rememberAndroidCatalogWrite(row);
  }
  if (isWindowsFullCatalogMode()) state.marketAllRows = update(state.marketAllRows);
  state.marketSearchRows = update(state.marketSearchRows);
  const similar = state.inquirySimilarProducts;
  // Only the rows are exchanged; the rest of the object stays as it was.
  if (similar) state.inquirySimilarProducts = { ...similar, rows: update(similar.rows) };
}

function setSaving(isSaving: boolean): void {
  // The state comes first and doesn't depend on the key, since it is what blocks a second save.
  state.batchRetailSaving = isSaving;
  const key = saveKey();
  if (!key) return;
  key.disabled = isSaving;
  key.textContent = isSaving ? '正在整批保存…' : saveLabel;
}

export async function saveBatchRetailPrices(): Promise<void> {
  if (!services.requireOnlinePriceChange()) return;
  // Nothing is awaited between this check and `setSaving(true)`, so two quick presses can't both
  // get through.
  if (state.batchRetailSaving || state.batchPendingPriceChanges.length === 0) return;
  // The preview can be closed and another store chosen before the answer comes.
  const scope = services.posProductMetadataCacheKey();
  const isSameStore = holdCurrent(() => services.posProductMetadataCacheKey(), chosenStoreId);
  // Changes as soon as the mode is left or the switch pressed, which tells this batch from a later
  // one.
  const isSameMode = holdCurrent(() => state.batchRetailModeGeneration);
  setSaving(true);
  setBatchRetailStatus('Preview', '正在保存，请不要关闭页面…');
  try {
    const reply = await services.api<BatchRetailReply>(inquiryPaths.batchRetail, {
      method: 'PUT',
      json: saveRequest(),
      productSaveScopeKey: scope,
    });
    // After a change of store the lists hold that store's products, and the same barcode there
    // must not get these prices.
    if (isSameStore()) showSavedPrices(new Map(reply.items.map((product) => [String(product.barcode), product])));
    // Closes both dialogs and clears the batch. If the mode was left in the meantime, a newer
    // selection stays untouched.
    if (isSameMode()) services.resetBatchRetailSelection({ exitMode: true });
    services.renderMarketSearchRows();
    services.notice(`已保存 ${reply.saved_count ?? reply.items.length} 件商品的新价格`);
  } catch (error) {
    // Only for the batch on screen: the failure of an earlier one says nothing about products read
    // later.
    if (isSameMode()) saveHasFailed = true;
    tellFailure(error, isSameMode());
  } finally {
    // Released before the redraw below, which would otherwise still say that the last batch is
    // being saved. After a success in the same mode the reset has raised the generation too, but
    // the list is then empty and nothing is drawn.
    setSaving(false);
    // Another batch may have waited for its turn.
    if (!isSameMode() && state.batchPendingPriceChanges.length > 0) renderBatchRetailPreview();
  }
}

/** Enter opened the preview: held a little too long, it must not save at once. */
export function guardSaveKey(): void {
  saveKey()?.addEventListener('keydown', (event) => {
    // Stops the repeats only; a fresh Enter still presses the key.
    if (event.repeat) event.preventDefault();
  });
}
