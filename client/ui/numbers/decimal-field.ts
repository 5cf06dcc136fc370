import { editorForm } from '../../core/navigation/product-editor';
import { editingNumber, formatNumber, parseNumber } from './argentine-numbers';
import { caretAfter, groupWholePart, isAcceptable, readTyped, regroup, withoutPoints } from './decimal-text';
import { decimalsOf, groupsWhileEditing, isDecimalField, isPercentField, isQuantityField } from './field-kinds';
import { forgetKeys, refusesKeys, takeKeys } from './typed-keys';

const tooManyDecimals = (field: HTMLInputElement): string => {
  const decimals = decimalsOf(field);
  return `只能输入一个小数分隔符，最多${decimals === 2 ? '两' : decimals}位小数。`;
};
const outOfRange = '请填写允许范围内的有效数字。';
const offTheSteps = '小数位数超出允许范围。';
const storedForm = /^-?\d+(?:\.\d+)?$/;

/** What the module itself wrote: while a field shows exactly that, its points are grouping points. */
const groupedTexts = new WeakMap<HTMLInputElement, string>();
const acceptedValues = new WeakMap<HTMLInputElement, string>();

interface Selection {
  start: number;
  end: number;
}

const selectionOf = (field: HTMLInputElement): Selection => ({
  start: field.selectionStart ?? field.value.length,
  end: field.selectionEnd ?? field.value.length,
});

export function acceptValue(field: HTMLInputElement): void {
  acceptedValues.set(field, field.value);
}

/** Native number fields know neither comma nor grouping. */
export function becomeTextField(field: HTMLInputElement): void {
  if (field.type === 'number') field.type = 'text';
  field.inputMode = 'decimal';
}

function writeSelected(field: HTMLInputElement, text: string, { start, end }: Selection): void {
  if (field.value === text) return;
  if (field.type === 'number') field.type = 'text';
  field.value = text;
  if (document.activeElement === field) field.setSelectionRange(start, end);
}

/** Counts are of characters that are no grouping points, so the caret stays after the same digit. */
function writeGrouped(field: HTMLInputElement, plain: string, counts: Selection): void {
  const grouped = groupWholePart(plain);
  groupedTexts.set(field, grouped);
  writeSelected(field, grouped, { start: caretAfter(counts.start, grouped), end: caretAfter(counts.end, grouped) });
}

const countsBefore = (text: string, { start, end }: Selection): Selection => ({
  start: withoutPoints(text.slice(0, start)).length,
  end: withoutPoints(text.slice(0, end)).length,
});

/** Takes the edit back; what stood behind the caret still does. */
function refuse(field: HTMLInputElement): false {
  const accepted = acceptedValues.get(field) ?? '';
  const behindCaret = field.value.length - selectionOf(field).start;
  const caret = Math.max(0, accepted.length - behindCaret);
  writeSelected(field, accepted, { start: caret, end: caret });
  field.title = tooManyDecimals(field);
  return false;
}

/** Whether what the user is about to insert would make the field unreadable; the field then says so. */
export function refuseInsertion(field: HTMLInputElement, data: string): boolean {
  const { start, end } = selectionOf(field);
  const part = (text: string): string => (groupsWhileEditing(field) ? withoutPoints(text) : text);
  const [before, after] = [part(field.value.slice(0, start)), part(field.value.slice(end))];
  const decimals = decimalsOf(field);
  if (isAcceptable(before + data + after, decimals)) return false;
  if (!after && !refusesKeys(field, before, data, decimals)) return false;
  field.title = tooManyDecimals(field);
  return true;
}

/** Brings a field into form after an edit; false when the edit was taken back, nothing while a keyboard composes. */
export function normalizeInput(field: HTMLInputElement, event?: Event): boolean | undefined {
  const input = event instanceof InputEvent ? event : null;
  if (input?.isComposing) return undefined;
  if (input?.inputType.startsWith('delete')) forgetKeys(field);
  const accepted = groupsWhileEditing(field) ? normalizeGrouped(field, event, input) : normalizePlain(field, input);
  if (accepted) acceptValue(field);
  return accepted;
}

function normalizeGrouped(field: HTMLInputElement, event: Event | undefined, input: InputEvent | null): boolean {
  const selection = selectionOf(field);
  const grouped = groupedTexts.get(field) ?? '';
  const { value } = field;
  const byUser = Boolean(input?.inputType) || event?.type === 'compositionend';
  if (!byUser) {
    // Written by code: "12.5" is a plain decimal, any other point groups.
    const isDecimal = value !== grouped && /^-?\d+\.\d+$/.test(value);
    const plain = isDecimal ? value.replace('.', ',') : withoutPoints(value);
    if (!isAcceptable(plain, decimalsOf(field))) return refuse(field);
    writeGrouped(field, plain, countsBefore(value, selection));
    return true;
  }
  const decimals = decimalsOf(field);
  const edit = { value, caret: selection.start, grouped, inputType: input?.inputType ?? '' };
  const next = regroup(edit, decimals, (shown, added) => takeKeys(field, shown, added, decimals));
  if (!next) return refuse(field);
  groupedTexts.set(field, next.text);
  writeSelected(field, next.text, { start: next.caret, end: next.caret });
  return true;
}

