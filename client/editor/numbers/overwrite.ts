import { isAndroidApp } from '../../core/host/mode';

/**
 * A number that the cursor arrives at is to be typed anew: it is selected as a whole and kept so. The marks on the field
 * say that, and by which arrival; the phone's own keyboard may still type into the old number, which then gives way.
 */

const selectAgainAfterMs = [60, 160, 320, 560];

let posEditorOverwriteSequence = 0;

export function isPosEditorNumericField(field: unknown): field is HTMLInputElement {
  return field instanceof HTMLInputElement && field.matches('.pos-money-input, .pos-numeric-input');
}

export function isTextEntry(field: unknown): field is HTMLInputElement | HTMLTextAreaElement {
  if (field instanceof HTMLTextAreaElement) return true;
  return field instanceof HTMLInputElement && !field.matches('[type="checkbox"], [type="radio"], [type="date"]');
}

export const isArmed = ({ dataset }: HTMLElement): boolean => dataset.posOverwriteSequence !== undefined;

export function armPosEditorNumericOverwrite(field: Element): void {
  if (!isPosEditorNumericField(field)) return;
  posEditorOverwriteSequence += 1;
  field.dataset.posOverwriteOriginal = field.value;
  field.dataset.posOverwriteSequence = String(posEditorOverwriteSequence);
}

export function disarmPosEditorNumericOverwrite({ dataset }: HTMLElement): void {
  delete dataset.posOverwriteOriginal;
  delete dataset.posOverwriteSequence;
}

function selectAll(field: HTMLInputElement | HTMLTextAreaElement): void {
  field.select();
  try {
    field.setSelectionRange(0, field.value.length);
  } catch {
    // the browser's own number fields can only be selected as a whole
  }
}

/**
 * Selects the whole text, and again while the phone's keyboard opens, which likes to put the caret elsewhere. The first
 * key or tap ends that: by then the user may have placed the caret, and the next letter would replace everything.
 */
export function selectPosEditorFieldValue(field: Element): void {
  if (!isTextEntry(field)) return;
  const { value } = field;
  const sequence = field.dataset.posOverwriteSequence;
  const touched = new AbortController();
  const select = (): void => {
    const isCurrent = sequence === undefined || sequence === field.dataset.posOverwriteSequence;
    if (isCurrent && !touched.signal.aborted && document.activeElement === field && field.value === value) {
      selectAll(field);
    }
  };
  for (const type of ['keydown', 'pointerdown', 'blur']) {
    field.addEventListener(type, () => touched.abort(), { signal: touched.signal });
  }
  select();
  requestAnimationFrame(select);
  for (const delay of selectAgainAfterMs) setTimeout(select, delay);
  setTimeout(() => touched.abort(), Math.max(...selectAgainAfterMs));
}

/** For a field that the cursor has just come to. */
export function selectForOverwriting(field: Element): void {
  armPosEditorNumericOverwrite(field);
  selectPosEditorFieldValue(field);
}

/** Whatever moves the caret into an armed number, the whole of it is selected again. */
export function maintainPosEditorNumericSelection(): void {
  const field = document.activeElement;
  if (!isPosEditorNumericField(field) || field.type === 'number' || !isArmed(field)) return;
  const { value, selectionStart, selectionEnd } = field;
  if (value !== field.dataset.posOverwriteOriginal) return;
  if (selectionStart !== 0 || selectionEnd !== value.length) field.setSelectionRange(0, value.length);
}

let cursorAtPress: Element | null = null;

/** A press on the number that already has the cursor is meant for one of its digits. */
export function releaseFocusedNumber({ target }: Event): void {
  cursorAtPress = document.activeElement;
  if (isPosEditorNumericField(target) && target === cursorAtPress) disarmPosEditorNumericOverwrite(target);
}

/**
 * A click that brings the cursor into a number selects all of it: typed into the old price, a new one becomes millions.
 * Digits that were marked with the mouse stay marked. The phone app has rules of its own for fingers.
 */
export function selectClickedNumber({ target }: Event): void {
  if (isAndroidApp() || !isPosEditorNumericField(target)) return;
  if (target !== document.activeElement || target === cursorAtPress) return;
  if (target.selectionStart === target.selectionEnd) selectPosEditorFieldValue(target);
}
