/*
 * Gets a photo from the system's file picker to the photo dialog. The product is noted when the
 * picker opens and compared when the file arrives, so a file never lands on another product. If
 * the page is still hidden then, the file waits until it is visible again.
 */
import { $ } from '../../core/dom';
import { bound, type PhotoProduct, productForPhoto } from '../photos-taking/bound';
import { closeCapture, closeHiddenCamera, isCapturing } from '../photos-taking/capture';
import { openPhotoDialog } from '../photos-taking/taking';

/** The product for which the system's file picker is open. */
let asking: PhotoProduct | null = null;
/** On a phone the picker still covers the page when the file arrives. */
let picked: { product: PhotoProduct; file: File } | null = null;

const fileInput = (): HTMLInputElement | null => $<HTMLInputElement>('#posProductImageInput');

/**
 * True from the opening of the picker until the file goes to the dialog or is dropped.
 */
export const isPicking = (): boolean => asking !== null || picked !== null;

export function forgetPicked(): void {
  asking = null;
  picked = null;
  const input = fileInput();
  if (input) input.value = '';
}

export function pickPhoto(): void {
  const input = fileInput();
  const product = productForPhoto();
  if (!input || !product || isCapturing()) return;
  asking = product;
  // With the old value left in, choosing the same file again would fire no change event.
  input.value = '';
  input.click();
}

function takePicked(input: HTMLInputElement): void {
  const [file] = input.files ?? [];
  const product = asking;
  asking = null;
  input.value = '';
  if (!file || !product || product !== bound.product || !product.isCurrent()) return;
  picked = { product, file };
  openPicked();
}

function openPicked(): void {
  if (document.hidden || !picked) return;
  const { product, file } = picked;
  // Cleared before the dialog opens, so that another visibility change can't open the same file
  // twice.
  picked = null;
  if (product === bound.product) openPhotoDialog(file, pickPhoto);
}

export function startGallery(): void {
  const input = fileInput();
  input?.addEventListener('change', () => takePicked(input));
  input?.addEventListener('cancel', () => {
    asking = null;
  });
  document.addEventListener('visibilitychange', () => {
    // Only a camera without a shot closes here; an open gallery photo stays.
    if (document.hidden) closeHiddenCamera();
    else openPicked();
  });
  window.addEventListener('pagehide', () => {
    forgetPicked();
    closeCapture();
  });
}
