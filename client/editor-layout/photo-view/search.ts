import { $ } from '../../core/dom';
import { isNativeApp } from '../../core/host/mode';
import {
  editorDialog,
  editorField,
  editorForm,
  isEditorOpen,
  setEditorStatus,
} from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { isBarcode } from '../../core/values/barcode';
import { openDialogs } from '../../ui/dialogs/open-dialogs';
import { copyBesideCursor } from './copy';

const searchPage = 'https://www.google.com/search?udm=2&q=';
const searchKey = 'F10';
const messageMs = 3000;

let clearing = 0;

/** Goes by itself, unless something else is said by then. */
function say(message: string): void {
  clearTimeout(clearing);
  setEditorStatus(message);
  clearing = window.setTimeout(() => {
    // The status line adds a key of its own to what it says.
    if ($('#posEditorStatus')?.textContent?.includes(message)) setEditorStatus('');
  }, messageMs);
}

/** Of the product on screen, also while a new one's is still being typed; empty when there is none. */
function currentBarcode(): string {
  const form = editorForm();
  if (!isEditorOpen() || !form) return '';
  const isNew = form.dataset.mode === 'create';
  const barcode = (isNew ? editorField('barcode')?.value : form.dataset.barcode)?.trim() ?? '';
  return isBarcode(barcode) ? barcode : '';
}

function searchPhoto(): void {
  const barcode = currentBarcode();
  if (!barcode) {
    say('没有可以查询图片的条码');
    return;
  }
  void copyBesideCursor(barcode).then((isCopied) => {
    if (!isCopied && currentBarcode() === barcode) say('图片查询已带入条码；当前设备未允许复制条码。');
  });
  say('正在打开该条码的网页图片查询。');
  const link = document.createElement('a');
  link.href = searchPage + encodeURIComponent(barcode);
  // The phone app and the desktop shell open addresses of others by themselves.
  link.target = isNativeApp() ? '_self' : '_blank';
  link.rel = 'noopener noreferrer';
  document.body.append(link);
  link.click();
  link.remove();
}

function answerKey(event: KeyboardEvent): void {
  const isPlain = !event.ctrlKey && !event.altKey && !event.metaKey && !event.shiftKey;
  const isComposing = event.isComposing || event.keyCode === 229;
  if (event.defaultPrevented || event.key !== searchKey || !isPlain || isComposing) return;
  // The user's own keys come first.
  if (Object.values(services.currentPosShortcutSettings()).includes(searchKey)) return;
  if (openDialogs().some((dialog) => dialog !== editorDialog())) return;
  event.preventDefault();
  event.stopPropagation();
  if (!event.repeat) searchPhoto();
}

/** Looks on the web for a photo of a product that has none. */
export function startPhotoSearch(): void {
  const key = $<HTMLButtonElement>('#searchPosProductImage');
  if (!key) return;
  key.disabled = false;
  key.title = `在网页上按条码查找图片，快捷键 ${searchKey}`;
  key.ariaKeyShortcuts = searchKey;
  key.addEventListener('click', searchPhoto);
  editorDialog()?.addEventListener('keydown', answerKey);
}
