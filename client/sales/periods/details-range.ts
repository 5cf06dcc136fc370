/*
 * Sets the days of the sales details from a preset or a custom range, and clears what belonged to
 * the days before. applySalesDetailsRange writes the fields first and then calls
 * salesDetailsDateChanged, which cancels what is under way and resets the display without starting
 * a search. While a receipt is selected that reset is skipped as a whole, though the fields have
 * changed.
 */
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { buenosAiresTime } from '../../ui/dates/buenos-aires-time';
import { salesLocalDate } from '../session/dates';
import { salesField, salesValue, writeSalesDates } from './panels';
import { salesPresetDates } from './presets';
import { updateSalesDetailsQuickButtons } from './range-buttons';

const searchAgain = '时间范围已改，请重新搜索。';
const askForProduct = '输入商品后查看手动库存变动。';

/** What stands there belongs to other days now. The lines of a receipt don't depend on them. */
export function salesDetailsDateChanged(): void {
  if (state.selectedSalesDocument) return;
  state.salesDetailsDatesChanged = true;
  // The old page number belonged to another result, which may have had more pages.
  state.salesPages.details = 1;
  // An answer still on its way would be about the former days.
  state.salesDetailsController?.abort();
  window.VarnoReportQuery?.cancel('details');
  const hasSearch = salesValue('salesDetails', 'ProductSearch') !== '';
  services.resetSalesDetailsIdleState(hasSearch ? searchAgain : undefined);
  window.VarnoSalesDetailCards?.clearInventory(hasSearch ? searchAgain : askForProduct);
}

/** The times that are still missing: whole days, and today until now. */
function fillMinutes(): void {
  const today = salesLocalDate();
  const [startAt, endAt] = [salesField('salesDetails', 'StartAt'), salesField('salesDetails', 'EndAt')];
  if (startAt && !startAt.value) startAt.value = `${salesValue('salesDetails', 'Start') || today}T00:00`;
  if (!endAt || endAt.value) return;
  const end = salesValue('salesDetails', 'End') || today;
  // At 15:30 a range that ends today ends at 15:30, while 2026-03-11 as the last day gives
  // 2026-03-11T23:59. The cut to 16 characters stops after the minutes.
  endAt.value = end === today ? buenosAiresTime().slice(0, 16) : `${end}T23:59`;
}

/** Sets the range only; the next search reads it. */
export function applySalesDetailsRange(key: string): void {
  const range = salesField<HTMLSelectElement>('salesDetails', 'Range');
  if (range) range.value = key;
  $('#salesDetailsCustomFilters')?.classList.toggle('hidden', key !== 'custom');
  updateSalesDetailsQuickButtons();
  // With an empty key the select and the buttons are brought up to date, but days and results stay
  // as they are.
  if (!key) return;
  if (key === 'custom') fillMinutes();
  else {
    writeSalesDates('salesDetails', salesPresetDates(key));
    // A preset also drops the chosen register; a custom range keeps it.
    const register = salesField<HTMLSelectElement>('salesDetails', 'Register');
    if (register) register.value = '';
  }
  salesDetailsDateChanged();
}