function normalizePlain(field: HTMLInputElement, input: InputEvent | null): boolean {
  const selection = selectionOf(field);
  const decimals = decimalsOf(field);
  const atEnd = (text: string): Selection => ({ start: text.length, end: text.length });
  if (input?.inputType === 'insertFromPaste' && !isAcceptable(field.value, decimals)) {
    const pasted = editingNumber(field.value);
    if (!pasted || !isAcceptable(pasted, decimals)) return refuse(field);
    writeSelected(field, pasted, atEnd(pasted));
    return true;
  }
  const before = acceptedValues.get(field) ?? '';
  const added = field.value.slice(before.length);
  const isTypedOn = added !== '' && field.value.startsWith(before) && selection.end === field.value.length;
  const plain = isTypedOn ? takeKeys(field, before, added, decimals) : readTyped(field.value, decimals);
  if (plain === null) return refuse(field);
  writeSelected(field, plain, isTypedOn ? atEnd(plain) : selection);
  return true;
}

/** The number that the field means. */
function readField(field: HTMLInputElement): number | null {
  return parseNumber(isQuantityField(field) ? editorDecimalText(field).replace('.', ',') : field.value);
}

function writeEditing(field: HTMLInputElement, number: number): void {
  const selection = selectionOf(field);
  const wasSelected = selection.start === 0 && selection.end === field.value.length;
  const text = editingNumber(number);
  if (groupsWhileEditing(field)) writeGrouped(field, text, countsBefore(field.value, selection));
  else writeSelected(field, text, selection);
  if (wasSelected && document.activeElement === field) field.select();
}

/** Puts a field that is about to be edited into its editing form. */
export function editField(field: HTMLInputElement): void {
  forgetKeys(field);
  if (window.VarnoUsdPurchase?.formatField(field, !groupsWhileEditing(field))) return;
  const number = readField(field);
  if (number !== null) writeEditing(field, number);
}

export function editorDecimalText(field?: HTMLInputElement | null): string {
  const text = field?.value.trim() ?? '';
  const isGrouped = text.includes(',') || (field && text === groupedTexts.get(field));
  return isGrouped ? withoutPoints(text).replace(',', '.') : text;
}

function display(field: HTMLInputElement, number: number): void {
  const text = formatNumber(number);
  if (field.value !== text) field.value = text;
  // Otherwise the point of "1.234" would be read as a decimal mark later.
  groupedTexts.set(field, text);
}

export function leaveField(field: HTMLInputElement): void {
  if (window.VarnoUsdPurchase?.formatField(field)) return;
  const number = parseNumber(field.value);
  if (number !== null) display(field, number);
}

/** "30.00" of a stored percentage is just 30. Three decimals may as well be thousands, so they stay. */
export function tidyPercentField(field: HTMLInputElement): boolean {
  const { value } = field;
  if (!isPercentField(field) || !/^\d+[.,]\d*0$/.test(value) || /^\d+\.\d{3}$/.test(value)) return false;
  const number = Number(value.replace(',', '.'));
  becomeTextField(field);
  if (document.activeElement === field) writeEditing(field, number);
  else display(field, number);
  acceptValue(field);
  return true;
}

/**
 * Shows the decimal fields in display form. `loaded` says that they have just been filled with stored decimals, where
 * "1.500" is one and a half, even in the field that has the focus.
 */
export function refreshForm(root: ParentNode | null = editorForm(), loaded = false): void {
  for (const field of decimalFields(root)) {
    becomeTextField(field);
    if (loaded && tidyPercentField(field)) continue;
    const isStored = loaded && storedForm.test(field.value);
    if (document.activeElement === field) {
      // The user may be typing in it: then it shows what the module wrote.
      if (!isStored || field.value === groupedTexts.get(field)) continue;
      if (window.VarnoUsdPurchase?.formatField(field, !groupsWhileEditing(field))) continue;
      writeEditing(field, Number(field.value));
      acceptValue(field);
    } else if (!window.VarnoUsdPurchase?.formatField(field)) {
      const number = isStored ? Number(field.value) : parseNumber(field.value);
      if (number !== null) display(field, number);
    }
  }
}

function decimalFields(root: ParentNode | null): HTMLInputElement[] {
  return [...(root?.querySelectorAll('input') ?? [])].filter(isDecimalField);
}

/** Checks every field against its own limits; each gets its message, or none. */
export function validateForm(root: ParentNode): boolean {
  let isValid = true;
  for (const field of decimalFields(root)) {
    if (field.disabled || field.readOnly) continue;
    const message = complaint(field);
    field.setCustomValidity(message);
    isValid &&= !message;
  }
  return isValid;
}

function complaint(field: HTMLInputElement): string {
  const text = field.value.trim();
  if (!text) return '';
  const number = parseNumber(text);
  const min = field.min ? Number(field.min) : Number.NEGATIVE_INFINITY;
  const max = field.max ? Number(field.max) : Number.POSITIVE_INFINITY;
  if (number === null || number < min || number > max) return outOfRange;
  const step = Number(field.step);
  if (!(step > 0)) return '';
  const steps = (number - (field.min ? min : 0)) / step;
  // Large amounts are less exact: without the second term valid ones would be refused.
  const tolerance = Math.max(1e-7, Math.abs(steps) * Number.EPSILON * 4);
  return Math.abs(steps - Math.round(steps)) <= tolerance ? '' : offTheSteps;
}
