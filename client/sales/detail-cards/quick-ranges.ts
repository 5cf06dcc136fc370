import { $ } from '../../core/dom';
import { salesRangeNames } from '../periods/presets';
import { updateSalesDetailsQuickButtons } from '../periods/range-buttons';

type RangeKey = keyof typeof salesRangeNames;
const isRangeKey = (key: string): key is RangeKey => key in salesRangeNames;

/** The register that was chosen stays. */
function chooseRange({ target }: Event): void {
  const key = target instanceof Element && target.closest<HTMLElement>('[data-sales-details-quick]');
  const control = window.VarnoSalesDetailsControl;
  if (!key || !control) return;
  const range = key.dataset.salesDetailsQuick ?? '';
  const select = $<HTMLSelectElement>('#salesDetailsRange');
  if (select) select.value = range;
  const filters = $('#salesDetailsCustomFilters');
  filters?.classList.toggle('hidden', range !== 'custom' || !filters.classList.contains('hidden'));
  updateSalesDetailsQuickButtons();
  if (isRangeKey(range)) control.preset(range);
  else window.VarnoSalesMinuteRange?.prepare('salesDetails', false);
  control.dateChanged();
}

export function startQuickRanges(): void {
  $('#salesDetailsQuickRanges')?.addEventListener('click', chooseRange);
  $('#salesDetailsCustomFilters')?.addEventListener('change', () => window.VarnoSalesDetailsControl?.dateChanged());
}
