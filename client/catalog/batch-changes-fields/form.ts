/*
 * Refreshes, empties and prefills the edit dialog as one form. The inputs themselves hold most of
 * the state; the basis and the saving flag live in the shared batch object. Each path that writes
 * to the inputs from here ends in the full refresh, because setting a value by script raises no
 * input event that would bring it about.
 */
import { markEmptyChoice } from '../batch-changes-choices/choices';
import { batchFields, batchFieldText, batchInput, batchPriceInput } from '../batch-changes-choices/dialog-fields';
import { closeBatchMenus } from '../batch-changes-choices/menus';
import { clearBatchUnit } from '../batch-changes-choices/unit-field';
import { batchProductEditDialog } from '../batch-changes-state/dialogs';
import { batch } from '../batch-changes-state/workspace';
import { refreshBatchDerived, refreshBatchRule } from './price-controls';
import { applyBatchPriceInput, setBatchPriceMethod } from './price-rule';

/** The edit dialog's form as a whole. */

const controls = '[data-batch-field] :is(input, select, button)';

export function refreshBatchFields(): void {
  const dialog = batchProductEditDialog();
  for (const key of batchFields) {
    const section = dialog?.querySelector(`[data-batch-field="${key}"]`);
    section?.classList.toggle('is-enabled', batchFieldText(key) !== '');
  }
  for (const control of dialog?.querySelectorAll<HTMLInputElement>(controls) ?? []) control.disabled = batch.saving;
  for (const select of dialog?.querySelectorAll('select') ?? []) markEmptyChoice(select);
  // Has to come after the loop over the controls: it disables the rounding choice under the fixed
  // method, which that loop knows nothing of.
  refreshBatchRule();
  refreshBatchDerived();
}

export function resetBatchEditFields(): void {
  for (const key of batchFields) {
    const input = batchInput(key);
    if (!input) continue;
    input.value = '';
    // A custom message outlives a change of value, so it has to be taken back explicitly.
    input.setCustomValidity('');
  }
  for (const marked of batchProductEditDialog()?.querySelectorAll('[aria-invalid]') ?? []) {
    marked.removeAttribute('aria-invalid');
  }
  clearBatchUnit();
  closeBatchMenus();
  // Empties the three price inputs, the basis and the rounding as well, even when the method was
  // fixed already.
  setBatchPriceMethod('fixed');
  refreshBatchFields();
}

const given = ['cost_price', 'retail_price', 'total_fee_percent', 'profit_percent'] as const;

export type GivenBatchValues = { readonly [key in (typeof given)[number]]?: unknown };

/** Fills in what another screen wants the products to have; a text with a comma can only be read as that number. */
export function fillBatchValues(values: GivenBatchValues): void {
  for (const key of given) {
    const value = values[key];
    // Blank text is kept out because Number('') is 0, which would fill in a price of zero.
    const isNumber = typeof value === 'number' || (typeof value === 'string' && value.trim() !== '');
    const number = isNumber ? Number(value) : Number.NaN;
    // Null, a missing key and unreadable text all end up as NaN here and leave the input as it
    // was.
    if (!Number.isFinite(number)) continue;
    const isPrice = key === 'cost_price' || key === 'retail_price';
    const input = isPrice ? batchPriceInput(key) : batchInput(key);
    if (input) input.value = String(number).replace('.', ',');
    // Makes the cost the basis, as typing would; without it readBatchRule would not send the cost.
    // The retail price has no basis to set.
    if (key === 'cost_price') applyBatchPriceInput(key);
  }
  refreshBatchFields();
}
