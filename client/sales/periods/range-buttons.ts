/*
 * Keeps the preset buttons and the custom toggles in step with the dates in the inputs. The inputs
 * are the source: the marks are worked out from them by comparing with each preset's days as of
 * now, and `state.salesRangePresets` only settles ties. The details also have a select whose value
 * drives their quick buttons and, while it names a preset, their dates.
 */
import { $ } from '../../core/dom';
import { isAndroidInquiryClient } from '../../core/host/mode';
import { state } from '../../core/state';
import { showRange } from './minute-range';
import { isCustomRangeOpen, type SalesPrefix, salesField, salesPrefixes, salesValue, writeSalesDates } from './panels';
import { isSalesRangeKey, salesPresetDates } from './presets';

const presetButtons = (prefix: SalesPrefix): HTMLButtonElement[] => [
  ...document.querySelectorAll<HTMLButtonElement>(`[data-sales-range][data-sales-prefix="${prefix}"]`),
];
const customToggle = (prefix: SalesPrefix): HTMLButtonElement | null =>
  $<HTMLButtonElement>(`[data-sales-custom-range][data-sales-prefix="${prefix}"]`);

function mark(button: HTMLButtonElement, isActive: boolean): void {
  button.classList.toggle('active', isActive);
  button.setAttribute('aria-pressed', String(isActive));
}

function markToggle(toggle: HTMLButtonElement, isOpen: boolean): void {
  mark(toggle, isOpen);
  toggle.setAttribute('aria-expanded', String(isOpen));
}

/** Marks the preset whose days are chosen. Several may have the same: then the one that was pressed. */
export function updateSalesRangeButtons(prefix: SalesPrefix, pressed = ''): void {
  state.salesRangePresets ??= {};
  const remembered = state.salesRangePresets;
  const [start, end] = [salesValue(prefix, 'Start'), salesValue(prefix, 'End')];
  const isCustom = isCustomRangeOpen(prefix);
  const buttons = presetButtons(prefix);
  const fitting = buttons.filter(({ dataset }) => {
    const dates = salesPresetDates(dataset.salesRange ?? '');
    return dates.start === start && dates.end === end;
  });
  const wanted = pressed || remembered[prefix];
  const active = isCustom ? undefined : (fitting.find(({ dataset }) => dataset.salesRange === wanted) ?? fitting[0]);
  // The choice is remembered for later calls that come without a press. While the custom range is
  // open no preset is marked, but the memory is kept; it is dropped only when the days fit no
  // button.
  if (active) remembered[prefix] = active.dataset.salesRange ?? '';
  else if (!isCustom) delete remembered[prefix];
  for (const button of buttons) mark(button, button === active);
  const toggle = customToggle(prefix);
  if (toggle) markToggle(toggle, isCustom);
  showRange(prefix);
}

export function setSalesCustomRangeOpen(prefix: SalesPrefix, isOpen = true): void {
  const panel = $(`#${prefix}CustomRange`);
  const toggle = customToggle(prefix);
  // With either element absent nothing changes, so panel and toggle can't come to disagree.
  if (!panel || !toggle) return;
  panel.classList.toggle('hidden', !isOpen);
  markToggle(toggle, isOpen);
}

/** The details' buttons follow the select that holds their range. */
export function updateSalesDetailsQuickButtons(): void {
  const range = salesValue('salesDetails', 'Range');
  // A page without the panel counts as hidden.
  const isCustomShown = !($('#salesDetailsCustomFilters')?.classList.contains('hidden') ?? true);
  for (const button of document.querySelectorAll<HTMLButtonElement>('[data-sales-details-quick]')) {
    const key = button.dataset.salesDetailsQuick;
    mark(button, key === range);
    if (key !== 'custom') continue;
    button.setAttribute('aria-expanded', String(isCustomShown));
    button.setAttribute('aria-controls', 'salesDetailsCustomFilters');
  }
}

/** What is marked there means the days that it has now: the page may have stood open since yesterday. */
export function renewSalesDetailsDates(): void {
  const range = salesValue('salesDetails', 'Range');
  // An open receipt keeps the dates as they are, and so does a select value that is no preset,
  // such as "custom".
  if (!state.selectedSalesDocument && isSalesRangeKey(range)) writeSalesDates('salesDetails', salesPresetDates(range));
}

/** Whatever the user has chosen stays. */
export function initializeSalesDates(): void {
  // Runs before the loop, which fills only empty dates: a preset in the details' select therefore
  // replaces old dates, while the other reports keep theirs.
  renewSalesDetailsDates();
  for (const prefix of salesPrefixes) {
    // The details start with seven days, the other reports with today.
    const first = salesPresetDates(prefix === 'salesDetails' ? '7' : 'today');
    writeSalesDates(prefix, {
      start: salesValue(prefix, 'Start') || first.start,
      end: salesValue(prefix, 'End') || first.end,
    });
    const range = salesField<HTMLSelectElement>('salesDetails', 'Range');
    // Only an empty choice is replaced, so that a quick button can be marked by the call after the
    // loop.
    if (isAndroidInquiryClient() && range?.value === '') range.value = '7';
    updateSalesRangeButtons(prefix);
  }
  updateSalesDetailsQuickButtons();
}
