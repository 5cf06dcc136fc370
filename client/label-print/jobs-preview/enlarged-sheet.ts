import { $ } from '../../core/dom';

/** Sheets don't fit into the column: a press shows them large enough to read. */
export function startEnlarging(): void {
  const dialog = $<HTMLDialogElement>('#lpEnlarged');
  $('#lpPreviewList')?.addEventListener('click', ({ target }) => {
    const picture = target instanceof Element ? target.closest('button')?.querySelector('img') : null;
    const large = dialog?.querySelector('img');
    if (!picture || !large) return;
    large.src = picture.src;
    dialog?.showModal();
  });
  dialog?.addEventListener('click', () => dialog.close());
}
