/*
 * Moves the cursor from one editor field to the next one that can be filled in.
 * movePosEditorFocusToNext applies defaults, asks mayLeave whether the field's content allows it,
 * picks the target with nextStep and hands over to arriveAt, which focuses, arms and scrolls. Old
 * scroll work is cancelled before arriveAt sets up its own; the other way round, the new guard
 * would be lost.
 */
import { isAndroidApp } from '../../core/host/mode';
import { services } from '../../core/services';
import { isPhoneLayout } from '../../ui/phone-layout';
import { isPosEditorPrimaryStep, posEditorFocusableFields, posEditorUsesVisualOrder } from '../form/focus-order';
import { uppercasePosProductName } from '../form/name-preview';
import {
  disarmPosEditorNumericOverwrite,
  isArmed,
  isPosEditorNumericField,
  selectForOverwriting,
} from '../numbers/overwrite';
import { revealPosEditorStep } from '../scrolling/follow-row';
import { cancelPosEditorStepScroll } from '../scrolling/guard';
import { preservePosEditorStepScroll } from '../scrolling/keep-in-view';
import { cancelPosEditorMobileAlignment } from '../scrolling/keyboard';
import { applyAndroidCreateStepDefault } from './stepping-defaults';

/** On the phone what comes after the price is the stock that the goods on hand make. */
const afterRetailPrice = '#posInventoryDelta';

const nameOf = (field: HTMLElement): string => field.getAttribute('name') ?? '';

/** False when the field's own text has to be put right first. */
function mayLeave(form: HTMLFormElement, field: HTMLElement, fromEnter: boolean): boolean {
  if (!(field instanceof HTMLInputElement)) return true;
  if (field.name === 'specification' && form.dataset.mode === 'create' && isAndroidApp()) {
    const complaint = services.posSpecificationError(field);
    field.setCustomValidity(complaint);
    // An empty complaint clears an earlier one and lets the cursor go; otherwise the report
    // decides.
    return !complaint || services.reportPosEditorValidity(form, field, '');
  }
  // The unit's text must resolve to a known unit; other fields may be left as they are.
  if (field.name !== 'unit_code' || services.resolvePosUnitInput(field, fromEnter)) return true;
  return services.reportPosEditorValidity(form, field, '');
}

function nextStep(fields: readonly HTMLElement[], field: HTMLElement): HTMLElement | undefined {
  // The field must be in the list: for one that isn't, indexOf gives -1 and the search would start
  // again from the first field. The caller checks this.
  const later = fields.slice(fields.indexOf(field) + 1);
  const candidates = later.filter((candidate) => !window.VarnoAndroidEditorSkip?.isSkipped(candidate));
  const jumps = nameOf(field) === 'retail_price' && isPhoneLayout() && !posEditorUsesVisualOrder();
  const target = jumps ? candidates.find((candidate) => candidate.matches(afterRetailPrice)) : undefined;
  // If the stock is missing or struck out, the nearest later field is taken, and undefined means
  // that none is left.
  return target ?? candidates[0];
}

function arriveAt(next: HTMLElement, previous: HTMLElement): void {
  const keepsScroll = isPhoneLayout() && isPosEditorPrimaryStep(previous) && isPosEditorPrimaryStep(next);
  // Set before the focus moves, so that the focus handler finds this guard and adds none of its
  // own.
  if (keepsScroll) preservePosEditorStepScroll(next);
  if (next instanceof HTMLInputElement && next.matches('[data-pos-money]')) services.rawPosMoneyField(next);
  const picker = window.VarnoAndroidCategoryPicker;
  // A picker that answers true ends the arrival here, with no further focus, selection or
  // scrolling.
  if (picker?.focusPrimaryCategoryFromNext(next)) return;
  next.focus({ preventScroll: true });
  // The focus handler has usually armed the price by now; this catches an arrival that it didn't
  // count as the next step.
  if (isPosEditorNumericField(next) && !isArmed(next)) selectForOverwriting(next);
  if (!picker?.alignPrimaryCategory(next) && !keepsScroll) revealPosEditorStep(next, previous);
}

/** Takes the cursor on to the next field, or out of the form after the last. False when it stays where it is. */
export function movePosEditorFocusToNext(field: HTMLElement, fromEnter = false): boolean {
  const form = field.closest('form');
  if (!form) return false;
  if (fromEnter) {
    // Comes before the check: an empty specification is first filled with 1 and then passes as
    // such.
    applyAndroidCreateStepDefault(form, field);
    if (nameOf(field) === 'unit_code') services.closePosUnitPicker();
  }
  if (!mayLeave(form, field, fromEnter)) return false;
  disarmPosEditorNumericOverwrite(field);
  const fields = posEditorFocusableFields(form);
  if (!fields.includes(field)) return false;
  const next = nextStep(fields, field);
  cancelPosEditorMobileAlignment();
  cancelPosEditorStepScroll();
  if (!next) {
    field.blur();
    // Leaving the form after the last field counts as a move too.
    return true;
  }
  if (fromEnter && isAndroidApp() && field instanceof HTMLTextAreaElement && field.name === 'name') {
    uppercasePosProductName(field);
  }
  arriveAt(next, field);
  return true;
}
