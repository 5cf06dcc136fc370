/*
 * Ties the photo panel to one product at a time and publishes it as window.VarnoProductPhoto.
 * Opening a product replaces the one in the shared bound object, then shows either the photo held
 * for a new product or, a little later, the stored one. Work that finishes late compares its
 * product with the bound one, so replacing or clearing that object is what cuts it off. Closing
 * the editor resets the panel.
 */
import type { CurrencyTest } from '../../core/current';
import { $ } from '../../core/dom';
import { editorDialog } from '../../core/navigation/product-editor';
import type { DraftRestorer } from '../../saving/services';
import { clearPhotoBox, sayInPhotoBox } from '../photo-box';
import { allowPhotos, bound, type PhotoProduct } from '../photos-taking/bound';
import { closeCapture, isCapturing } from '../photos-taking/capture';
import { encode } from '../photos-taking/captured';
import { openPhotoDialog } from '../photos-taking/taking';
import { forgetPicked, isPicking, pickPhoto, startGallery } from './gallery';
import { showNewProductPhoto } from './new-product';
import { showProductPhoto } from './stored';

/** The editor's photo panel, and which product it belongs to. */

type Product = Pick<PhotoProduct, 'barcode'>;

/**
 * Picking a file is not included, so goesOnWith asks for it separately.
 */
const busy = (): boolean => isCapturing() || bound.isSaving;

function reset(): void {
  // A read still under way in showProductPhoto finds another product here and shows nothing.
  bound.product = null;
  closeCapture();
  clearPhotoBox();
  allowPhotos(false);
  $('#viewPosProductImage')?.toggleAttribute('disabled', true);
  forgetPicked();
}

/** The editor may open its product anew while the user is taking its photo: then the photo stays with it. */
function goesOnWith({ barcode }: Product, isCurrent: CurrencyTest, isNew: boolean): boolean {
  const { product } = bound;
  if (!product?.isCurrent() || !isCurrent() || product.isNew !== isNew || product.barcode !== barcode) return false;
  // An idle panel has nothing to preserve, so it is reset and the photo is read anew.
  if (!busy() && !isPicking()) return false;
  // Only the currency test is exchanged. The object stays the same, so a running capture or upload
  // still recognises its product.
  product.isCurrent = isCurrent;
  return true;
}

function open(shown: Product, isCurrent: CurrencyTest, { draft: isNew = false } = {}): void {
  // Barcodes are compared strictly, so 1 and "1" have to become the same text first.
  const barcode = String(shown.barcode);
  if (goesOnWith({ barcode }, isCurrent, isNew)) return;
  reset();
  const product: PhotoProduct = {
    ...{ barcode, isCurrent, isNew },
    ...{ read: null, isLoading: false, showings: 0, isBlocked: false },
  };
  // Must be set before the delayed reading starts, as showProductPhoto leaves at once for a
  // product that is not bound.
  bound.product = product;
  allowPhotos(isCurrent());
  if (isNew) {
    showNewProductPhoto();
    return;
  }
  sayInPhotoBox('图片加载中…');
  // The editor comes first.
  requestAnimationFrame(() => setTimeout(() => void showProductPhoto(product)));
}

/** A saved product's photo is uploaded at once, and a new one's is kept elsewhere: only the product is captured. */
function captureDraft(): DraftRestorer {
  // The product is remembered now, since a reset clears it before the draft is restored. Without
  // one, restoring does nothing.
  const { product } = bound;
  return (isCurrent) => {
    if (product) open(product, isCurrent, { draft: product.isNew });
  };
}

export function startPhotoPanel(): void {
  window.VarnoProductPhoto = {
    open,
    openDraft: (product, isCurrent) => open(product, isCurrent, { draft: true }),
    reset,
    captureDraft,
    busy,
    handlesNewProductGallery: true,
    encode,
  };
  startGallery();
  $('#takePosProductPhoto')?.addEventListener('click', () => openPhotoDialog(null, pickPhoto));
  $('#choosePosProductImage')?.addEventListener('click', pickPhoto);
  $('#viewPosProductImage')?.addEventListener('click', () => {
    if (bound.product) void showProductPhoto(bound.product);
  });
  const dialog = editorDialog();
  dialog?.addEventListener('close', () => {
    // The close event arrives after the closing itself; if the dialog has been opened again by
    // then, its new product must not be reset.
    if (!dialog.open) reset();
  });
}
