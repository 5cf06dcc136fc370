import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { readRates } from '../settings-taxes/iva-card';
import { refreshWindowsUnits } from '../settings-units/changes';
import { readLabelRegion } from '../settings-units/region-card';

const menu = (): HTMLElement | null => $('#catalogSettingsSubnav');
const buttons = (): HTMLElement[] => [...(menu()?.querySelectorAll<HTMLElement>('[data-catalog-settings-tab]') ?? [])];

const database = (): string => String(services.catalogFoundationResource()?.id ?? '');
/** The one whose settings are shown. */
let shownDatabase = '';

/** Shows one of the settings; a name without a button is ignored. */
export function select(tab: string): void {
  const all = buttons();
  if (!all.some((button) => button.dataset.catalogSettingsTab === tab)) return;
  shownDatabase = database();
  for (const button of all) {
    const isChosen = button.dataset.catalogSettingsTab === tab;
    button.classList.toggle('active', isChosen);
    if (isChosen) button.setAttribute('aria-current', 'page');
    else button.removeAttribute('aria-current');
  }
  for (const panel of document.querySelectorAll<HTMLElement>('[data-catalog-settings-panel]')) {
    panel.hidden = panel.dataset.catalogSettingsPanel !== tab;
  }
  const refresh = $('#refreshCatalogFoundation')?.parentElement;
  if (refresh) refresh.hidden = tab !== 'categories';
  if (tab === 'specifications') {
    void refreshWindowsUnits();
    void readLabelRegion();
  }
  if (tab === 'iva') void readRates();
}

export function startTabs(): void {
  menu()?.addEventListener('click', ({ target }) => {
    const tab = target instanceof Element && target.closest<HTMLElement>('[data-catalog-settings-tab]');
    if (!tab) return;
    const name = tab.dataset.catalogSettingsTab ?? '';
    select(name);
    if (name === 'suppliers') void window.VarnoSupplierDirectory?.openManage?.();
  });
  select('categories');
  // Whoever has turned to another shop must not find the units of the last one here.
  window.addEventListener('varno:catalog-connected', () => {
    const shown = buttons().find((button) => button.ariaCurrent === 'page')?.dataset.catalogSettingsTab;
    if (shown && database() !== shownDatabase) select(shown);
  });
}
