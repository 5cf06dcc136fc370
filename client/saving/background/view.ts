import { editorDialog, editorForm } from '../../core/navigation/product-editor';
import type { FailedSave } from './texts';

interface SavesOfProducts {
  isEditorOpen: boolean;
  /** Editors that wait to be shown again. */
  unsaved: number;
  failed: FailedSave | null;
  running: number;
  /** One of them is on its way back. */
  isLooking: boolean;
}

let outer: HTMLButtonElement | null = null;
let inner: HTMLButtonElement | null = null;
let discarding: HTMLButtonElement | null = null;
let progress: HTMLElement | null = null;

function key(id: string, text: string, press: () => void): HTMLButtonElement {
  const button = document.createElement('button');
  Object.assign(button, { id, type: 'button', className: 'key', textContent: text });
  button.addEventListener('click', press);
  // The cursor stays in its field, where it is found again when the editor comes back.
  button.addEventListener('mousedown', (event) => event.preventDefault());
  return button;
}

/**
 * One key beside the inquiry's status line and one inside the editor bring unsaved products back; a third one gives up
 * the one on screen.
 */
export function startUnsavedProducts(restore: () => void, discard: () => void): void {
  outer = key('restoreUnsavedProduct', '恢复未保存商品', restore);
  inner = key('restoreUnsavedProductInEditor', '恢复未保存商品', restore);
  discarding = key('discardUnsavedProduct', '', discard);
  progress = document.createElement('p');
  Object.assign(progress, { id: 'productSavesRunning', role: 'status' });
  const corner = Object.assign(document.createElement('div'), { className: 'product-saves' });
  corner.append(progress, outer);
  document.querySelector('#globalSearchStatus')?.parentElement?.append(corner);
  const head = editorDialog()?.querySelector('.pos-editor-head .spring');
  if (head) head.after(inner);
  else editorForm()?.append(inner);
  document.querySelector('#posEditorStatus')?.after(discarding);
  drawUnsavedProducts({ isEditorOpen: false, unsaved: 0, failed: null, running: 0, isLooking: false });
}

export function drawUnsavedProducts(saves: SavesOfProducts): void {
  const { isEditorOpen, unsaved, failed, running, isLooking } = saves;
  if (outer) outer.disabled = isEditorOpen || unsaved === 0;
  if (inner) inner.hidden = !isEditorOpen || unsaved === 0;
  if (discarding) {
    // A product that exists already can simply be closed.
    discarding.hidden = !isEditorOpen || failed === null || failed === 'details';
    discarding.textContent = failed === 'create' ? '放弃新建' : '放弃修改';
  }
  const saving = running > 0 ? `正在保存 ${running} 件商品…` : '';
  const text = isLooking ? '正在找回没保存的商品…' : saving;
  if (progress && progress.textContent !== text) progress.textContent = text;
}
