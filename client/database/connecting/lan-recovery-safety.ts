import { $ } from '../../core/dom';
import { isEditorOpen } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { state } from '../../core/state';

function isShown(selector: string): boolean {
  const element = $(selector);
  return Boolean(element && !element.hidden && !element.classList.contains('hidden'));
}

/** Whether the way to the database may change now: never under an open editor, a save, a write or a scan. */
export function androidLanRecoverySafe(): boolean {
  const isEditing = isEditorOpen() || isShown('#posProductLoadingOverlay') || state.posProductOpenPromise;
  const isWriting =
    (state.androidLanRecoveryWrites ?? 0) > 0 ||
    state.posEditorSavePending ||
    state.batchRetailSaving ||
    services.productSavesUnderWay();
  return !isEditing && !isWriting && !state.marketSearchLoading && !isShown('#barcodeScannerDialog');
}
