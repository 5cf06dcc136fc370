import { startPurchaseClicks } from './page-clicks';
import { startResults } from './results/start';
import { startResultsWindow } from './results-window/start';

/** What the wholesalers ask, beside what the shop pays and sells for. */
export function start(): void {
  startResultsWindow();
  startResults();
  startPurchaseClicks();
}
