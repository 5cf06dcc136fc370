/*
 * Opens and closes the dialog that asks before rows are cleared. The clearing itself is handed in
 * by the caller; any button inside closes the dialog afterwards.
 */
import { $ } from '../../core/dom';

const dialog = (): HTMLDialogElement | null => $<HTMLDialogElement>('#clearBoxCalculatorDialog');

export function openClearDialog(): void {
  if (!dialog()?.open) dialog()?.showModal();
}

export function closeClearDialog(): void {
  dialog()?.close();
}

export function bindClearDialog(clear: () => void): void {
  dialog()?.addEventListener('click', ({ target }) => {
    if (!(target instanceof Element)) return;
    if (target.closest('#confirmClearBoxCalculator')) clear();
    // A click on the backdrop has the dialog itself as its target.
    if (target === dialog() || target.closest('button')) closeClearDialog();
  });
}
