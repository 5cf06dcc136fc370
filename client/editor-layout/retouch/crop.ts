/*
 * Opens a modal dialog in which the user frames part of a photo, and answers with the cut or null.
 * One `CropDialog` record carries the state: dragging, arrow keys and the reset key go through
 * `show`, which stores the box, repaints and tells the size. Applying cuts the stored box out of
 * the full photo, not the preview. While `isApplying` is set, the box can't change and the user
 * can't cancel.
 */
import { html, setHtml } from '../../core/dom';
import { canvasOf, jpegOf, retouchQuality } from '../pictures';
import { type CropBox, wholePhoto } from './crop-box';
import { bindDragging } from './crop-dragging';
import { drawCrop, previewSizeOf } from './crop-drawing';

const markup = html`
  <h2>自由裁剪</h2>
  <p class="note">拖动四角调整长宽，拖动框内移动；没有固定比例。</p>
  <div class="product-photo-crop-view"></div>
  <p class="product-photo-crop-size" aria-live="polite"></p>
  <div class="product-photo-actions">
    <button class="key tall" type="button" data-crop-action="reset">全图</button>
    <button class="key tall" type="button" data-crop-action="cancel">取消裁剪</button>
    <button class="key main tall" type="button" data-crop-action="apply">确认裁剪</button>
  </div>
`;

export interface Crop {
  /** Null when the user keeps the photo as it is, or when the crop was ended. */
  result: Promise<Blob | null>;
  /** Ends it without a result. */
  end(): void;
}

interface CropDialog {
  dialog: HTMLDialogElement;
  canvas: HTMLCanvasElement;
  photo: HTMLImageElement;
  box: CropBox;
  isActive(): boolean;
  isApplying: boolean;
  answer(cropped: Blob | null): void;
}

/** Lets the user cut any part out of a photo. */
export function openCrop(photo: HTMLImageElement, isActive: () => boolean): Crop {
  // The promise's function runs at once, so this is filled before `openCrop` returns.
  let crop: CropDialog | undefined;
  const result = new Promise<Blob | null>((answer) => {
    const box = wholePhoto({ width: photo.naturalWidth, height: photo.naturalHeight });
    crop = { ...buildDialog(), photo, box, isActive, isApplying: false, answer };
    bind(crop);
    // Setting a canvas's size clears it, so this must come before the drawing in `show`.
    Object.assign(crop.canvas, previewSizeOf(photo));
    document.body.append(crop.dialog);
    crop.dialog.showModal();
    crop.canvas.focus({ preventScroll: true });
    // Drawn once the dialog is open, because the handles are sized by the canvas's width on
    // screen.
    show(crop, box);
  });
  return { result, end: () => crop && close(crop, null) };
}

function buildDialog(): Pick<CropDialog, 'dialog' | 'canvas'> {
  const dialog = document.createElement('dialog');
  dialog.className = 'dialog-frame fills-phone product-photo-crop';
  dialog.ariaLabel = '自由裁剪';
  setHtml(dialog, markup);
  const canvas = document.createElement('canvas');
  Object.assign(canvas, { tabIndex: 0, role: 'img' });
  canvas.ariaLabel = '自由裁剪区域，可拖动四角；方向键移动裁剪框';
  dialog.querySelector('.product-photo-crop-view')?.append(canvas);
  return { dialog, canvas };
}

function say({ dialog }: CropDialog, text: string): void {
  dialog.querySelector('.product-photo-crop-size')?.replaceChildren(text);
}

function show(crop: CropDialog, box: CropBox): void {
  crop.box = box;
  drawCrop(crop.canvas, crop.photo, box);
  say(crop, `裁剪后：${Math.round(box.w)} × ${Math.round(box.h)} 像素`);
}

/**
 * Can run twice, as `dialog.close()` fires a close event whose handler calls it again; closing and
 * removing a second time do nothing.
 */
function close({ dialog, answer }: CropDialog, cropped: Blob | null): void {
  // Only the first answer counts.
  answer(cropped);
  dialog.close();
  dialog.remove();
}

function bind(crop: CropDialog): void {
  const { dialog, canvas, photo, isActive } = crop;
  const size = { width: photo.naturalWidth, height: photo.naturalHeight };
  const actions: Record<string, () => unknown> = {
    reset: () => show(crop, wholePhoto(size)),
    cancel: () => close(crop, null),
    apply: () => apply(crop),
  };
  for (const key of dialog.querySelectorAll('button')) {
    key.addEventListener('click', () => void actions[key.dataset.cropAction ?? '']?.());
  }
  dialog.addEventListener('cancel', (event) => {
    // Without this Escape would close the dialog even in the middle of a cut.
    event.preventDefault();
    if (!crop.isApplying) close(crop, null);
  });
  // At the second Escape in a row a browser closes a dialog without asking.
  dialog.addEventListener('close', () => {
    // After a successful cut `isApplying` is still true; being out of the document is what tells
    // that close from one forced by the browser, after which the dialog is opened again.
    if (crop.isApplying && dialog.isConnected) dialog.showModal();
    else close(crop, null);
  });
  bindDragging(canvas, size, {
    box: () => crop.box,
    mayChange: () => !crop.isApplying && isActive(),
    show: (box) => show(crop, box),
  });
}

function setApplying(crop: CropDialog, isApplying: boolean): void {
  crop.isApplying = isApplying;
  for (const key of crop.dialog.querySelectorAll('button')) key.disabled = isApplying;
}

async function apply(crop: CropDialog): Promise<void> {
  if (!crop.isActive()) return;
  setApplying(crop, true);
  try {
    const cropped = await cut(crop.photo, crop.box);
    // The owner may have ended during the cut, and then the result is dropped.
    close(crop, crop.isActive() ? cropped : null);
  } catch {
    // Nothing is lost: the dialog stays as it was.
    setApplying(crop, false);
    say(crop, '裁剪没有成功，请重试');
  }
}

async function cut(photo: HTMLImageElement, { x, y, w, h }: CropBox): Promise<Blob> {
  const { canvas, brush } = canvasOf(w, h);
  // A canvas has whole sides while a dragged box may have fractions, so the target size is read
  // from the canvas.
  brush.drawImage(photo, x, y, w, h, 0, 0, canvas.width, canvas.height);
  return jpegOf(canvas, retouchQuality);
}
