/**
 * Builds the two keys that bring back unsaved products and the line that counts running saves,
 * then keeps them in step with the numbers handed in. The elements live in module variables that
 * are empty until the start function has run; drawing before that changes nothing. Both keys call
 * the same function.
 */
const restoreText = '恢复未保存商品';

export interface SavesOfProducts {
  isEditorOpen: boolean;
  /** Editors that wait to be shown again. */
  unsaved: number;
  running: number;
}

let outer: HTMLButtonElement | null = null;
let inner: HTMLButtonElement | null = null;
let progress: HTMLElement | null = null;

function restoreKey(id: string, restore: () => void): HTMLButtonElement {
  const key = document.createElement('button');
  Object.assign(key, { id, type: 'button', className: 'key', textContent: restoreText });
  key.addEventListener('click', restore);
  return key;
}

/** One key beside the inquiry's status line and one inside the editor. */
export function startUnsavedProducts(restore: () => void): void {
  outer = restoreKey('restoreUnsavedProduct', restore);
  inner = restoreKey('restoreUnsavedProductInEditor', restore);
  progress = document.createElement('p');
  Object.assign(progress, { id: 'productSavesRunning', role: 'status' });
  const corner = Object.assign(document.createElement('div'), { className: 'product-saves' });
  corner.append(progress, outer);
  document.querySelector('#globalSearchStatus')?.parentElement?.append(corner);
  // Without the spacer in the editor's head, the key goes to the end of the form.
  const head = document.querySelector('#posProductEditor .pos-editor-head .spring');
  if (head) head.after(inner);
  else document.querySelector('#posProductEditForm')?.append(inner);
  // Begins with the outer key disabled, the inner one hidden and no progress text.
  drawUnsavedProducts({ isEditorOpen: false, unsaved: 0, running: 0 });
}

export function drawUnsavedProducts({ isEditorOpen, unsaved, running }: SavesOfProducts): void {
  // The outer key stays visible but disabled, while the inner one disappears: at most one of them
  // can be used at a time, depending on whether the editor is open.
  if (outer) outer.disabled = isEditorOpen || unsaved === 0;
  if (inner) inner.hidden = !isEditorOpen || unsaved === 0;
  const text = running > 0 ? `正在保存 ${running} 件商品…` : '';
  // Written only when it differs, because this is a status region and rewriting the same words
  // could have them read out again.
  if (progress && progress.textContent !== text) progress.textContent = text;
}
