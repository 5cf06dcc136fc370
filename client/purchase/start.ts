import { startBindings } from './bindings/start';
import { startCatalogues } from './catalogues/start';
import { followChosenShop } from './chosen-shop';
import { startCrawler } from './crawler/start';
import { startPurchaseClicks } from './page-clicks';
import { startResults } from './results/start';
import { startResultsTable } from './results-table/start';
import { startResultsWindow } from './results-window/start';
import { startPriceSharing } from './sharing/start';

/**
 * What the wholesalers ask, beside what the shop pays and sells for.
 *
 * - `results/` What a wholesaler asks, beside what the shop pays
 * - `results-offers/` Is that offer cheap enough?
 * - `results-table/` The columns of that analysis, as the user has arranged them
 * - `results-window/` Its rows, and the way from a row to the product
 * - `crawler/` Reading wholesalers' prices: their sites, the shop's accounts there, the last reading
 * - `crawler-schedules/` When are they read by themselves?
 * - `catalogues/` Price lists that a wholesaler sends as a PDF
 * - `bindings/` Which of the shop's products is the wholesaler's article 4711?
 * - `sharing/` What do other shops pay?
 * - `dollars/` Products that are bought in dollars: the rate, and what they cost in pesos
 * - `suppliers/` The shop's suppliers, in the settings
 * - `supplier-section/` Who supplies the product in the editor, and under which code?
 * - `supplier-groups/` What has the user changed of a product's suppliers, and what does its save say of that?
 * - `supplier-picker/` The supplier of a product that is created without the database
 * - `codes/` A supplier's own table of codes: getting it, and filling it into the products
 * - `code-fill/` A supplier's own code for the one product in the editor
 * - `item-search/` From the number on a delivery note to the product
 */
export function start(): void {
  startResultsWindow();
  startResults();
  startResultsTable();
  startCrawler();
  startBindings();
  startCatalogues();
  startPriceSharing();
  startPurchaseClicks();
  followChosenShop();
}
