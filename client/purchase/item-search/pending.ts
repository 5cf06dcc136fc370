/*
 * Registers the opening of the item search with the later areas, and turns a click on or inside a
 * marked control into a call of it, whose failure is shown.
 */
import { provideLater } from '../../core/later-areas';
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';

/** The inquiry's keys for it are there before it is. */
export function provideItemSearchPending(): void {
  provideLater('supplier-items', 'openSupplierItemSearch');
  document.addEventListener('click', ({ target }) => {
    if (!(target instanceof Element) || !target.closest('[data-open-supplier-item-search]')) return;
    services.openSupplierItemSearch().catch(showFailure);
  });
}
