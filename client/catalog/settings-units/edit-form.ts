import { $ } from '../../core/dom';
import { refreshUnitControls } from './table';
import { unitPanel } from './unit-state';

export const unitEditForm = (): HTMLFormElement | null => $<HTMLFormElement>('#catalogUnitEditForm');
export const unitCreateForm = (): HTMLFormElement | null => $<HTMLFormElement>('#catalogUnitCreateForm');

/** A change without an answer is sent again as it was: until then nothing in the form can be changed. */
export function refreshUnitForm(): void {
  const isSaving = unitPanel.isSavingEdit;
  const isLocked = isSaving || unitPanel.task !== null;
  for (const control of unitEditForm()?.querySelectorAll<HTMLInputElement | HTMLButtonElement>('input, button') ?? []) {
    control.disabled = control.hasAttribute('data-cancel') ? isSaving : isLocked;
  }
}

export function closeUnitEditor(): void {
  unitPanel.edit = null;
  const form = unitEditForm();
  form?.reset();
  if (form) form.hidden = true;
  refreshUnitControls();
}
