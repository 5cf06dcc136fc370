/*
 * Turns Enter and End in the editor's fields into steps, and looks after selection and scrolling
 * whenever the focus changes, whatever moved it. A key leads to leaveByEnter or
 * movePosEditorFocusToNext, and the focus change that follows comes back here as a blur and then a
 * focus. The blur handler leaves the scroll positions in stepScroll.blurred, and the focus handler
 * uses them and clears them, so the two rely on that order.
 */
import { supplierDialogOpen } from '../../core/dom';
import { isEditorOpen } from '../../core/navigation/product-editor';
import { isPhoneLayout } from '../../ui/phone-layout';
import { editorCursor, isNextStep, isPosEditorPrimaryStep, isStepField } from '../form/focus-order';
import { disarmPosEditorNumericOverwrite, selectForOverwriting } from '../numbers/overwrite';
import { capturePosEditorStepScroll, stepScroll } from '../scrolling/guard';
import { preservePosEditorStepScroll } from '../scrolling/keep-in-view';
import { leaveByEnter } from './enter';
import { forgetImeSnapshot } from './input-method';
import { movePosEditorFocusToNext } from './stepping';

/** Enter walks through the editor's fields, and saves from the retail price. */

const isEnter = ({ key, code, keyCode }: KeyboardEvent): boolean =>
  key === 'Enter' || code === 'Enter' || keyCode === 13;

/**
 * Some browsers send the key that ends a composition with isComposing already false, and only the
 * 229 still tells.
 */
export const isComposingKey = ({ isComposing, keyCode }: KeyboardEvent): boolean => isComposing || keyCode === 229;

/** Its other uses stay with the text: Shift selects up to the end, Ctrl goes there. */
const isNextKey = ({ key, shiftKey, ctrlKey }: KeyboardEvent): boolean => key === 'End' && !shiftKey && !ctrlKey;

export function handlePosEditorKeyboard(event: KeyboardEvent): void {
  const { target: field } = event;
  if (supplierDialogOpen() || !isEditorOpen() || !isStepField(field)) return;
  const fromEnter = isEnter(event);
  if (!fromEnter && !isNextKey(event)) return;
  const name = field.getAttribute('name');
  // The unit is the exception: Enter leaves it even in the middle of a composition.
  if (isComposingKey(event) && name !== 'unit_code') return;
  event.preventDefault();
  event.stopPropagation();
  // End skips what belongs to Enter, such as defaults and saving. A repeated Enter on the retail
  // price is stopped above but does nothing more; in other fields it walks on.
  if (!fromEnter) movePosEditorFocusToNext(field);
  else if (name !== 'retail_price' || !event.repeat) leaveByEnter(field);
}

export function handlePosEditorFieldBlur({ target: field }: FocusEvent): void {
  if (!isStepField(field)) return;
  forgetImeSnapshot(field);
  const guard = stepScroll.guard?.field === field ? stepScroll.guard : null;
  // Positions are taken now, before the next field can scroll the editor, and a guard's own are
  // read before it is cancelled.
  stepScroll.blurred = { field, positions: guard?.positions() ?? capturePosEditorStepScroll() };
  guard?.cancel();
}

/** Keeps the editor still, as a step does, when the phone's own keyboard moved the cursor on. */
function keepScrollAtArrival(field: HTMLElement, previous: Element | null): void {
  const { guard, blurred } = stepScroll;
  const isMainMove = previous instanceof HTMLElement && [previous, field].every(isPosEditorPrimaryStep);
  // A guard that exists already comes from a step made here, and setting another would replace the
  // positions it holds.
  if (guard || !isMainMove || !isPhoneLayout()) return;
  preservePosEditorStepScroll(field, blurred?.field === previous ? blurred.positions : undefined);
}

export function handlePosEditorFieldFocus({ target: field, relatedTarget }: FocusEvent): void {
  if (!isStepField(field)) return;
  // relatedTarget is null when the focus comes from no element, so the last known field stands in
  // for it.
  const previous = relatedTarget instanceof HTMLElement ? relatedTarget : editorCursor.last;
  const isSequential = isNextStep(previous, field);
  if (stepScroll.guard && stepScroll.guard.field !== field) {
    stepScroll.guard.cancel();
    stepScroll.blurred = null;
  }
  // Has to come before the positions are cleared, as it reads them.
  if (isSequential) keepScrollAtArrival(field, previous);
  stepScroll.blurred = null;
  if (previous && previous !== field) disarmPosEditorNumericOverwrite(previous);
  editorCursor.last = field;
  if (isSequential) selectForOverwriting(field);
  stepScroll.guard?.restore();
}
