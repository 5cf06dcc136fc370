import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { batchPricePreviewDialog } from './dialogs';
import { showBatchEditStatus } from './status';
import { batch } from './workspace';

/** The keys that save: without labels, with labels, and to go on scanning. */
export const batchSaveKeys = (): HTMLButtonElement[] => [
  ...document.querySelectorAll<HTMLButtonElement>('#batchPricePreviewDialog [data-batch-save]'),
];

const outcomeUnknown = '刚才的保存没有得到确认，可能已经保存。请先查看商品现在的价格，再决定要不要重新修改。';

/** After every change of the products or of what is to change: the preview belongs to what it was asked for. */
export function invalidateBatchPreview(): void {
  showBatchEditStatus('');
  batch.previewGeneration += 1;
  batch.previewRead?.abort();
  batch.changedItems = [];
  batch.previewId = null;
  batch.preview = null;
  batch.saveRequest = null;
  batchPricePreviewDialog()?.close();
  $('#batchPricePreviewItems')?.replaceChildren();
  for (const key of batchSaveKeys()) key.disabled = true;
  // Saved anew from another preview, a percentage would count twice.
  if (batch.mayBeSaved) services.notice(outcomeUnknown, true);
  batch.mayBeSaved = false;
}

export function batchSaveAllowed(): boolean {
  const { previewId, preview, changedItems } = batch;
  return (
    previewId !== null &&
    preview !== null &&
    changedItems.length > 0 &&
    preview.save_available !== false &&
    !preview.error_count &&
    preview.items.every(({ blocking_errors: blocking }) => !blocking?.length)
  );
}
