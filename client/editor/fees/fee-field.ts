import { $ } from '../../core/dom';
import { editorField, isEditorOpen } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { type FeeLimits, isTotal } from './entries';

/** The product's total fee, as the calculator and the reuse key read and fill it. */

export const feeField = (): HTMLInputElement | null => editorField('total_fee_percent');
/** The field with its caption. */
export const feeCell = (): HTMLElement | null => feeField()?.closest('[data-pos-field]') ?? null;
export const calculatorDialog = (): HTMLDialogElement | null => $('#posFeeCalculator');
export const presetsDialog = (): HTMLDialogElement | null => $('#posFeePresets');

export function feeLimits(): FeeLimits {
  const { min, max } = feeField() ?? { min: '', max: '' };
  return { min: Number(min), max: Number(max) };
}

export function mayFillFee(): boolean {
  const field = feeField();
  return isEditorOpen() && field !== null && !field.readOnly && !field.disabled;
}

export const mayOpenCalculator = (): boolean => mayFillFee() && calculatorDialog()?.open === false;

export function fillFee(total: number): void {
  const field = feeField();
  if (!field) return;
  field.value = String(total);
  field.dispatchEvent(new Event('input', { bubbles: true }));
}

/** Null for what the product can't be saved with. */
export function typedFee(): number | null {
  const text = feeField()?.value.trim();
  const fee = text ? services.posEditorNumber(text) : Number.NaN;
  return isTotal(fee, feeLimits()) ? fee : null;
}
