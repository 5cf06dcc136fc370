import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { batchPricePreviewDialog } from '../batch-changes-state/dialogs';
import { batchSaveAllowed, batchSaveKeys } from '../batch-changes-state/preview-validity';
import { batch } from '../batch-changes-state/workspace';

const saveLabels: Readonly<Record<string, string>> = {
  false: '保存不打印',
  true: '保存并打印',
  scan: '保存后扫码',
};

export const returnToEditKey = (): HTMLElement | null => $('#batchPricePreviewDialog [data-batch-return-edit]');

function showSaveKeys(): void {
  for (const key of batchSaveKeys()) {
    key.textContent = batch.saving ? '正在保存…' : (saveLabels[key.dataset.batchSave ?? ''] ?? '');
    key.disabled = batch.busy || !batchSaveAllowed();
  }
  // The way on when the shop has refused what was shown.
  returnToEditKey()?.classList.toggle('main', batch.preview !== null && batch.previewId === null);
}

/** While a preview is on its way the user may go on typing; while a save is, nothing may change. */
export function setBatchBusy(isBusy: boolean): void {
  batch.busy = isBusy;
  const dialog = batchPricePreviewDialog();
  dialog?.classList.toggle('is-saving', batch.saving);
  for (const key of dialog?.querySelectorAll<HTMLButtonElement>('[data-batch-cancel], [data-batch-return-edit]') ??
    []) {
    key.disabled = batch.saving;
  }
  for (const key of $('#batchPriceWorkspace')?.querySelectorAll<HTMLButtonElement>(
    '.batch-workspace-actions button:not([data-batch-close])',
  ) ?? []) {
    key.disabled = isBusy;
  }
  services.refreshBatchFields();
  if (!isBusy) services.renderBatchList();
  showSaveKeys();
}
