import { holdCurrent } from '../../core/current';
import { barcodeOf, editorForm, isEditorOpen, modeOf } from '../../core/navigation/product-editor';
import { state } from '../../core/state';
import { startNewProductPhoto } from './new-product';
import { startPhotoPanel } from './panel';

/** The product that is open already gets its photo now. */
function followOpenProduct(): void {
  const form = editorForm();
  if (!form) return;
  const draft = modeOf(form) === 'create';
  const isRead = form.dataset.productLoaded === 'true' || 'readOnly' in form.dataset;
  if (draft ? !isEditorOpen() : !isRead) return;
  const isSame = holdCurrent(
    () => state.posProductLoadToken,
    () => form.dataset.mode,
  );
  window.VarnoProductPhoto?.open({ barcode: barcodeOf(form) }, isSame, { draft });
}

/** One photo for each product: taken, chosen, shown and saved in the editor. */
export function start(): void {
  startNewProductPhoto();
  startPhotoPanel();
  followOpenProduct();
}
