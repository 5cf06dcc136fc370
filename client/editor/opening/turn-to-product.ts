import { type CurrencyTest, holdCurrent } from '../../core/current';
import { isAndroidFullCatalogMode } from '../../core/host/mode';
import { areaReady } from '../../core/later-areas';
import { isEditorOpen, setEditorStatus } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { presentPlace } from '../../core/sessions/product-place';
import { state } from '../../core/state';
import { fillPosProductSelects } from '../choices/fill-selects';
import { closeForWhatFollows } from './close';
import { clearProductMarks, restoreSaveKeys, setPosEditorDataReady, setPosEditorMode } from './modes';

/** How every opening of a product begins and ends, wherever its values come from. */

const nothingToChoose = { categories: [], subcategories: [], units: [] };

/**
 * Answers whether the editor still shows this product, and nobody has closed or opened one since. What ends its opening,
 * as another shop does, leaves it alone once it is shown: the user may have typed, and come back to its shop.
 */
export function holdShownProduct(form: HTMLFormElement, barcode: string, isWanted = (): boolean => true): CurrencyTest {
  const isSame = holdCurrent(() => state.posProductLoadToken, presentPlace);
  const isSameOpening = holdCurrent(() => state.posEditorOpenGeneration);
  const isOfForm = (): boolean => form.dataset.mode === 'edit' && form.dataset.barcode === barcode;
  return () => isSame() && isOfForm() && (isEditorOpen() || (isSameOpening() && isWanted()));
}

/** Nothing of the last product stays. */
export function clearEditor(barcode: string, dialog: HTMLDialogElement, form: HTMLFormElement): void {
  if (dialog.open) closeForWhatFollows(dialog);
  window.VarnoSupplierDirectory?.reset();
  window.VarnoProductEditorDetails?.reset(true);
  state.onlineProductDraftBase = null;
  form.reset();
  clearProductMarks();
  restoreSaveKeys();
  services.updatePosProductNamePreview();
  services.syncDirectRetailEditMode();
  setPosEditorMode('edit', barcode);
  setPosEditorDataReady(false);
  fillPosProductSelects(nothingToChoose);
  services.resetPosSales();
  services.resetSecondRetailSuggestion();
  services.renderPosEditorUpdatedAt(null);
  setEditorStatus('');
}

/** The keys of the product's photo can't be pressed before: on a slow line all other areas would be waited for. */
export function loadProductPhotos(): void {
  for (const area of ['product-photos', 'photo-view'] as const) {
    // It is tried again with the other areas.
    areaReady(area).catch(() => {});
  }
}

/** With the cursor in the price that is most often changed. */
export function showEditor(dialog: HTMLDialogElement): void {
  services.resetPosEditorStartPosition();
  dialog.showModal();
  window.VarnoProductReadTiming?.capture()?.markPreview();
  services.resetPosEditorStartPosition();
  services.focusInitialPosEditorPrice(isAndroidFullCatalogMode());
  loadProductPhotos();
}
