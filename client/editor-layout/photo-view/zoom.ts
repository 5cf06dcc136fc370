/*
 * Shows the editor's photo large in a modal dialog that is built once at the start and used again
 * for each opening. An opening copies the address of the small photo to the large one; the size
 * follows from the small photo's natural size, its CSS transform and the room on the stage. The
 * layout runs again when the large picture has loaded or the stage changes size. Closing ends in
 * the dialog's close event, which drops the address and gives the user's place in the editor back.
 */
import { $, html, rawHtml, setHtml } from '../../core/dom';
import { editorDialog, isEditorOpen } from '../../core/navigation/product-editor';
import { icon } from '../../ui/look/icons';
import { onDoubleTap } from './double-tap';
import { rememberEditorPlace } from './editor-place';
import { fitPhoto, turnOf } from './fit';

interface Viewer {
  dialog: HTMLDialogElement;
  stage: HTMLElement;
  large: HTMLImageElement;
  closeKey: HTMLButtonElement;
  /** The editor's own picture of its product. */
  photo: HTMLImageElement;
  /**
   * Does nothing until the first opening; each opening puts in one for the place the user is at
   * just then.
   */
  returnToEditor(): void;
}

const markup = html`
  <header class="dialog-head">
    <h2 id="productImageZoomTitle">商品图片</h2>
    <span class="spring"></span>
    <button class="key bare icon-only" type="button" aria-label="关闭">${rawHtml(icon('close'))}</button>
  </header>
  <div class="product-image-zoom-stage"><img id="productImageZoomImage" alt="商品图片大图"></div>
`;

/** The photo as large as the window allows, after a double click or a double tap on the small one. */
export function startPhotoZoom(): void {
  const preview = $('#posProductImagePreview');
  const photo = $<HTMLImageElement>('#posProductImage');
  const viewer = photo && buildViewer(photo);
  if (!preview || !viewer) return;
  preview.addEventListener('dblclick', (event) => open(viewer, event));
  onDoubleTap(preview, (event) => open(viewer, event));
  followSize(viewer);
  followClosing(viewer);
}

function buildViewer(photo: HTMLImageElement): Viewer | null {
  const dialog = document.createElement('dialog');
  dialog.className = 'dialog-frame product-image-zoom-dialog';
  dialog.setAttribute('aria-labelledby', 'productImageZoomTitle');
  setHtml(dialog, markup);
  document.body.append(dialog);
  // The first div, img and button inside the dialog are taken, so another one placed before them
  // in the markup would be picked up instead.
  const [stage, large, closeKey] = [
    dialog.querySelector('div'),
    dialog.querySelector('img'),
    dialog.querySelector('button'),
  ];
  return stage && large && closeKey && { dialog, stage, large, closeKey, photo, returnToEditor: () => {} };
}

function open(viewer: Viewer, event: Event): void {
  const { dialog, large, photo, closeKey } = viewer;
  // A photo that is hidden, failed or still loading has nothing to enlarge (its natural width is 0
  // until it is there), and the event then goes on to other listeners.
  if (!isEditorOpen() || !photo.checkVisibility() || !photo.naturalWidth || !photo.src) return;
  event.preventDefault();
  event.stopPropagation();
  // Opening twice would overwrite the remembered place while the viewer itself is in front.
  if (dialog.open) return;
  viewer.returnToEditor = rememberEditorPlace();
  large.src = photo.currentSrc || photo.src;
  dialog.showModal();
  // Only after showModal: a closed dialog has no layout, so its stage would measure 0 by 0.
  layOut(viewer);
  closeKey.focus({ preventScroll: true });
}

function layOut({ dialog, stage, large, photo }: Viewer): void {
  const { naturalWidth: width, naturalHeight: height } = photo;
  if (!dialog.open || !width || !height) return;
  const turn = turnOf(photo.style.transform);
  const size = fitPhoto({ width, height }, { width: stage.clientWidth, height: stage.clientHeight }, turn);
  large.style.width = `${size.width}px`;
  large.style.height = `${size.height}px`;
  // CSS applies the rightmost function first, so the picture is mirrored and then turned.
  large.style.transform = `rotate(${turn.degrees}deg) scaleX(${turn.mirror})`;
}

function followSize(viewer: Viewer): void {
  viewer.large.addEventListener('load', () => layOut(viewer));
  new ResizeObserver(() => layOut(viewer)).observe(viewer.stage);
}

function followClosing(viewer: Viewer): void {
  const { dialog, large, photo, closeKey } = viewer;
  const close = (): void => {
    if (dialog.open) dialog.close();
  };
  closeKey.addEventListener('click', close);
  dialog.addEventListener('close', () => {
    // The next opening sets the address anew, which fires load and lays the picture out once more,
    // even for the same photo.
    large.removeAttribute('src');
    viewer.returnToEditor();
  });
  // Before the editor hears it, which would close too.
  window.addEventListener('keydown', (event) => closeByEscape(event, dialog), true);
  window.addEventListener('pagehide', close);
  // It never shows a photo that the editor no longer shows.
  new MutationObserver(close).observe(photo, { attributeFilter: ['src', 'class'] });
  const editor = editorDialog();
  const followEditor = new MutationObserver(() => {
    if (!editor?.open) close();
  });
  if (editor) followEditor.observe(editor, { attributeFilter: ['open'] });
}

/**
 * Escape is left alone while the viewer is closed, so that it still reaches the editor.
 */
function closeByEscape(event: KeyboardEvent, dialog: HTMLDialogElement): void {
  if (event.key !== 'Escape' || !dialog.open) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  dialog.close();
}
