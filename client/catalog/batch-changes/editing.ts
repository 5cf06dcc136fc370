/*
 * Opens the dialog for the new values, refreshes what it depends on, and handles the ways out of
 * it and of the preview. configureBatchEdit clears the old preview and fields, shows the dialog at
 * once and only then waits for readWhatItNeeds. Answers are used only while they belong to the
 * same workspace and the same round of editing, which batch.editGeneration counts. After a save
 * that nobody confirmed, returnToBatchEdit and cancelBatchSave read the products again.
 */
import { batchPriceWorkspace as inquiry } from '../../core/bridge/batch-price';
import { connectionErrorText, isAbortError } from '../../core/connection-errors';
import { holdCurrent } from '../../core/current';
import { $, html, setHtml } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { services } from '../../core/services';
import { fillBatchChoices } from '../batch-changes-choices/choices';
import { fillBatchValues, type GivenBatchValues, resetBatchEditFields } from '../batch-changes-fields/form';
import { readBatchProducts } from '../batch-changes-search/reading';
import { batchProductEditDialog } from '../batch-changes-state/dialogs';
import { invalidateBatchPreview } from '../batch-changes-state/preview-validity';
import { batchScopeCurrent, ensureBatchWritable } from '../batch-changes-state/scope';
import { showBatchEditStatus, showBatchStatus } from '../batch-changes-state/status';
import { batch } from '../batch-changes-state/workspace';

/** The dialog in which the user says what is to change. */

function showDialog(): void {
  const dialog = batchProductEditDialog();
  // An open dialog is left alone, since showModal() can throw on one.
  if (dialog && !dialog.open) dialog.showModal();
  // A field with the focus would bring up the phone's keyboard.
  if (isAndroidApp() && document.activeElement instanceof HTMLElement) document.activeElement.blur();
}

function describeSelection(): void {
  $('#batchProductSelectedQuantity')?.replaceChildren(`已勾选 ${batch.selected.size} 件商品`);
  setHtml(
    $('#batchProductEditSummary'),
    html`<span>不往框里输入内容，商品信息不会变动；</span><span>输入内容，就批量更新选中商品</span>`,
  );
}

/** The chosen products as they are in the shop right now. */
async function readChosenProducts(isCurrent: () => boolean): Promise<void> {
  const products = await readBatchProducts([...batch.selected], batch.generation);
  // The user may have left during the request; a late answer must not overwrite the rows of a
  // newer round.
  if (!isCurrent()) return;
  // The map's keys are strings, and a Map takes 123 and '123' for two keys. A product that the
  // answer lacks keeps its old row.
  for (const product of products) batch.products.set(String(product.barcode), product);
  services.renderBatchList();
}

/** With what the server says of the products and of the categories and units right now. */
async function readWhatItNeeds(): Promise<void> {
  // Both numbers are copied before anything is awaited. Read afterwards, they would match
  // themselves and no answer would ever look late.
  const { generation, editGeneration } = batch;
  const isCurrent = (): boolean =>
    batchScopeCurrent(generation) && batch.editGeneration === editGeneration && batchProductEditDialog()?.open === true;
  // Each read applies its own answer, and allSettled lets one fail without losing the other:
  // without the categories, the fresh products still arrive.
  const results = await Promise.allSettled([
    readChosenProducts(isCurrent),
    inquiry.loadMetadata().then((metadata) => {
      if (!isCurrent()) return;
      // The copy keeps changes to batch.metadata away from the object that the inquiry handed out.
      batch.metadata = structuredClone(metadata);
      fillBatchChoices();
    }),
  ]);
  // An aborted read adds an empty array and so vanishes: with one aborted and one failed, the line
  // shows a single text without a separator.
  const failures = results.flatMap((result) =>
    result.status === 'rejected' && !isAbortError(result.reason) ? connectionErrorText(result.reason) : [],
  );
  if (isCurrent() && failures.length > 0) showBatchEditStatus(failures.join('；'), true);
}

export async function configureBatchEdit(values?: GivenBatchValues): Promise<void> {
  // Busy is asked first, because ensureBatchWritable may close the whole workspace.
  if (batch.busy || !ensureBatchWritable()) return;
  if (batch.selected.size === 0) {
    showBatchStatus('请先勾选要修改的商品', true);
    return;
  }
  inquiry.stopScanner();
  // A search still under way now holds an old ticket and drops its answer, so the list does not
  // change behind the dialog.
  batch.searchTicket += 1;
  showBatchStatus('');
  invalidateBatchPreview();
  resetBatchEditFields();
  // Must be raised before readWhatItNeeds copies it: reads begun for an earlier dialog then no
  // longer count.
  batch.editGeneration += 1;
  describeSelection();
  const check = $<HTMLInputElement>('#batchRetailValidation');
  if (check) check.checked = inquiry.retailValidation();
  // After the reset, which would otherwise wipe the given values.
  fillBatchValues(values ?? {});
  showDialog();
  $('#batchProductEditFields')?.scrollTo(0, 0);
  await readWhatItNeeds();
}

/**
 * Leaves editGeneration as it is: reads still running are dropped because the dialog is closed,
 * and the next opening raises the number.
 */
export function discardBatchEdit(): void {
  invalidateBatchPreview();
  resetBatchEditFields();
  showBatchEditStatus('');
  batchProductEditDialog()?.close();
}

export function returnToBatchEdit(): void {
  if (batch.busy || batch.saving) return;
  // Taken before invalidateBatchPreview, which sets the flag back to false.
  const { mayBeSaved } = batch;
  invalidateBatchPreview();
  showBatchStatus('');
  services.refreshBatchFields();
  showDialog();
  // If the save did go through, the products known here have old prices. What was typed stays in
  // the fields.
  if (mayBeSaved) void readWhatItNeeds();
}

/** The list still has the prices from before a save that nobody confirmed. */
async function showPresentPrices(): Promise<void> {
  // Unlike in readWhatItNeeds, the edit dialog need not be open here, as the answer goes to the
  // list.
  const isCurrent = holdCurrent(() => batch.editGeneration);
  showBatchStatus('正在读取商品现在的价格…');
  try {
    await readChosenProducts(isCurrent);
    if (isCurrent()) showBatchStatus('列表里是商品现在的价格。');
  } catch (error) {
    const text = `没有读到商品现在的价格：${connectionErrorText(error)}`;
    if (isCurrent() && !isAbortError(error)) showBatchStatus(text, true);
  }
}

export function cancelBatchSave(): void {
  // While the save runs, its request must stay as it is, so the preview remains open.
  if (batch.saving) return;
  const { mayBeSaved } = batch;
  invalidateBatchPreview();
  // On the phone the key says that everything typed is given up.
  if (isAndroidApp()) {
    // Drops the answers of reads that were begun for the fields now being emptied.
    batch.editGeneration += 1;
    resetBatchEditFields();
  }
  services.renderBatchList();
  // Only when no save is in doubt may the line say that nothing was changed.
  if (mayBeSaved) void showPresentPrices();
  else showBatchStatus(isAndroidApp() ? '已放弃，商品没有改动' : '没有保存，商品没有改动。再填写一次，或换一些商品。');
}
