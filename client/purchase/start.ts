import { startBindings } from './bindings/start';
import { startCatalogues } from './catalogues/start';
import { followChosenShop } from './chosen-shop';
import { startCrawler } from './crawler/start';
import { startPurchaseClicks } from './page-clicks';
import { startResults } from './results/start';
import { startResultsTable } from './results-table/start';
import { startResultsWindow } from './results-window/start';
import { startPriceSharing } from './sharing/start';

/** What the wholesalers ask, beside what the shop pays and sells for. */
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
