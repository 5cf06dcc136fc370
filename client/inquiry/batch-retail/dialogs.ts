import { $, html, type Markup } from '../../core/dom';
import { state } from '../../core/state';
import { money } from '../../ui/numbers/amounts';

/** The two dialogs of a common price change: prices are typed in the editor and checked in the preview. */

export const batchRetailEditorDialog = (): HTMLDialogElement | null => $('#batchRetailEditorDialog');
export const batchRetailPreviewDialog = (): HTMLDialogElement | null => $('#batchRetailPreviewDialog');

export function showModally(dialog: HTMLDialogElement | null): void {
  if (dialog && !dialog.open) dialog.showModal();
}

export function closeBatchRetailEditor(): void {
  state.batchRetailEditorGeneration += 1;
  batchRetailEditorDialog()?.close();
}

export function closeBatchRetailPreview(): void {
  batchRetailPreviewDialog()?.close();
}

/** Its two keys, Escape and a press beside the dialog close it. */
export function bindClosing(dialog: HTMLDialogElement | null, keys: string, close: () => void): void {
  for (const key of document.querySelectorAll(keys)) key.addEventListener('click', close);
  dialog?.addEventListener('cancel', close);
  let pressed: EventTarget | null = null;
  dialog?.addEventListener('pointerdown', ({ target }) => {
    pressed = target;
  });
  // Outside its content a dialog is its own backdrop. A text marked from inside to there is no press beside it.
  dialog?.addEventListener('click', ({ target }) => {
    if (target === dialog && pressed === dialog) close();
  });
}

/** The line beside a dialog's keys. */
export function setBatchRetailStatus(dialog: 'Editor' | 'Preview', text: string, isError = false): void {
  const line = $(`#batchRetail${dialog}Status`);
  line?.classList.toggle('bad', isError);
  line?.replaceChildren(text);
}

/** "$ 99.999,99" fits beside a product; longer amounts are written smaller. */
export function amountInRow(value: number): Markup {
  const text = money(value);
  return html`<span class="${text.length > 12 && 'market-long-amount'}">${text}</span>`;
}
