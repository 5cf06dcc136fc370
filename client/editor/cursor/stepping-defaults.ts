/*
 * Gives an empty category, specification or unit a value and announces it with a bubbling event,
 * as if the user had entered it. It has to run before the field is checked, so that the check sees
 * the new value.
 */
import { isAndroidInquiryClient } from '../../core/host/mode';
import { services } from '../../core/services';
import { currentUnits } from '../choices/unit-field';

/** On the phone Enter fills an empty field of a new product with what most products have there. */

function chooseFirstCategory(select: HTMLSelectElement): boolean {
  // Passes over disabled options and the placeholder with an empty value.
  const first = select.querySelector<HTMLOptionElement>('option:enabled:not([value=""])');
  if (!first) return false;
  select.value = first.value;
  return true;
}

function choosePiece(input: HTMLInputElement): boolean {
  const units = currentUnits(input);
  const isPiece = (text: string): boolean => services.normalizePosUnit(text) === 'u';
  // A match by code anywhere in the list wins over a match by displayed name.
  const unit =
    units.find(({ code }) => isPiece(code)) ?? units.find((entry) => isPiece(services.posUnitDisplayName(entry)));
  if (!unit) return false;
  input.value = services.posUnitDisplayName(unit);
  input.dataset.unitCode = unit.code;
  return true;
}

export function applyAndroidCreateStepDefault(form: HTMLFormElement, field: HTMLElement): void {
  if (form.dataset.mode !== 'create' || !isAndroidInquiryClient()) return;
  if (!(field instanceof HTMLInputElement || field instanceof HTMLSelectElement) || field.value.trim()) return;
  let change = '';
  if (field instanceof HTMLSelectElement) {
    if (field.name === 'category_code' && chooseFirstCategory(field)) change = 'change';
  } else if (field.name === 'specification') {
    field.value = '1';
    change = 'input';
  } else if (field.name === 'unit_code' && choosePiece(field)) change = 'change';
  // Without a filled value there is no event, and any complaint about the field stays.
  if (!change) return;
  field.dispatchEvent(new Event(change, { bubbles: true }));
  field.setCustomValidity('');
}
