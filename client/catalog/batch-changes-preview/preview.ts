/*
 * Builds the change from the fields, sends it to be reckoned and shows the answer in the preview
 * dialog. The request, the reply and the changed items pass through the shared batch, where the
 * save later finds the preview and its id. An answer is used only while the check from holdPreview
 * still holds, so one that comes after further typing or a change of shop is dropped. The save
 * uses sendBatch and holdPreview too.
 */
import { type BatchPreview, type BatchPriceChange, catalogPaths } from '../../../contract/catalog';
import { connectionErrorText, isAbortError } from '../../core/connection-errors';
import { $, html, setHtml } from '../../core/dom';
import { services } from '../../core/services';
import { batchPricePreviewDialog, batchProductEditDialog } from '../batch-changes-state/dialogs';
import { invalidateBatchPreview } from '../batch-changes-state/preview-validity';
import { batchScopeCurrent, ensureBatchWritable } from '../batch-changes-state/scope';
import { showBatchEditStatus } from '../batch-changes-state/status';
import { batch, type ShownPreview } from '../batch-changes-state/workspace';
import { setBatchBusy } from './busy';
import { buildBatchPriceChange } from './change';
import { preparedPreview } from './prepared';
import { batchFieldChanges, numberWidths, previewProduct } from './rows';
import { batchModeNames, batchPreviewSummary } from './summary';

/** What a change would do to each product, from the server's present prices. Nothing is saved by it. */

/** For the preview and the save: a refusal of either says nothing about the access to the store. */
export function sendBatch<Reply>(path: string, body: object, signal?: AbortSignal): Promise<Reply> {
  return services.api<Reply>(path, {
    method: 'POST',
    json: body,
    preserveDatabaseSessionOnForbidden: true,
    productSaveScopeKey: services.posProductMetadataCacheKey(),
    signal,
  });
}

/** Whether an answer still belongs to this preview. */
export function holdPreview(): () => boolean {
  // Both numbers are copied now and compared with the batch at each later call, so the check must
  // be taken before the wait it is to cover.
  const { generation, previewGeneration } = batch;
  return () => batchScopeCurrent(generation) && batch.previewGeneration === previewGeneration;
}

function showStatus({ save_block_reason: reason, message = '' }: ShownPreview): void {
  const line = $('#batchPricePreviewStatus');
  if (!line) return;
  line.textContent = message;
  // The message is always filled in, but seen only when there is a reason that blocks saving.
  line.hidden = !reason;
  line.classList.toggle('error', Boolean(reason));
}

export function renderBatchPreview(preview: ShownPreview): void {
  const products = preview.items.map((item) => ({ item, changes: batchFieldChanges(item) }));
  // Measured over the old and new values of all products together, so that the numbers line up
  // down the whole list and not just within one product.
  const widths = numberWidths(
    products.flatMap(({ changes }) => changes.flatMap(({ before, after }) => [before, after])),
  );
  const list = $('#batchPricePreviewItems');
  for (const [name, characters] of Object.entries(widths)) {
    batchPricePreviewDialog()?.style.setProperty(`--${name}-characters`, String(characters));
  }
  setHtml(
    list,
    html`<p class="batch-preview-heads" aria-hidden="true"><span>商品</span><span class="batch-preview-row"><span></span><span>现在</span><span>改为</span></span></p>
      ${products.map(({ item, changes }) => previewProduct(item, changes, preview.rule))}`,
  );
  $('#batchPricePreviewMode')?.replaceChildren(batchModeNames[preview.rule.mode]);
  // Splits after each ； and keeps it: "a；b" becomes "a；" and "b", each in a span of its own.
  const lines = batchPreviewSummary(preview).split(/(?<=；)/);
  setHtml($('#batchPricePreviewSummary'), html`${lines.map((line) => html`<span>${line}</span>`)}`);
  showStatus(preview);
}

function openPreview(): void {
  batchProductEditDialog()?.close();
  const dialog = batchPricePreviewDialog();
  if (dialog && !dialog.open) dialog.showModal();
  const list = $('#batchPricePreviewItems');
  list?.scrollTo(0, 0);
  // Enter held a little too long must not save, and the arrow keys scroll at once.
  list?.focus({ preventScroll: true });
}

function readChange(): BatchPriceChange | null {
  if (batch.selected.size === 0) {
    showBatchEditStatus('还没有勾选商品，请先返回列表勾选', true);
    return null;
  }
  try {
    return buildBatchPriceChange();
  } catch (error) {
    showBatchEditStatus(connectionErrorText(error), true);
    return null;
  }
}

export async function previewBatchChange(): Promise<void> {
  if (batch.busy || !ensureBatchWritable()) return;
  batch.searchTicket += 1;
  invalidateBatchPreview();
  const change = readChange();
  if (!change) return;
  const { generation } = batch;
  // Taken after the old preview was given up above, so that the check stands for the new one.
  const isCurrent = holdPreview();
  // Kept in the batch so that whoever gives up the preview can abort the request.
  batch.previewRead = new AbortController();
  setBatchBusy(true);
  showBatchEditStatus('正在核对实时商品信息…');
  try {
    const reply = await sendBatch<BatchPreview>(catalogPaths.batchPreview, change, batch.previewRead.signal);
    // Nothing in the batch or on the page may be touched before this check.
    if (!isCurrent()) return;
    const preview = preparedPreview(reply, change);
    batch.preview = preview;
    batch.previewId = preview.preview_id;
    // A product that is already as wanted stays in the preview but isn't counted among the changed
    // ones.
    batch.changedItems = preview.items.filter(({ changes }) => Object.keys(changes).length > 0);
    renderBatchPreview(preview);
    showBatchEditStatus('');
    openPreview();
  } catch (error) {
    if (isCurrent() && !isAbortError(error)) showBatchEditStatus(`没有算出预览：${connectionErrorText(error)}`, true);
  } finally {
    // Asks only about the scope and not about the preview: after typing has given this preview up,
    // busy must still end, or no other could be asked for.
    if (batchScopeCurrent(generation)) setBatchBusy(false);
  }
}
