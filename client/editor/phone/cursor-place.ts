import { editorForm } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { isArmed, isTextEntry, selectForOverwriting } from '../numbers/overwrite';
import { nameOfControl } from './inputs';

/** Newer values come while the user types: the field with the cursor must not move under his fingers. */

/** `isTyped` tells of a field whether its text is the user's own and stays. */
type PutCursorBack = (isTyped: (name: string) => boolean) => void;

function placeCaret(field: HTMLInputElement | HTMLTextAreaElement, start: number, end: number): void {
  try {
    field.setSelectionRange(start, end);
  } catch {
    // the browser's own number fields have no caret to be placed
  }
}

/** Call the answer at once after what writes into the fields. */
export function holdCursor(): PutCursorBack {
  const field = document.activeElement;
  if (!isTextEntry(field) || field.form !== editorForm()) return () => {};
  const { value, selectionStart, selectionEnd } = field;
  const [start, end] = [selectionStart ?? value.length, selectionEnd ?? value.length];
  const isWholeSelected = value !== '' && start === 0 && end === value.length;
  const isToBeOverwritten = isArmed(field) || isWholeSelected;
  return (isTyped) => {
    if (document.activeElement !== field) return;
    if (isTyped(nameOfControl(field))) {
      if (field.value !== value) field.value = value;
      placeCaret(field, start, end);
      return;
    }
    if (field.matches('[data-pos-money]') && field instanceof HTMLInputElement) {
      services.rawPosMoneyField(field);
      window.VarnoArgentinaNumbers?.editField(field);
    }
    if (isToBeOverwritten) selectForOverwriting(field);
    else placeCaret(field, start, end);
  };
}
