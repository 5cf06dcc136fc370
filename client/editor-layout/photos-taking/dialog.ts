/*
 * Builds the dialog in which a photo is taken or looked at, and returns its parts by name so that
 * other code never has to query the markup. The markup starts in the camera's state, and a gallery
 * photo gets other words and no video or shutter. Nothing is bound or attached to the page here.
 */
import { html, setHtml } from '../../core/dom';

/** Where a photo is taken, or one from the gallery is looked at, before its product gets it. */
export interface PhotoDialog {
  dialog: HTMLDialogElement;
  status: HTMLElement;
  video: HTMLVideoElement;
  /**
   * Hidden while there is no photo to show.
   */
  preview: HTMLImageElement;
  retouch: HTMLElement;
  cancel: HTMLButtonElement;
  /**
   * Disabled until the camera's picture plays, and again while a shot is being processed.
   */
  shutter: HTMLButtonElement;
  /**
   * Starts the camera again, or for a gallery photo opens the picker again.
   */
  retake: HTMLButtonElement;
  use: HTMLButtonElement;
}

const markup = html`
  <h2>拍摄商品图片</h2>
  <div class="product-photo-view">
    <video autoplay muted playsinline></video>
    <img alt="拍摄预览" hidden>
  </div>
  <p class="product-photo-status" role="status">正在打开相机…</p>
  <div class="product-photo-retouch"></div>
  <div class="product-photo-actions">
    <button class="key tall" type="button" data-photo-action="cancel">取消</button>
    <button class="key main tall" type="button" data-photo-action="shutter" disabled>拍照</button>
    <button class="key tall" type="button" data-photo-action="retake" hidden>重拍</button>
    <button class="key main tall" type="button" data-photo-action="use" hidden>使用照片</button>
  </div>
`;

export function buildPhotoDialog(isFromGallery: boolean): PhotoDialog {
  const dialog = document.createElement('dialog');
  dialog.className = 'dialog-frame fills-phone product-photo-dialog';
  dialog.ariaLabel = '商品图片';
  setHtml(dialog, markup);
  // A selector that finds nothing throws at once, so that a change to the markup shows when the
  // dialog is built and not at a later click.
  const part = <T extends Element>(selector: string): T => {
    const found = dialog.querySelector<T>(selector);
    if (!found) throw new Error(`The photo dialog has no ${selector}.`);
    return found;
  };
  const key = (action: string): HTMLButtonElement => part(`[data-photo-action="${action}"]`);
  const parts: PhotoDialog = {
    dialog,
    status: part('.product-photo-status'),
    video: part('video'),
    preview: part('img'),
    retouch: part('.product-photo-retouch'),
    cancel: key('cancel'),
    shutter: key('shutter'),
    retake: key('retake'),
    use: key('use'),
  };
  if (isFromGallery) showAsGallery(parts, part('h2'));
  return parts;
}

/**
 * The retake key gets its new words but stays hidden until the photo is shown or has failed.
 */
function showAsGallery({ status, video, preview, shutter, retake }: PhotoDialog, title: HTMLElement): void {
  title.textContent = '选择商品图片';
  preview.alt = '商品图片预览';
  video.hidden = true;
  shutter.hidden = true;
  retake.textContent = '重新选择';
  status.textContent = '正在处理图片…';
}
