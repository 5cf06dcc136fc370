import type { CurrencyTest } from '../current';
import { $ } from '../dom';

/** The page's one product editor, for whoever asks about it. Ask each time: the next product gets the same form. */

export type EditorMode = 'create' | 'edit';

/** Puts a part of the editor back as it was captured; from then on it asks whether its product is still shown. */
export type DraftRestorer = (isCurrent: CurrencyTest) => void;

export const editorDialog = (): HTMLDialogElement | null => $<HTMLDialogElement>('#posProductEditor');
export const editorForm = (): HTMLFormElement | null => $<HTMLFormElement>('#posProductEditForm');
export const isEditorOpen = (): boolean => editorDialog()?.open === true;

export function editorField<T extends Element = HTMLInputElement>(name: string): T | null {
  return $<T>(`#posProductEditForm [name="${name}"]`);
}

export const isInEditorForm = (field: HTMLInputElement): boolean => field.form?.id === 'posProductEditForm';

export const modeOf = (form: HTMLFormElement | null): EditorMode =>
  form?.dataset.mode === 'create' ? 'create' : 'edit';

/** A new product has the barcode that is being typed. */
export function barcodeOf(form: HTMLFormElement | null): string {
  return (form?.dataset.barcode || form?.querySelector<HTMLInputElement>('[name="barcode"]')?.value || '').trim();
}

/** Tells one product's editing from another's. */
export const editingKeyOf = (form: HTMLFormElement | null): string => `${modeOf(form)}:${barcodeOf(form)}`;

/** Says something beside the editor's keys. */
export function setEditorStatus(text: string): void {
  const status = $('#posEditorStatus');
  if (status) status.textContent = text;
}
