/*
 * Opens and closes the page's dialogs by id, doing nothing for one that is missing or already in
 * the wanted state. The listeners go to elements found once, so the dialogs' markup must be in the
 * page before they are attached.
 */
import { $ } from '../../core/dom';

const dialog = (id: string): HTMLDialogElement | null => $<HTMLDialogElement>(`dialog#${CSS.escape(id)}`);

export function openRiskDialog(id: string): void {
  const wanted = dialog(id);
  if (wanted && !wanted.open) wanted.showModal();
}

export function closeRiskDialog(id: string): void {
  const open = dialog(id);
  if (open?.open) open.close();
}

export function followRiskDialogs(): void {
  for (const key of document.querySelectorAll<HTMLElement>('[data-close-risk-dialog]'))
    key.addEventListener('click', () => closeRiskDialog(key.dataset.closeRiskDialog ?? ''));
  for (const id of ['productRiskDetailDialog', 'productRiskWarningDialog'])
    dialog(id)?.addEventListener('click', ({ target, currentTarget }) => {
      // Its content covers it: what meets the dialog itself went beside it.
      if (target === currentTarget) closeRiskDialog(id);
    });
}
