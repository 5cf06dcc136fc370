import { $, type Markup, setHtml } from '../../core/dom';

/** The page's one dialog, for a movement on the computer and for the ways in which money came. */

const dialog = (): HTMLDialogElement | null => $<HTMLDialogElement>('#mpDetailDialog');

export const dialogBody = (): HTMLElement | null => $('#mpDetailBody');

export function openDetailDialog(title: string, body: Markup): void {
  const heading = $('#mpDetailTitle');
  if (heading) heading.textContent = title;
  setHtml(dialogBody(), body);
  if (!dialog()?.open) dialog()?.showModal();
}

export function closeDetailDialog(): void {
  dialog()?.close();
  dialogBody()?.replaceChildren();
}

export function startDetailDialog(): void {
  $('#mpDetailClose')?.addEventListener('click', () => dialog()?.close());
  dialog()?.addEventListener('click', ({ target, currentTarget }) => {
    // Beside it: what is inside has targets of its own.
    if (target === currentTarget) dialog()?.close();
  });
}
