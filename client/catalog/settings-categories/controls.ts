/*
 * Brings the buttons, fields and messages of the category settings in line with `panel`. Whoever
 * changes that state calls `refreshControls` afterwards; it works everything out from the state
 * again, so the order of earlier changes doesn't matter. Messages go to two places, one for the
 * list and one for the edit form.
 */
import { $ } from '../../core/dom';
import type { TaxPicker } from '../settings-taxes/tax-picker';
import { canReorder, canSaveOrder, isEditingOrBusy, isInherited, isListCurrent, panel, scopeNow } from './panel-state';

export const categoryList = (): HTMLElement | null => $('#catalogCategoryList');
export const editForm = (): HTMLFormElement | null => $<HTMLFormElement>('#catalogCategoryEditForm');

/** Of the edit form; the page has one. */
let taxPicker: TaxPicker | null = null;
/**
 * Until a picker is handed over here, closing or syncing it does nothing.
 */
export const useTaxPicker = (picker: TaxPicker): void => {
  taxPicker = picker;
};
export const closeTaxPicker = (): void => taxPicker?.close();

export function tell(text: string): void {
  const status = $('#catalogCategorySettingsStatus');
  if (status) status.textContent = text;
}

/** Says what was done and reads the list anew. What was done stays true when the list can't be read. */
export async function finishWith(done: string, doneAndRead = done): Promise<void> {
  const scope = scopeNow();
  panel.done = done;
  tell(done);
  await panel.context?.reload();
  // The database may have been switched during the reload; the message would then stand beside
  // another one's list.
  if (scopeNow() !== scope) return;
  if (isListCurrent()) panel.done = doneAndRead;
  tell(isListCurrent() ? doneAndRead : `${done}，列表没有刷新成功，请再刷新一次。`);
}

export function tellInForm(text: string): void {
  const status = $('#catalogCategoryEditStatus');
  if (status) status.textContent = text;
}

/** What may be pressed now, after every change. */
export function refreshControls(): void {
  refreshOrderButton();
  const movable = canReorder();
  const current = isListCurrent();
  // Finds subcategories too, since their rows lie inside the list at any depth.
  for (const row of categoryList()?.querySelectorAll<HTMLElement>('[data-category-row]') ?? []) {
    refreshRow(row, movable, current);
  }
  refreshEditForm();
}

function refreshOrderButton(): void {
  const button = $<HTMLButtonElement>('#saveCategoryOrder');
  if (!button) return;
  button.disabled = !canSaveOrder();
  button.textContent = panel.heldOrder ? '核对并恢复分类排序' : '保存分类排序';
}

function refreshRow(row: HTMLElement, movable: boolean, current: boolean): void {
  const id = row.dataset.categoryRow ?? '';
  const isSelected = id === panel.selected;
  const isEdited = id === String(panel.edit?.record.id ?? '');
  row.classList.toggle('is-selected', isSelected);
  row.classList.toggle('is-edited', isEdited);
  if (isSelected) row.setAttribute('aria-current', 'true');
  else row.removeAttribute('aria-current');

  // Without `:scope >` a parent could get the button of one of its subcategories.
  const button = (mark: string): HTMLButtonElement | null => row.querySelector(`:scope > .category-line [${mark}]`);
  const disable = (mark: string, isOff: boolean): void => {
    const found = button(mark);
    if (found) found.disabled = isOff;
  };
  // The neighbour must itself be a category row. In 1, 2, 4 the first can't go up and the last
  // can't go down.
  disable('data-move="-1"', !movable || !row.previousElementSibling?.matches('[data-category-row]'));
  disable('data-move="1"', !movable || !row.nextElementSibling?.matches('[data-category-row]'));
  disable('data-move="0"', !movable);
  // The edited row keeps its button unless a save is running or kept; the other rows are locked by
  // any open edit.
  const isLocked = isEdited ? panel.isBusy || panel.keptSave !== null : isEditingOrBusy();
  disable('data-edit', !current || panel.isOrderChanged || isLocked);
  button('data-edit')?.setAttribute('aria-expanded', String(isEdited));
}

function refreshEditForm(): void {
  const form = editForm();
  if (!form) return;
  const isKept = panel.keptSave !== null;
  const nameOnly = panel.edit !== null && isInherited(panel.edit.record);
  for (const control of form.querySelectorAll<HTMLInputElement | HTMLSelectElement>('input, select')) {
    // An inherited category may change its name and nothing else here.
    control.disabled = panel.isBusy || isKept || (nameOnly && control.name !== 'name');
  }
  taxPicker?.sync();
  const submit = form.querySelector<HTMLButtonElement>('[type="submit"]');
  if (submit) {
    // Stays usable while a save is kept, as it is what sends that save again. Cancelling and
    // deleting are barred until then.
    submit.disabled = panel.isBusy;
    submit.textContent = isKept ? '重试原保存' : '保存';
  }
  for (const other of form.querySelectorAll<HTMLButtonElement>('[data-cancel], [data-catalog-delete]')) {
    other.disabled = panel.isBusy || isKept;
  }
}
