/*
 * Connects the document's events to the decimal editing, so fields added later are covered too.
 * Focus puts a field into editing form and records that as accepted; beforeinput stops unreadable
 * insertions, and input or compositionend normalizes what got through. Outside the native apps
 * only the number signs start.
 */
import { whenParsed } from '../../core/dom';
import { isAndroidApp, isNativeApp } from '../../core/host/mode';
import { isInEditorForm } from '../../core/navigation/product-editor';
import { editingNumber, formatNumber, parseNumber, round2 } from './argentine-numbers';
import {
  acceptValue,
  becomeTextField,
  editField,
  editorDecimalText,
  leaveField,
  normalizeInput,
  refreshForm,
  refuseInsertion,
  tidyPercentField,
  validateForm,
} from './decimal-field';
import { groupsWhileEditing, isNumberInput } from './field-kinds';
import { startNumberSigns } from './number-signs';

function filterInsertion(event: InputEvent): void {
  const { target: field, inputType, data, isComposing } = event;
  if (!isNumberInput(field) || isComposing || !data) return;
  // A paste passes, because normalizeInput can still read texts such as "$ 1.234,50" that fail as
  // typed keys.
  if (!inputType.startsWith('insert') || inputType === 'insertFromPaste') return;
  // The phone's Enter key, which moves on to the next field.
  const isEnter = inputType === 'insertText' && /^(?:\r\n?|\n)$/.test(data);
  if (isEnter && isInEditorForm(field) && isAndroidApp()) return;
  if (refuseInsertion(field, data)) event.preventDefault();
}

function normalizeTarget(event: Event): void {
  const { target } = event;
  if (!isNumberInput(target)) return;
  normalizeInput(target, event);
  // The message from the last validateForm would otherwise keep a corrected field invalid.
  if (isInEditorForm(target)) target.setCustomValidity('');
}

/** In the phone app and the desktop shell decimal fields take Argentine input while the user types. */
export function startDecimalFields(): void {
  startNumberSigns();
  if (!isNativeApp()) return;
  window.VarnoArgentinaNumbers = {
    parse: parseNumber,
    format: formatNumber,
    edit: editingNumber,
    normalizeInput,
    refreshForm,
    validateForm,
    round2,
    editField,
    editorDecimalText,
    groupsWhileEditing,
  };
  // The order matters: a number field can't show a comma, so it becomes text first, and the value
  // is accepted last so that a refused edit returns to the editing form.
  document.addEventListener(
    'focusin',
    ({ target }) => {
      if (!isNumberInput(target) || target.readOnly) return;
      becomeTextField(target);
      editField(target);
      acceptValue(target);
    },
    true,
  );
  document.addEventListener('beforeinput', filterInsertion, true);
  document.addEventListener('input', normalizeTarget, true);
  document.addEventListener('compositionend', normalizeTarget, true);
  document.addEventListener('focusout', ({ target }) => {
    // Batch fields are left as they were edited.
    if (target instanceof HTMLInputElement && groupsWhileEditing(target)) leaveField(target);
  });
  document.addEventListener('posproductloaded', ({ target }) => {
    if (!(target instanceof HTMLFormElement)) return;
    for (const field of target.elements) if (field instanceof HTMLInputElement) tidyPercentField(field);
  });
  whenParsed(() => refreshForm(undefined, true));
}
