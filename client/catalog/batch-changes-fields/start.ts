/*
 * Wires the edit dialog once: its choices, its inputs, its method buttons and the Enter of phone
 * keyboards. The listeners sit on the dialog itself, so fields may be moved between rows without
 * being wired again. Each change runs the same way: the old preview is ended, the shared price
 * state is updated, and then the whole form is refreshed from it. Leaving a field only tidies the
 * text and doesn't end the preview.
 */
import { $ } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { provide, services } from '../../core/services';
import { fillBatchSubcategories } from '../batch-changes-choices/choices';
import { type BatchPriceField, batchPriceFields } from '../batch-changes-choices/dialog-fields';
import { startMenus } from '../batch-changes-choices/menus';
import { startBatchPickers } from '../batch-changes-choices/picker';
import { startSimilarCodes } from '../batch-changes-choices/similar-codes';
import { startSuppliers } from '../batch-changes-choices/suppliers';
import { startUnitField } from '../batch-changes-choices/unit-field';
import { batchProductEditDialog } from '../batch-changes-state/dialogs';
import { invalidateBatchPreview } from '../batch-changes-state/preview-validity';
import { batch } from '../batch-changes-state/workspace';
import { isBatchEditInput, moveBatchFocus } from './focus';
import { refreshBatchFields } from './form';
import { refreshBatchRule } from './price-controls';
import {
  applyBatchPriceInput,
  batchPriceMethod,
  isBatchPriceMethod,
  leaveBatchPriceInput,
  setBatchPriceMethod,
} from './price-rule';

const priceField = ({ dataset }: HTMLElement): BatchPriceField | undefined =>
  batchPriceFields.find((key) => key === dataset.batchPriceInput);

/** A preview always belongs to what the dialog says now. */
function followChange({ target }: Event): void {
  if (!(target instanceof HTMLElement)) return;
  // The mark belongs to the refused text, which has just changed.
  target.removeAttribute('aria-invalid');
  invalidateBatchPreview();
  const key = priceField(target);
  // Has to come before the refresh, which reads the basis to decide which purchase price is
  // covered.
  if (key) applyBatchPriceInput(key);
  // The subcategories on offer depend on the category, so they are filled in anew when it changes.
  if (target.dataset.batchValue === 'category_code') fillBatchSubcategories(true);
  refreshBatchFields();
}

function changeMethod({ target }: Event): void {
  const key = target instanceof Element ? target.closest<HTMLElement>('[data-batch-price-method]') : null;
  const method = key?.dataset.batchPriceMethod;
  // Clicking the method already chosen must not pass, because setting it would empty the typed
  // prices.
  if (!isBatchPriceMethod(method) || method === batchPriceMethod() || batch.saving) return;
  invalidateBatchPreview();
  // The prices are emptied by script, which raises no input event, so the preview, the form and
  // the list are each brought up to date by hand here.
  setBatchPriceMethod(method);
  refreshBatchFields();
  services.renderBatchList();
}

function leaveInput({ target }: FocusEvent): void {
  if (!(target instanceof HTMLInputElement)) return;
  const key = priceField(target);
  if (key) {
    leaveBatchPriceInput(key);
    // The tidied text may differ in length or sign from the typed one, so what is shown around the
    // input is worked out again.
    refreshBatchRule();
    return;
  }
  // In our own programs the other numbers too are shown as they are read here once they are typed.
  const numbers = window.VarnoArgentinaNumbers;
  // Without the host's number helper these fields keep their text as typed.
  if (!numbers || !target.matches('[data-batch-value]:is([inputmode="decimal"], [inputmode="numeric"])')) return;
  // Unreadable text stays as it is, so that it can be corrected and is still refused when the
  // request is read.
  if (numbers.parse(target.value) !== null) target.value = numbers.format(target.value);
}

/** Many phone keyboards send no Enter, only the line break that it would make. */
function answerLineBreak(event: InputEvent): void {
  // During composition a line break may only confirm the word being written, so it isn't taken for
  // Enter.
  if (event.isComposing || !['insertLineBreak', 'insertParagraph'].includes(event.inputType)) return;
  if (!isBatchEditInput(event.target)) return;
  event.preventDefault();
  moveBatchFocus(event.target);
}

export function startBatchFields(): void {
  const dialog = batchProductEditDialog();
  if (!dialog) return;
  // Offers the refresh to other parts of the program through the shared services, before the
  // choices are started.
  provide({ refreshBatchFields });
  // The phone has a setting for it.
  if (isAndroidApp()) $('#batchRetailValidation')?.closest('label')?.remove();
  startMenus();
  startUnitField();
  startSimilarCodes();
  startSuppliers();
  if (isAndroidApp()) startBatchPickers();
  dialog.addEventListener('input', followChange);
  dialog.addEventListener('click', changeMethod);
  // Unlike blur, focusout bubbles, so one listener on the dialog hears it for all inputs.
  dialog.addEventListener('focusout', leaveInput);
  dialog.addEventListener('beforeinput', answerLineBreak);
  // Brings the untouched form into its first layout, with notes and locks in place before anything
  // is typed.
  refreshBatchFields();
}
