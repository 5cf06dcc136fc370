import { setHtml } from '../../core/dom';
import { categoryList, closeTaxPicker, editForm, refreshControls, tellInForm } from './controls';
import { panel } from './panel-state';
import { categoryTree } from './rows';

/** Draws the list anew, with the form still below the row that is edited. */
export function drawCategories(): void {
  const list = categoryList();
  const form = editForm();
  if (!list) return;
  const focused = document.activeElement;
  const isTyping = form?.contains(focused) === true;
  if (form && list.contains(form)) list.before(form);
  setHtml(list, categoryTree(panel.records, panel.unfolded, panel.context?.emptyMessage ?? ''));
  if (panel.edit) placeEditForm();
  if (isTyping && focused instanceof HTMLElement) focused.focus({ preventScroll: true });
  refreshControls();
}

export const rowOf = (id: string): HTMLElement | null =>
  categoryList()?.querySelector(`[data-category-row="${CSS.escape(id)}"]`) ?? null;

/** Below the line of its category, in whose block it can be seen; without that the edit is over. */
export function placeEditForm(): void {
  const form = editForm();
  const row = panel.edit && rowOf(String(panel.edit.record.id));
  if (!form || !row) {
    endEdit();
    return;
  }
  row.querySelector('.category-line')?.after(form);
  const block = row.closest<HTMLElement>('.category-block');
  if (block) fold(block, true);
  form.hidden = false;
}

/** Whatever it is doing: callers ask first. */
export function endEdit(): void {
  panel.edit = null;
  panel.keptSave = null;
  const form = editForm();
  if (form) {
    form.hidden = true;
    categoryList()?.before(form);
  }
  closeTaxPicker();
  tellInForm('');
}

export function fold(block: HTMLElement, isOpen: boolean): void {
  const id = block.dataset.categoryRow ?? '';
  if (isOpen) panel.unfolded.add(id);
  else panel.unfolded.delete(id);
  const children = block.querySelector<HTMLElement>(':scope > .category-children');
  if (children) children.hidden = !isOpen;
  block.querySelector('[data-fold]')?.setAttribute('aria-expanded', String(isOpen));
}
