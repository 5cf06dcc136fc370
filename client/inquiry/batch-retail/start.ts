/*
 * Connects the page's controls for batch prices to the functions that do the work. The way leads
 * from the mode switch through the chosen products to the editor, whose submit asks for the
 * preview; from there the prices are saved or the editor is opened again. start is to run once,
 * because a second call would add the listeners again. Controls that the page doesn't have are
 * skipped.
 */
import { $ } from '../../core/dom';
import { provide, services } from '../../core/services';
import {
  batchRetailEditorDialog,
  batchRetailPreviewDialog,
  bindClosing,
  closeBatchRetailEditor,
  closeBatchRetailPreview,
} from './dialogs';
import {
  bindBatchRetailInputs,
  openBatchRetailEditor,
  previewBatchRetailPrices,
  reopenBatchRetailEditor,
} from './editor';
import {
  renderBatchRetailControls,
  resetBatchRetailSelection,
  toggleBatchRetailMode,
  toggleBatchRetailProduct,
} from './mode';
import { guardSaveKey, previewIsOutdated, saveBatchRetailPrices } from './preview';

function clearSelection(): void {
  // Reset before drawing, so that the rows are drawn from the emptied selection.
  services.resetBatchRetailSelection();
  services.renderMarketSearchRows();
}

function goBackToEditor(): void {
  // The preview is closed first, and whether it is outdated is asked after that, so closing must
  // leave that answer intact.
  closeBatchRetailPreview();
  void reopenBatchRetailEditor({ readAgain: previewIsOutdated() });
}

/** One price for many products: choose them, type the prices, check the preview, save them all or none. */
export function start(): void {
  // Provided before the listeners are bound: clearSelection reaches the reset through services,
  // not through the import.
  provide({
    toggleBatchRetailProduct,
    renderBatchRetailControls,
    resetBatchRetailSelection,
  });
  const modeSwitch = $<HTMLInputElement>('#batchRetailSwitch');
  modeSwitch?.addEventListener('change', () => void toggleBatchRetailMode());
  // It may have been pressed before this was there.
  if (modeSwitch?.checked) void toggleBatchRetailMode();
  $('#clearBatchRetailSelection')?.addEventListener('click', clearSelection);
  $('#openBatchRetailEditor')?.addEventListener('click', () => void openBatchRetailEditor());
  $<HTMLFormElement>('#batchRetailEditorForm')?.addEventListener(
    'submit',
    (event) => void previewBatchRetailPrices(event),
  );
  $('#backToBatchRetailEditor')?.addEventListener('click', goBackToEditor);
  $('#saveBatchRetailPrices')?.addEventListener('click', () => void saveBatchRetailPrices());
  bindBatchRetailInputs();
  guardSaveKey();
  // Two keys close each dialog, so both selectors go in one text.
  bindClosing(batchRetailEditorDialog(), '#closeBatchRetailEditor, #cancelBatchRetailEditor', closeBatchRetailEditor);
  bindClosing(
    batchRetailPreviewDialog(),
    '#closeBatchRetailPreview, #cancelBatchRetailPreview',
    closeBatchRetailPreview,
  );
}
