import { editorDialog, editorForm } from '../../core/navigation/product-editor';
import { afterSaved, startAfterSave } from './after-save';
import { followAvailability } from './availability';
import { codeInput, usageScope } from './field';
import { applyTo, captureDraft, loadVerifiedProduct, reset, takeLoadedProduct } from './product';
import { closeRelatedProducts, startRelatedProducts } from './related';
import { startTyping } from './typing';
import { recordUsed, refreshRecent } from './uses';

function forget(): void {
  reset();
  closeRelatedProducts();
}

function takeProduct(product: object): boolean {
  const isTaken = loadVerifiedProduct(product);
  if (isTaken) closeRelatedProducts();
  return isTaken;
}

/** Products with the same code have their prices changed together: the editor's field for it, and what it leads to. */
export function start(): void {
  const [dialog, form] = [editorDialog(), editorForm()];
  if (!dialog || !form || !codeInput()) return;
  form.addEventListener('reset', forget);
  // Closed for another product, it may show that one by now.
  dialog.addEventListener('close', () => !dialog.open && forget());
  form.addEventListener('posproductloaded', takeLoadedProduct);
  startTyping();
  startRelatedProducts();
  startAfterSave();
  followAvailability();
  window.VarnoSimilarCode = {
    usageScope,
    recordUsed,
    refreshRecent,
    afterSaved,
    loadVerifiedProduct: takeProduct,
    captureDraft,
    applyTo,
    reset: forget,
  };
}
