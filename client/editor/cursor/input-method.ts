import { isAndroidApp, isWindowsProductClient } from '../../core/host/mode';
import { isEditorOpen } from '../../core/navigation/product-editor';
import { isLineBreak } from '../../ui/text-fields/enter-key';
import {
  disarmPosEditorNumericOverwrite,
  isArmed,
  isPosEditorNumericField,
  isTextEntry,
  selectPosEditorFieldValue,
} from '../numbers/overwrite';
import { insertedIntoNumber } from '../numbers/overwrite-text';
import { leaveByEnter } from './enter';

/** What the keyboards of phones and of Chinese input do beside typing letters. */

const commits = new Set(['insertText', 'insertCompositionText', 'insertFromComposition']);
/** What a field held before a commit of nothing that couldn't be stopped. */
const posEditorImeSnapshots = new WeakMap<EventTarget, string>();

export function forgetImeSnapshot(field: EventTarget): void {
  posEditorImeSnapshots.delete(field);
}

/** Some phone keyboards finish by committing an empty text, which wipes out whatever is selected. */
function isPosEditorEmptyImeCommit(event: Event): boolean {
  return event instanceof InputEvent && isAndroidApp() && commits.has(event.inputType) && event.data === '';
}

/** The number as it counts: the points between its thousands come and go. */
function countedText(field: HTMLInputElement, text: string): string {
  return window.VarnoArgentinaNumbers?.groupsWhileEditing(field) ? text.replaceAll('.', '') : text;
}

function overwrite(field: HTMLInputElement, before: string, inserted: string | null): void {
  const text = insertedIntoNumber(countedText(field, before), countedText(field, field.value), inserted);
  if (text === null) return;
  field.value = text;
  window.VarnoArgentinaNumbers?.normalizeInput(field);
}

/** Hears the input before the form's other listeners, which only see the number that it leads to. */
export function handlePosEditorOverwriteInput(event: Event): void {
  const { target: field } = event;
  if (!isTextEntry(field)) return;
  const snapshot = posEditorImeSnapshots.get(field);
  posEditorImeSnapshots.delete(field);
  const isOverwritten = isPosEditorNumericField(field) && isArmed(field);
  if (snapshot === undefined && !isOverwritten) return;
  const before = snapshot ?? field.dataset.posOverwriteOriginal ?? '';
  if (before && !field.value && isPosEditorEmptyImeCommit(event)) {
    field.value = before;
    selectPosEditorFieldValue(field);
    event.stopImmediatePropagation();
    return;
  }
  // Written to now, the keyboard would lose what it is composing: the end of that comes here too.
  if (event instanceof InputEvent && event.isComposing) return;
  disarmPosEditorNumericOverwrite(field);
  if (isPosEditorNumericField(field)) overwrite(field, before, textOf(event));
}

function textOf(event: Event): string | null {
  return event instanceof InputEvent || event instanceof CompositionEvent ? event.data : null;
}

function endsField(event: InputEvent, field: HTMLElement): boolean {
  if (isLineBreak(event)) return true;
  const { inputType, data } = event;
  const isTyped = isAndroidApp() && isTextEntry(field) && inputType.startsWith('insert');
  return isTyped && /^(?:\r\n|\r|\n)$/.test(data ?? '');
}

function concerns(field: HTMLElement): boolean {
  if (isAndroidApp() && isTextEntry(field)) return true;
  const name = field.getAttribute('name');
  const isNewName = name === 'name' && field.closest('form')?.dataset.mode === 'create';
  return isNewName || name === 'unit_code';
}

function isWhollySelected(field: HTMLInputElement | HTMLTextAreaElement): boolean {
  const { value, selectionStart, selectionEnd } = field;
  return value !== '' && selectionStart === 0 && selectionEnd === value.length;
}

export function handlePosEditorBeforeInput(event: InputEvent): void {
  const { target: field } = event;
  if (!(field instanceof HTMLElement) || !isEditorOpen()) return;
  if (event.isComposing && (isAndroidApp() || isWindowsProductClient())) return;
  if (!concerns(field)) return;
  forgetImeSnapshot(field);
  const hasFocus = document.activeElement === field;
  if (isTextEntry(field) && hasFocus && isPosEditorEmptyImeCommit(event) && isWhollySelected(field)) {
    if (event.cancelable) event.preventDefault();
    else posEditorImeSnapshots.set(field, field.value);
    return;
  }
  if (!endsField(event, field)) return;
  event.preventDefault();
  event.stopPropagation();
  if (hasFocus) leaveByEnter(field);
}
