/*
 * Fills the editor's category, unit and subcategory fields and remembers for each form the
 * metadata they were made from. Filling a whole form stores that copy and the snapshot first, then
 * sets the three fields; a later category change refills just the second level from the stored
 * copy. The WeakMap lets an entry go together with its form.
 */
import { html, rawHtml, setHtml } from '../../core/dom';
import { editorForm } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { state } from '../../core/state';
import type { EditorMetadata } from '../services';

/** The editor's choices of category, unit and subcategory. */

const ofForm = new WeakMap<HTMLFormElement, EditorMetadata>();

/** What the form's choices were made from. */
export function formMetadata(form: HTMLFormElement): EditorMetadata | null {
  return ofForm.get(form) ?? null;
}

/** For a form that comes back with the choices that it had. */
export function keepFormMetadata(form: HTMLFormElement, metadata: EditorMetadata): void {
  ofForm.set(form, metadata);
}

interface Choice {
  code: string;
  id: number;
  label: string;
}

function fillSelect(select: HTMLSelectElement | null, empty: string, choices: Choice[], chosen: string): void {
  if (!select) return;
  const options = choices.map(({ code, id, label }) => html`<option value="${code}" data-id="${id}">${label}</option>`);
  // The empty text goes in as raw markup, so callers must pass fixed wording here.
  setHtml(select, html`${rawHtml(`<option value="">${empty}</option>`)}${options}`);
  // A code that is not among the choices selects the empty option: B1 under category A gives ''.
  select.value = choices.some(({ code }) => String(code) === chosen) ? chosen : '';
}

const control = <T extends Element>(form: HTMLFormElement, name: string): T | null =>
  form.querySelector(`[name="${name}"]`);

export function fillPosSubcategories(
  metadata: Pick<EditorMetadata, 'subcategories'>,
  category = '',
  subcategory = '',
): void {
  const form = editorForm();
  if (!form) return;
  // With an empty category nothing normally matches, and the field then says that there is no
  // second level.
  const choices = metadata.subcategories
    .filter(({ category_code }) => String(category_code) === String(category))
    .map(({ code, id, name }) => ({ code, id, label: name }));
  fillSelect(
    control(form, 'subcategory_code'),
    choices.length > 0 ? '请选择二级分类' : '无二级分类',
    choices,
    subcategory,
  );
}

function fillUnit(input: HTMLInputElement | null, { units }: EditorMetadata, code: string): void {
  if (!input) return;
  // A code without a unit in the list is shown as it is: 99 appears as the text 99. The initial
  // code and text are stored so that the unit field can tell an untouched value from a typed one.
  const unit = units.find((entry) => String(entry.code) === code);
  const text = unit ? services.posUnitDisplayName(unit) : code;
  input.value = text;
  Object.assign(input.dataset, { unitCode: code, initialUnitCode: code, initialUnitText: text });
  input.setCustomValidity('');
  services.closePosUnitPicker();
}

/** Fills the choices from the metadata and chooses the product's own codes. */
export function fillPosProductSelects(metadata: EditorMetadata, category = '', unit = '', subcategory = ''): void {
  const form = editorForm();
  if (!form) return;
  // Cloned, so later changes to the shared metadata object don't reach the list this form was
  // opened with.
  keepFormMetadata(form, structuredClone(metadata));
  form.dataset.categorySnapshot = metadata.category_snapshot ?? '';
  form.dataset.categorySnapshotRequired = String(metadata.category_snapshot_required !== false);
  // The empty key matches no scope and the time 0 is long past, so a draft's list serves this
  // editor but isn't taken for a fresh read.
  if (form.dataset.offlineDraft === 'true') {
    Object.assign(state, { posProductMetadata: metadata, posProductMetadataKey: '', posProductMetadataSavedAt: 0 });
  }
  const categories = metadata.categories.map(({ code, id, name }) => ({ code, id, label: `${name} · ${code}` }));
  fillSelect(control(form, 'category_code'), '请选择分类', categories, category);
  fillUnit(control(form, 'unit_code'), metadata, unit);
  fillPosSubcategories(metadata, category, subcategory);
}
