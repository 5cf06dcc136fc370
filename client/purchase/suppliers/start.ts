/*
 * Connects the supplier area when it starts: it publishes the directory, hands it to the product
 * editor's supplier section, configures it and leaves the settings page to be wired through
 * `withMarkup`. Publishing comes first, because the later steps take the directory from `window`.
 */
import { withMarkup } from '../../core/later-markup';
import { services } from '../../core/services';
import { startProductSuppliers } from '../supplier-section/start';
import { isDirectoryValid, publishDirectory } from './directory';
import { loadSuppliers } from './loading';
import { openSuppliers, startSupplierPage } from './page';

/** The shop's suppliers in its settings, and those of the product in the editor. */
export function start(): void {
  publishDirectory({
    openManage: openSuppliers,
    // Without this test a refresh for another shop would end in `leaveSuppliers`, emptying the
    // page and reporting a switch.
    refreshCatalogSuppliers: () => (isDirectoryValid() ? loadSuppliers() : undefined),
  });
  if (window.VarnoSupplierDirectory) startProductSuppliers(window.VarnoSupplierDirectory);
  window.VarnoSupplierDirectory?.configure({
    // Passed as functions, so the right and the account are looked up at the time of asking.
    canManage: () => services.canManagePosSuppliers(),
    contextKey: () => services.posProductMetadataCacheKey(),
  });
  withMarkup('settings', startSupplierPage);
}
