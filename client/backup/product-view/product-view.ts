/*
 * Fills the page's product dialog and opens it, or reports that the page has none.
 * `startProductView` registers this as a service and attaches one click listener for closing, so
 * it must run once the dialog is in the page. Each later call looks the dialog up anew.
 */
import { $, html, setHtml } from '../../core/dom';
import { provide } from '../../core/services';
import type { BackupProduct } from '../services';
import { productFields } from './fields';

const dialog = (): HTMLDialogElement | null => $<HTMLDialogElement>('#offlineProductBackupDialog');

function noteOf({ offline_details_complete: isComplete }: BackupProduct): string {
  return isComplete ? '这是备份里的资料，只能查看。' : '备份里只有这些基本资料，其余的要连接商品数据库后才能看到。';
}

/** One product of a backup, to be read only; false on a page without the dialog for it. */
function showOfflineProductBackup(
  product: BackupProduct,
  { title = '备份中的商品', note = noteOf(product) }: { title?: string; note?: string } = {},
): boolean {
  const view = dialog();
  const fields = $('#offlineProductBackupFields');
  // Checked before anything is written, so a false answer leaves the page untouched.
  if (!view || !fields) return false;
  $('#offlineProductBackupTitle')?.replaceChildren(title);
  $('#offlineProductBackupNote')?.replaceChildren(note);
  setHtml(
    fields,
    html`${productFields(product).map(
      ({ name, label, text }) => html`<div data-field="${name}"><dt>${label}</dt><dd>${text}</dd></div>`,
    )}`,
  );
  // A dialog that is already open just gets the new content.
  if (!view.open) view.showModal();
  // Must follow the opening: a closed dialog has no layout, so its scroll position can't be set.
  fields.scrollTop = 0;
  return true;
}

export function startProductView(): void {
  provide({ showOfflineProductBackup });
  dialog()?.addEventListener('click', ({ target }) => {
    // A click on the backdrop has the dialog itself as its target; `closest` also catches clicks
    // on elements inside the close button.
    const isClosing =
      target === dialog() || (target instanceof Element && target.closest('#closeOfflineProductBackup'));
    if (isClosing) dialog()?.close();
  });
}
