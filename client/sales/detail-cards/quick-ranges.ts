/*
 * Handles clicks on the quick range keys and changes in the custom filters. A click first sets the
 * select, then the filters and keys, and only then tells the control that the dates changed. A
 * preset also loads page 1 when a product search is filled in.
 */
import { $ } from '../../core/dom';
import { salesValue } from '../periods/panels';
import { isSalesRangeKey } from '../periods/presets';
import { updateSalesDetailsQuickButtons } from '../periods/range-buttons';

/** The register that was chosen stays. */
function chooseRange({ target }: Event): void {
  const key = target instanceof Element && target.closest<HTMLElement>('[data-sales-details-quick]');
  const control = window.VarnoSalesDetailsControl;
  if (!key || !control) return;
  const range = key.dataset.salesDetailsQuick ?? '';
  const select = $<HTMLSelectElement>('#salesDetailsRange');
  if (select) select.value = range;
  const filters = $('#salesDetailsCustomFilters');
  // Pressing custom a second time folds the filters away again: hidden ones open, open ones close.
  // Any other range hides them.
  filters?.classList.toggle('hidden', range !== 'custom' || !filters.classList.contains('hidden'));
  updateSalesDetailsQuickButtons();
  const isPreset = isSalesRangeKey(range);
  if (isPreset) control.preset(range);
  else window.VarnoSalesMinuteRange?.prepare('salesDetails', false);
  control.dateChanged();
  // Who chooses the minutes himself isn't done yet.
  if (isPreset && salesValue('salesDetails', 'ProductSearch')) void window.loadSalesDetails?.(1);
}

export function startQuickRanges(): void {
  $('#salesDetailsQuickRanges')?.addEventListener('click', chooseRange);
  $('#salesDetailsCustomFilters')?.addEventListener('change', () => window.VarnoSalesDetailsControl?.dateChanged());
}
