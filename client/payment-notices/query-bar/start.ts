/*
 * Connects the query bar's controls to the loading of payments. A changed select first puts right
 * what depends on it, then the first page is loaded; typed days and a submitted form must pass the
 * date check before that. The query mode only changes state and buttons and waits for the next
 * load. startFilters adds listeners to elements already on the page, so it must run after they
 * exist and once for them.
 */
import { $ } from '../../core/dom';
import { takeSearchText } from '../console-state/query';
import { mpConsole } from '../console-state/state';
import { renderAccountHeader } from '../views/account-header';
import { applyPreset, markPreset, validateDateRange } from './presets';
import { renderMethodOptions } from './selects';

function loadFirstPage(): void {
  // A page number counted within the former result means nothing in the new one.
  mpConsole.page = 1;
  takeSearchText();
  void window.VarnoMPBroadcast?.load();
}

function empty(...ids: string[]): void {
  for (const id of ids) {
    const select = $<HTMLSelectElement>(`#${id}`);
    // Setting a value from code fires no change event, so emptying two selects doesn't load the
    // records twice more.
    if (select) select.value = '';
  }
}

/** What must happen before the records are asked for with the new value. */
const beforeLoad: Readonly<Record<string, () => void>> = {
  mpMerchant: () => {
    renderAccountHeader();
    // They belong to the account that was chosen before.
    empty('mpStore', 'mpPos');
  },
  mpDirection: renderMethodOptions,
  // Does nothing, yet the entry is needed: startFilters adds listeners only to the ids listed
  // here.
  mpMethod: () => {},
  mpStatus: () => {},
  // A terminal chosen under the former store would otherwise narrow the new one's records.
  mpStore: () => empty('mpPos'),
  mpPos: () => {},
};

/** Enter keeps the way to search: the browser clicks the first button for it, which nobody has pressed. */
function chooseQueryMode(key: HTMLElement, { detail }: MouseEvent): void {
  // Not every browser gives a pressed button the focus.
  if (detail === 0 && key !== document.activeElement) return;
  // Whatever is not "reference" counts as a search by amount.
  mpConsole.queryMode = key.dataset.mpQuery === 'reference' ? 'reference' : 'amount';
  for (const button of document.querySelectorAll<HTMLElement>('#mpFilters [data-mp-query]')) {
    const isActive = button.dataset.mpQuery === mpConsole.queryMode;
    button.classList.toggle('active', isActive);
    button.setAttribute('aria-pressed', String(isActive));
  }
}

function openRange(isOpen: boolean): void {
  $('#mpReportRange')?.toggleAttribute('hidden', !isOpen);
  $('#mpRangeToggle')?.setAttribute('aria-expanded', String(isOpen));
}

export function startFilters(): void {
  for (const [id, prepare] of Object.entries(beforeLoad)) {
    $(`#${id}`)?.addEventListener('change', () => {
      prepare();
      loadFirstPage();
    });
  }
  for (const id of ['mpStart', 'mpEnd']) {
    $(`#${id}`)?.addEventListener('change', () => {
      // The mark goes even if the range turns out invalid, since the days no longer come from a
      // preset.
      markPreset();
      if (validateDateRange()) loadFirstPage();
    });
  }
  $('#mpFilters')?.addEventListener('submit', (event) => {
    event.preventDefault();
    if (validateDateRange()) loadFirstPage();
  });
  for (const key of document.querySelectorAll<HTMLElement>('#mpFilters [data-mp-query]'))
    key.addEventListener('click', (event) => chooseQueryMode(key, event));
  $('#mpFilters')?.addEventListener('click', ({ target }) => {
    // A click may land on something inside the button, so the preset is looked for upwards from
    // there. Clicks elsewhere in the form give none and are ignored.
    const preset = target instanceof Element && target.closest<HTMLElement>('[data-mp-preset]')?.dataset.mpPreset;
    if (!preset) return;
    // No date check is needed: a preset's start is never after its end.
    applyPreset(preset);
    loadFirstPage();
  });
  $('#mpRangeToggle')?.addEventListener('click', () => openRange($('#mpReportRange')?.hidden === true));
}
