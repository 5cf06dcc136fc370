import { $ } from '../../core/dom';
import { withMarkup } from '../../core/later-markup';
import { startCategorySettings } from '../settings-categories/panel';
import { startCategoryList } from '../settings-category-list/bind';
import { bindDeletion } from '../settings-changes/deletion';
import { confirmDeletion } from '../settings-changes/deletion-question';
import { startIvaCard } from '../settings-taxes/iva-card';
import { refuseMinus } from '../settings-taxes/no-minus';
import { startUnits } from '../settings-units/units';
import { mayLoseSettings, startLeaving } from './leaving';
import { startTabs } from './tabs';

/** The shop's categories, taxes and units. */
export function start(): void {
  // The forms of categories and units bind to it.
  window.VarnoCatalogDelete = { bind: bindDeletion };
  window.VarnoCatalogDeleteConfirmation = { confirm: confirmDeletion };
  withMarkup('settings', startPanels);
}

function startPanels(): void {
  startCategorySettings();
  startUnits();
  startIvaCard();
  const taxes = $('#mappedIvaPanel');
  if (taxes) refuseMinus(taxes);
  startTabs();
  startLeaving();
  // Reads the list: the database may have been connected long ago.
  startCategoryList(() => mayLoseSettings('refresh'));
}
