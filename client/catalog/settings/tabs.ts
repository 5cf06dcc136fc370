import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { settingsScope } from '../settings-changes/scope';
import { shownSettingsTab } from '../settings-tab';
import { readRates } from '../settings-taxes/iva-card';
import { refreshWindowsUnits } from '../settings-units/changes';
import { readLabelRegion } from '../settings-units/region-card';

/** The page knows a database some time before the way there: what was read in between has been dropped. */
const shop = (): string => `${services.catalogFoundationResource()?.id ?? ''} ${settingsScope()}`;
/** The one whose settings are shown. */
let shownShop = '';

/** Reads what the shown tab tells of the shop. */
function read(): void {
  const tab = shownSettingsTab();
  shownShop = shop();
  if (tab === 'specifications') {
    void refreshWindowsUnits();
    void readLabelRegion();
  }
  if (tab === 'iva') void readRates();
}

function open(): void {
  read();
  if (shownSettingsTab() === 'suppliers') void window.VarnoSupplierDirectory?.openManage?.();
}

export function startTabs(): void {
  $('#catalogSettingsSubnav')?.addEventListener('click', ({ target }) => {
    if (target instanceof Element && target.closest('[data-catalog-settings-tab]')) open();
  });
  open();
  // Whoever has turned to another shop must not find the units of the last one here.
  window.addEventListener('varno:catalog-connected', () => {
    if (shownSettingsTab() && shop() !== shownShop) read();
  });
}
