/*
 * Takes a photo from either source, shows it in the dialog and offers retouching. Files from the
 * gallery are checked, decoded and encoded again before they join the same path as camera shots.
 * The photo can be used at once, while the retouch area and the product's read are still on their
 * way. Retouched versions replace the blob in the capture, which is the one that gets saved.
 */
import { areaReady } from '../../core/later-areas';
import { compressPicture, hasPictureName, isUsableSize, openPicture, tooLargeFile } from '../pictures';
import { bound } from './bound';
import { isValid, messageOf, type PhotoCapture, say, showInDialog, stopCamera } from './capture';

const quality = 0.85;

export const encode = (source: HTMLImageElement | HTMLVideoElement | HTMLCanvasElement): Promise<Blob> =>
  compressPicture(source, quality);

/** The photo is there: it may be retouched, used or taken again. */
export async function showCaptured(capture: PhotoCapture, photo: Blob): Promise<void> {
  if (!isValid(capture)) return;
  // The shot is already encoded by now, so the camera can go off.
  stopCamera(capture);
  showInDialog(capture, photo);
  capture.video.hidden = true;
  capture.shutter.hidden = true;
  capture.use.hidden = false;
  capture.retake.hidden = false;
  say(capture, '');
  // A new product has no read, which leaves the enhancement off. A retouch area that fails to load
  // is ignored and the photo stays usable as it is.
  const [read] = await Promise.all([capture.read, areaReady('photo-retouch').catch(() => {})]);
  // Who is quick uses the photo as it is, or takes another one.
  if (!isValid(capture) || bound.isSaving || capture.photo !== photo) return;
  offerRetouch(capture, photo, read?.status === 'fulfilled' && read.value.ai_available === true);
}

function offerRetouch(capture: PhotoCapture, blob: Blob, enhanceEnabled: boolean): void {
  const isFree = (): boolean => isValid(capture) && !bound.isSaving;
  const mounted = window.VarnoPhotoRetouch?.mount(capture.retouch, {
    blob,
    product: { barcode: capture.product.barcode },
    active: isFree,
    enhanceEnabled,
    onBusy: (isBusy) => {
      if (!isValid(capture)) return;
      capture.isChanging = isBusy;
      // During a save the key stays disabled, whatever the retouch reports.
      if (!bound.isSaving) capture.use.disabled = isBusy;
    },
    onSelect: (photo) => {
      if (isFree()) showInDialog(capture, photo);
    },
  });
  capture.endRetouch = mounted ?? null;
}

export async function takeFile(capture: PhotoCapture, file: File): Promise<void> {
  try {
    if (!isUsableSize(file)) throw new Error(tooLargeFile);
    // Either sign is enough: a file with an empty type passes if its name is that of a picture.
    if (!file.type.startsWith('image/') && !hasPictureName(file.name)) throw new Error('请选择图片文件');
    const picture = await openPicture(file);
    if (isValid(capture)) await showCaptured(capture, await encode(picture));
  } catch (error) {
    if (!isValid(capture)) return;
    say(capture, messageOf(error, '图片没有处理成功，请换一张'));
    // For a gallery photo this key opens the picker again, the way on after a bad file.
    capture.retake.hidden = false;
  }
}
