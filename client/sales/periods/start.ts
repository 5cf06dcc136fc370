/*
 * Connects the period controls of the sales reports to their dates, marks and loaders. A pressed
 * preset writes its days, renews the marks and loads the report through the window, where the
 * wrapped loaders show progress on the button. Typed days only renew the marks, and typed minutes
 * are first copied into the days. `startPeriods` binds the elements that exist when it is called.
 */
import { $ } from '../../core/dom';
import { state } from '../../core/state';
import { everyMidnight, shopCalendar } from '../../ui/dates/midnight';
import { applySalesDetailsRange } from './details-range';
import { minutePrefixes, salesMinuteRange } from './minute-range';
import { isCustomRangeOpen, isSalesPrefix, salesField, salesPrefixes, writeSalesDates } from './panels';
import { publishPresetLoaders } from './preset-loading';
import { salesPresetDates } from './presets';
import { setSalesCustomRangeOpen, updateSalesDetailsQuickButtons, updateSalesRangeButtons } from './range-buttons';

/** A preset's days take the place of whatever was chosen, and the report is read for them. */
function applySalesRangePreset({ dataset }: HTMLElement): void {
  const { salesPrefix: prefix, salesRange: key = '' } = dataset;
  if (!isSalesPrefix(prefix)) return;
  // The custom range is closed first because no preset is marked while it is open, and the dates
  // are written before the marks are worked out from them.
  setSalesCustomRangeOpen(prefix, false);
  writeSalesDates(prefix, salesPresetDates(key));
  salesMinuteRange.prepare(prefix, true);
  updateSalesRangeButtons(prefix, key);
  if (prefix === 'salesCategories') {
    void window.loadSalesCategories?.();
    return;
  }
  // Another range makes another list, so the page reached in the old one no longer applies.
  state.salesPages.documents = 1;
  void window.loadSalesDocuments?.(1);
}

function toggleCustomRange({ dataset }: HTMLElement): void {
  const prefix = dataset.salesPrefix;
  if (!isSalesPrefix(prefix)) return;
  // Read before the panel is switched, since the answer changes with it.
  const opens = !isCustomRangeOpen(prefix);
  setSalesCustomRangeOpen(prefix, opens);
  updateSalesRangeButtons(prefix);
  if (opens) salesMinuteRange.prepare(prefix);
}

/** The days follow the minutes: they are what the presets and the report's other parts look at. */
function followMinutes(): void {
  for (const prefix of minutePrefixes) {
    for (const side of ['Start', 'End']) {
      const [day, minute] = [salesField(prefix, side), salesField(prefix, `${side}At`)];
      if (!day || !minute) continue;
      minute.addEventListener('input', () => {
        // The first ten characters are the day: "2026-03-12T14:30" gives "2026-03-12". An emptied
        // minute leaves the day as it was.
        if (minute.value) day.value = minute.value.slice(0, 10);
        // Setting a value from a script fires no event, so one is sent by hand; it reaches the
        // listener that renews the marks.
        day.dispatchEvent(new Event('input', { bubbles: true }));
      });
    }
  }
}

function startDetailsRange(): void {
  const range = $<HTMLSelectElement>('#salesDetailsRange');
  if (!range) return;
  // Fills in seven days only where nothing is chosen.
  range.value ||= '7';
  range.addEventListener('change', () => {
    applySalesDetailsRange(range.value);
    // A preset overwrites the minutes that stand there; "custom" leaves the user's own in place.
    salesMinuteRange.prepare('salesDetails', range.value !== 'custom');
  });
  updateSalesDetailsQuickButtons();
}

const bindAll = (selector: string, press: (button: HTMLElement) => void): void => {
  for (const button of document.querySelectorAll<HTMLElement>(selector)) {
    button.addEventListener('click', () => press(button));
  }
};

/** Which days a report is about. */
export function startPeriods(): void {
  window.VarnoSalesMinuteRange = salesMinuteRange;
  window.applySalesDetailsRange = applySalesDetailsRange;
  // Puts the wrapped loaders on the window, where the preset handlers look them up at each press.
  publishPresetLoaders();
  bindAll('[data-sales-range]', applySalesRangePreset);
  bindAll('[data-sales-custom-range]', toggleCustomRange);
  for (const prefix of salesPrefixes) {
    for (const side of ['Start', 'End']) {
      salesField(prefix, side)?.addEventListener('input', () => updateSalesRangeButtons(prefix));
    }
  }
  followMinutes();
  startDetailsRange();
  everyMidnight(() => {
    // The receipts of "today" are yesterday's then.
    for (const prefix of salesPrefixes) updateSalesRangeButtons(prefix);
  }, shopCalendar);
}
