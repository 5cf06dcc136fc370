import { $ } from '../../core/dom';
import { page } from '../workbench-state/page';

/** On a phone the drawn labels lie over the page, with the key that prints them. */

const sheet = (): HTMLDialogElement | null => $('#lpPhonePreview');

/** While there is something to look at. */
export function openPhonePreview(): void {
  const dialog = sheet();
  if (!dialog || $('#lpPreviewList')?.hidden !== false) return;
  // Over a page that was left meanwhile nobody could see it, nor press anything else.
  if (!$('#labelPagePrint')?.checkVisibility()) return;
  const print = $<HTMLButtonElement>('#lpPhonePreviewPrint');
  // Either the chosen products or what was left of a job
  if (print) {
    print.hidden = !page.preview?.can_print && !page.continuedJob;
    print.textContent = page.continuedJob ? '继续打印' : ($('#lpPrint')?.textContent ?? '');
  }
  if (!dialog.open) dialog.showModal();
}

export const closePhonePreview = (): void => sheet()?.close();

export function followPhonePreview(): void {
  sheet()?.addEventListener('click', ({ target }) => {
    const key = target instanceof Element ? target.closest('button') : null;
    if (!key || key.closest('#lpPreviewList')) return;
    closePhonePreview();
    if (key.id === 'lpPhonePreviewPrint') $(page.continuedJob ? '#lpContinue' : '#lpPrint')?.click();
  });
}
