/*
 * Connects the tax page's buttons, month field and form to choosing, reading and saving a month.
 * It registers the reading as a service, which the query button then calls. Typed amounts are
 * tracked from here on, and a change to a bank part replaces a legacy total with the sum of the
 * parts.
 */
import { $ } from '../../core/dom';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import { everyMidnight, shopCalendar } from '../../ui/dates/midnight';
import { onClick, onSubmit } from '../controls/pressing';
import { localMonthKey } from '../session/dates';
import { prepareTaxAmountInput } from './amount-inputs';
import { dropLegacyBankTotal, renderTaxBankTotal, taxBankFields } from './bank-deposits';
import { loadTaxInvoices } from './loading';
import { setTaxInvoiceMonth, taxMonthRange } from './month';
import { saveTaxInvoiceInbound } from './saving';
import { startTyping } from './typing';

/** A month of taxes. Binds what the page shows of it; runs once, when the markup is there. */
export function startTax(): void {
  // Wrapped so that callers of the service can't pass options on to the reading.
  provide({ loadTaxInvoices: () => loadTaxInvoices() });
  for (const button of document.querySelectorAll<HTMLElement>('[data-tax-month-range]')) {
    const { taxMonthRange: range } = button.dataset;
    button.addEventListener('click', () => {
      // The range "previous" asks for the month at offset -1; any other range takes the present
      // one at offset 0.
      setTaxInvoiceMonth(localMonthKey(range === 'previous' ? -1 : 0), range);
      void window.loadTaxInvoices?.();
    });
  }
  const month = $<HTMLInputElement>('#taxInvoiceMonth');
  // Picking a month by hand only sets it; the figures wait for the query button.
  month?.addEventListener('change', () => setTaxInvoiceMonth(month.value));
  everyMidnight(() => {
    // Once the month is over, its figures are no longer those of "this month".
    const { taxInvoiceMonth: shown } = state;
    // The month stays the same and only its range is worked out again, by the shop's calendar day.
    if (shown) setTaxInvoiceMonth(shown, taxMonthRange(shown));
  }, shopCalendar);
  onClick('#queryTaxInvoices', () => void services.loadTaxInvoices());
  onSubmit('#arcaInboundForm', () => void saveTaxInvoiceInbound());
  startTyping();
  for (const input of document.querySelectorAll<HTMLInputElement>('#arcaInboundForm input'))
    prepareTaxAmountInput(input);
  for (const id of Object.values(taxBankFields)) {
    // Amounts that drawBesideTyped writes back arrive with an input event too, so the total
    // follows them as it follows the keyboard.
    $(`#${id}`)?.addEventListener('input', () => {
      dropLegacyBankTotal();
      renderTaxBankTotal();
    });
  }
}
