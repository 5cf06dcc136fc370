/*
 * Opens the one photo dialog for the product on screen and binds its keys. It starts either the
 * camera or the processing of a chosen file, and everything after that works on the capture made
 * here. While a photo is being saved the dialog can't be left, neither by its keys nor by Escape.
 */
import { bound, productForPhoto, readPhoto } from './bound';
import { startCamera, takePhoto } from './camera';
import { beginCapture, closeCapture, isCapturing, isValid, type PhotoCapture } from './capture';
import { takeFile } from './captured';
import { buildPhotoDialog } from './dialog';
import { usePhoto } from './using';

/** Opens the camera, or shows a picture of the gallery; `pickAgain` opens the gallery once more. */
export function openPhotoDialog(file: File | null, pickAgain: () => void): void {
  const product = productForPhoto();
  if (!product || isCapturing()) return;
  const capture: PhotoCapture = {
    ...buildPhotoDialog(file !== null),
    product,
    isFromGallery: file !== null,
    read: product.isNew ? null : readPhoto(product),
    stream: null,
    photo: null,
    address: '',
    endRetouch: null,
    isChanging: false,
  };
  // Must come before the camera or the file starts, since both give up on a capture that isn't the
  // open one.
  beginCapture(capture);
  bindDialog(capture, pickAgain);
  document.body.append(capture.dialog);
  capture.dialog.showModal();
  if (file) void takeFile(capture, file);
  else void startCamera(capture);
}

function bindDialog(capture: PhotoCapture, pickAgain: () => void): void {
  const { dialog, cancel, shutter, retake, use, isFromGallery } = capture;
  const giveUp = (): void => {
    if (!bound.isSaving) closeCapture();
  };
  const askToClose = (event: Event): void => {
    // Cancel events of elements inside the dialog may bubble up to here and are not meant for it.
    if (event.target !== dialog) return;
    event.preventDefault();
    giveUp();
  };
  cancel.addEventListener('click', giveUp);
  dialog.addEventListener('cancel', askToClose);
  dialog.addEventListener('close', () => {
    // At the second Escape in a row a browser closes a dialog without asking.
    if (!isValid(capture) || dialog.open) return;
    // The save is still running and needs its dialog, so it is shown again.
    if (bound.isSaving) dialog.showModal();
    else closeCapture();
  });
  shutter.addEventListener('click', () => void takePhoto(capture));
  use.addEventListener('click', () => void usePhoto(capture));
  retake.addEventListener('click', () => {
    if (bound.isSaving) return;
    if (!isFromGallery) {
      void startCamera(capture);
      return;
    }
    // Close first: the gallery refuses to pick while a capture is open.
    closeCapture();
    pickAgain();
  });
}
