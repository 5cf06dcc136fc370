import { withMarkup } from '../core/later-markup';
import { startSettingsTabs } from './settings-tab';

/**
 * What goods are sorted by, and prices changed by the hundred.
 *
 * - `settings/` The settings' page of categories, taxes and units: its tabs, and leaving it
 * - `settings-category-list/` The shop's categories as they are read, and adding one
 * - `settings-categories/` Renaming, sorting and deleting categories
 * - `settings-units/` The units that goods are sold in
 * - `settings-taxes/` Which rates of IVA there are, and choosing one
 * - `settings-changes/` Who may change these lists, and what a deletion would take along
 * - `till-keys/` Bread and fruit without a barcode: one key for each category, and a price
 * - `batch-changes/` Changing up to 50 products at once: opening and leaving that page
 * - `batch-changes-search/` Which products are to be changed?
 * - `batch-changes-fields/` What is to become of them, such as prices 5 % higher?
 * - `batch-changes-choices/` The lists to choose a category, unit or supplier from while saying so
 * - `batch-changes-preview/` Old and new prices side by side, then one save for all
 * - `batch-changes-state/` What all of these steps know of the present change
 * - `linked-prices/` One yoghurt in six flavours: one price is changed, and the others follow
 * - `price-table/` A supplier's price list becomes the shop's prices: upload, check, save
 * - `price-table-list/` What does such a list say, how does it write numbers, and which prices can't be true?
 */
export function startCatalog(): void {
  withMarkup('settings', startSettingsTabs);
}
