import { services } from '../../core/services';
import { groupedAmount, plainPercentage } from './typed-numbers';

/** Brings the number fields of payroll into form while somebody types: `data-payroll-typed` says into which. */
export function startPayrollTyping(): void {
  // Before anybody who reckons with what the field holds.
  document.addEventListener('input', formatTyped, true);
}

function formatTyped(event: Event): void {
  const { target: field } = event;
  if (!(field instanceof HTMLInputElement) || (event instanceof InputEvent && event.isComposing)) return;
  if (field.dataset.payrollTyped === 'amount') formatAmount(field, event);
  if (field.dataset.payrollTyped === 'percent') write(field, plainPercentage(field.value));
}

/** What fields kept when points last stood between thousands: "1.420" may become "1.420.000". */
const pointedAmounts = new WeakMap<HTMLInputElement, string>();

function formatAmount(field: HTMLInputElement, event: Event): void {
  // The calculators' fields know when a comma stands before the decimals.
  if (groupedAmount(field.value)) services.formatDolarAmountInput(field, event);
  const { value } = field;
  const kept = groupedAmount(value, pointedAmounts.get(field));
  if (value.includes('.') && kept.includes(',') && !kept.includes('.')) pointedAmounts.set(field, kept);
  write(field, kept);
}

function write(field: HTMLInputElement, text: string): void {
  if (field.value === text) return;
  const behindCaret = field.value.length - (field.selectionStart ?? field.value.length);
  const caret = Math.max(0, text.length - behindCaret);
  field.value = text;
  field.setSelectionRange(caret, caret);
}
