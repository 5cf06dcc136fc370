import type { ProductPhoto } from '../../../contract/editor';
import { bound, type PhotoProduct } from './bound';
import type { PhotoDialog } from './dialog';

/** One photo on its way from the camera or the gallery to its product. There is never a second one. */
export interface PhotoCapture extends PhotoDialog {
  product: PhotoProduct;
  isFromGallery: boolean;
  read: Promise<PromiseSettledResult<ProductPhoto>> | null;
  stream: MediaStream | null;
  photo: Blob | null;
  /** Of the photo in the dialog's preview. */
  address: string;
  endRetouch: (() => void) | null;
  /** The photo is being cropped or turned. */
  isChanging: boolean;
}

let open: PhotoCapture | null = null;

export const isCapturing = (): boolean => open !== null;

export function beginCapture(capture: PhotoCapture): void {
  open = capture;
}

/** Asked after every wait: the dialog is still open, and for the product that the editor shows. */
export const isValid = (capture: PhotoCapture): boolean =>
  open === capture && bound.product === capture.product && capture.product.isCurrent();

export function stopCamera(capture: PhotoCapture): void {
  for (const track of capture.stream?.getTracks() ?? []) track.stop();
  capture.stream = null;
  capture.video.srcObject = null;
}

export function endRetouch(capture: PhotoCapture): void {
  capture.endRetouch?.();
  capture.endRetouch = null;
}

export function showInDialog(capture: PhotoCapture, photo: Blob | null): void {
  if (capture.address) URL.revokeObjectURL(capture.address);
  capture.photo = photo;
  capture.address = photo ? URL.createObjectURL(photo) : '';
  capture.preview.src = capture.address;
  capture.preview.hidden = !photo;
}

export function say({ status }: PhotoCapture, text: string): void {
  status.textContent = text;
}

export const messageOf = (error: unknown, otherwise: string): string =>
  error instanceof Error && error.message ? error.message : otherwise;

export function closeCapture(): void {
  const capture = open;
  if (!capture) return;
  open = null;
  endRetouch(capture);
  stopCamera(capture);
  if (capture.address) URL.revokeObjectURL(capture.address);
  capture.dialog.close();
  capture.dialog.remove();
}

/** A phone takes the camera from a page that nobody sees; a photo that is there already stays. */
export function closeHiddenCamera(): void {
  if (open && !open.isFromGallery && !open.photo) closeCapture();
}
