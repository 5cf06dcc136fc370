/*
 * Takes the inputs out of the open form as a plain record and writes such a record back.
 * captureBackupFirstInputs and restoreBackupFirstInputs share one naming: a control's name, or for
 * some controls a name that stands for their id. A value is a text, or an object where the text
 * alone wouldn't restore the control, as with ticks and the unit. The barcode and the expected
 * version are left out of a capture, so restoring one can't undo a newer version.
 */
import { type FormControl, isFormControl } from '../../core/dom';
import { editorForm } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { writeShownText } from '../../ui/numbers/shown-text';
import { fillPosSubcategories, formMetadata } from '../choices/fill-selects';
import type { EditorInput, EditorInputs } from './latest-rules';

/** What stands in the open form, taken out and put back by the names of the product's fields. */

/** These fields have no name of their own in the form. */
const namesOfIds: Readonly<Record<string, string>> = {
  posEditorSupplierSearch: 'editor_supplier_name',
  posNetQuantity: 'net_quantity',
  posNetUnit: 'net_unit',
};
/**
 * The same pairs turned round, for the way back from a field's name to its element.
 */
const idsOfNames: Readonly<Record<string, string>> = Object.fromEntries(
  Object.entries(namesOfIds).map(([id, name]) => [name, id]),
);

/** They belong to the product itself, and to the version that was read. */
const notTyped = new Set(['barcode', 'expected_updated_at']);
const withoutInput = new Set(['hidden', 'button', 'submit', 'file']);

/**
 * Without a name or an id the result is empty, and the capture skips the control.
 */
export const nameOfControl = ({ name, id }: FormControl): string => name || namesOfIds[id] || id;

function inputOf(control: FormControl): EditorInput {
  const { value } = control;
  // The unit's code stands in a data attribute beside its text, so both are taken.
  if (control.name === 'unit_code') return { value, code: control.dataset.unitCode ?? '' };
  const isTick = control instanceof HTMLInputElement && ['checkbox', 'radio'].includes(control.type);
  return isTick ? { value, checked: control.checked } : value;
}

export function captureBackupFirstInputs(): EditorInputs {
  const controls = [...(editorForm()?.elements ?? [])].filter(isFormControl);
  const typed = controls
    .map((control) => [nameOfControl(control), control] as const)
    .filter(([name, { type }]) => name && !notTyped.has(name) && !withoutInput.has(type));
  return Object.fromEntries(typed.map(([name, control]) => [name, inputOf(control)]));
}

function controlOf(form: HTMLFormElement, name: string): FormControl | null {
  // A field named net_quantity isn't found by that name and is looked up as posNetQuantity. The
  // element must belong to this form, as the second search covers the whole document.
  const control = form.elements.namedItem(name) ?? document.getElementById(idsOfNames[name] ?? name);
  return isFormControl(control) && control.form === form ? control : null;
}

function write(control: FormControl, input: EditorInput): void {
  if (typeof input === 'string') {
    writeShownText(control, input);
    return;
  }
  control.value = input.value;
  if ('checked' in input && control instanceof HTMLInputElement) control.checked = input.checked;
  if ('code' in input) {
    // The restored unit becomes the initial one too, so that code, text and starting values agree.
    Object.assign(control.dataset, { unitCode: input.code, initialUnitCode: input.code, initialUnitText: input.value });
  }
}

/** Below another category there are other subcategories to choose from. */
function offerSubcategories(form: HTMLFormElement, category: EditorInput | undefined): void {
  const metadata = formMetadata(form);
  if (metadata && typeof category === 'string') fillPosSubcategories(metadata, category);
}

export function restoreBackupFirstInputs(inputs: EditorInputs): void {
  const form = editorForm();
  if (!form) return;
  // The category goes first, because it decides which subcategories are offered, and a select
  // can't take a value that isn't among its options.
  const { category_code: category, ...others } = inputs;
  const categoryField = controlOf(form, 'category_code');
  // An unchanged category is left alone, and the list of subcategories is not built again.
  if (category !== undefined && categoryField && categoryField.value !== category) {
    write(categoryField, category);
    offerSubcategories(form, category);
  }
  for (const [name, input] of Object.entries(others)) {
    const control = controlOf(form, name);
    // Names without a control in this form are passed over.
    if (control) write(control, input);
  }
  services.updatePosProductNamePreview();
}
