import type { Month } from '../../../contract/values';
import { $ } from '../../core/dom';
import { state } from '../../core/state';
import { localMonthKey } from '../session/dates';

const monthInput = (): HTMLInputElement | null => $<HTMLInputElement>('#taxInvoiceMonth');

/** The month whose figures are wanted, whether they have been read or not. */
export const chosenTaxMonth = (): Month => monthInput()?.value || localMonthKey();

/** `range` is the key of the button that is pressed; of any other month none is. */
export function setTaxInvoiceMonth(month: Month | '', range = ''): void {
  state.taxInvoiceMonth = month || localMonthKey();
  const input = monthInput();
  if (input) input.value = state.taxInvoiceMonth;
  for (const button of document.querySelectorAll<HTMLElement>('[data-tax-month-range]')) {
    const isActive = button.dataset.taxMonthRange === range;
    button.classList.toggle('active', isActive);
    button.setAttribute('aria-pressed', String(isActive));
  }
}

export function taxMonthRange(month: Month): string {
  if (month === localMonthKey()) return 'current';
  return month === localMonthKey(-1) ? 'previous' : '';
}
