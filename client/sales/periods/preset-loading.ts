/*
 * Wraps the report loaders so that the control behind a load is disabled and marked busy until the
 * load settles. Capturing listeners on the document note the pressed control for its area; a
 * wrapped loader called while that event is handled finds it there, or else falls back on the
 * button marked active. The records in `busy` are shared by overlapping loads of one control, so
 * its former state comes back only when the last of them ends.
 */
import { $ } from '../../core/dom';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import { salesValue } from './panels';

/**
 * The preset that began to load a report shows it, and can't be pressed again before it is there. Presets load through
 * the loaders on the window; all other loads call those of `services` and leave the presets alone.
 */

type PresetArea = 'salesDocuments' | 'salesDetails' | 'salesCategories' | 'taxInvoices' | 'posSales';
type PresetControl = HTMLButtonElement | HTMLSelectElement;

const presets = '[data-sales-range], [data-sales-details-quick], [data-tax-month-range]';
const recentSalesRange = '#posSalesRange';

/** What was pressed in the event that is being handled. */
const pressed = new Map<PresetArea, PresetControl>();

interface BusyPreset {
  loads: number;
  readonly wasDisabled: boolean;
  readonly wasBusy: string | null;
}
const busy = new Map<PresetControl, BusyPreset>();

/**
 * The order of the tests decides: a sales prefix wins over the other marks, and a control with
 * none of them, such as the recent sales select, counts as `posSales`.
 */
function areaOf({ dataset }: HTMLElement): PresetArea {
  const prefix = dataset.salesPrefix;
  if (prefix === 'salesDocuments' || prefix === 'salesCategories') return prefix;
  if (dataset.salesDetailsQuick !== undefined) return 'salesDetails';
  return dataset.taxMonthRange !== undefined ? 'taxInvoices' : 'posSales';
}

const activePresets: Partial<Record<PresetArea, string>> = {
  salesDocuments: '[data-sales-range][data-sales-prefix="salesDocuments"].active',
  salesCategories: '[data-sales-range][data-sales-prefix="salesCategories"].active',
  salesDetails: '[data-sales-details-quick].active:not([data-sales-details-quick="custom"])',
  taxInvoices: '[data-tax-month-range].active',
};

function remember(control: PresetControl): void {
  const area = areaOf(control);
  pressed.set(area, control);
  // The timer runs after the handlers of this event, so a load they start at once still finds the
  // control, while a later load doesn't. The comparison keeps an older timer from removing a newer
  // press in the same area.
  setTimeout(() => {
    if (pressed.get(area) === control) pressed.delete(area);
  });
}

/** On the way down, before whoever loads. */
function presetPressed(event: MouseEvent): void {
  const control = event.target instanceof Element && event.target.closest<HTMLButtonElement>(presets);
  if (!control) return;
  if (busy.has(control)) {
    // Stopped in the capture phase at the document, the click never reaches the button's own
    // handlers, so no second load starts.
    event.preventDefault();
    event.stopImmediatePropagation();
  } else remember(control);
}

function rangeChosen({ target }: Event): void {
  if (target instanceof HTMLSelectElement && target.matches(recentSalesRange)) remember(target);
}

/** The details read nothing without a product or a receipt. */
const readsNothing = (area: PresetArea): boolean =>
  area === 'salesDetails' && !salesValue('salesDetails', 'ProductSearch') && !state.selectedSalesDocument;

function controlOf(area: PresetArea): PresetControl | null {
  const active = activePresets[area];
  // A press wins over the active mark. `posSales` has no selector above, so without a press its
  // loads run with no control to show them.
  const control = pressed.get(area) ?? (active ? $<HTMLButtonElement>(active) : null);
  return control?.dataset.salesDetailsQuick === 'custom' || readsNothing(area) ? null : control;
}

const rangeControl = (control: PresetControl): Element | null => control.closest('.pos-sales-chosen');

function showLoading(control: PresetControl): () => void {
  // A second load takes over the existing record; a new one would save the disabled state set by
  // the first as the original. With two loads the count goes to 2, the first end leaves 1 and
  // changes nothing, the second reaches 0 and restores the control.
  const record = busy.get(control) ?? {
    loads: 0,
    wasDisabled: control.disabled,
    wasBusy: control.getAttribute('aria-busy'),
  };
  busy.set(control, record);
  record.loads += 1;
  control.disabled = true;
  control.setAttribute('aria-busy', 'true');
  control.classList.add('date-preset-loading');
  rangeControl(control)?.classList.add('date-preset-loading-select');
  return () => {
    record.loads -= 1;
    if (record.loads > 0) return;
    busy.delete(control);
    control.disabled = record.wasDisabled;
    if (record.wasBusy === null) control.removeAttribute('aria-busy');
    else control.setAttribute('aria-busy', record.wasBusy);
    control.classList.remove('date-preset-loading');
    rangeControl(control)?.classList.remove('date-preset-loading-select');
  };
}

function showingPreset<Details extends unknown[], Result>(
  area: PresetArea,
  load: (...details: Details) => Promise<Result>,
): (...details: Details) => Promise<Result> {
  return async (...details) => {
    // Looked up before anything is awaited, since the note of the press is soon gone.
    const control = controlOf(area);
    const finish = control ? showLoading(control) : () => {};
    try {
      // The `await` matters: without it `finally` would run as soon as the promise was handed
      // over. A failed load also frees the control, and its error still reaches the caller.
      return await load(...details);
    } finally {
      finish();
    }
  };
}

/** Runs once the reports' and the editor's own loaders are in place. */
export function publishPresetLoaders(): void {
  // The arrow reads `services` at the time of the call, so a loader replaced there later is still
  // the one used.
  window.loadSalesDocuments = showingPreset('salesDocuments', (...details) => services.loadSalesDocuments(...details));
  window.loadSalesDetails = showingPreset('salesDetails', (...details) => services.loadSalesDetails(...details));
  window.loadSalesCategories = showingPreset('salesCategories', () => services.loadSalesCategories());
  window.loadTaxInvoices = showingPreset('taxInvoices', () => services.loadTaxInvoices());
  // Here the present loader is handed over itself, because the wrapper is provided under the same
  // name.
  provide({ loadPosSales: showingPreset('posSales', services.loadPosSales) });
  document.addEventListener('click', presetPressed, true);
  document.addEventListener('change', rangeChosen, true);
}
