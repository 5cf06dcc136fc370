import { startPriceHistory } from './price-tools/history';
import { startPriceTools } from './price-tools/panel';
import { startReferencePrice } from './price-tools/reference-price';
import { startPromotionSummary } from './promotions/summary';
import { startProductSalesControls } from './sales/controls';
import { startRecentSales } from './sales/recent';
import { startProductSales } from './sales/sales';

/** What the editor tells about a product besides its own fields: what others ask for it, its offers, sales and past prices. */
export function startProductPanels(): void {
  startReferencePrice();
  startPriceTools();
  startPromotionSummary();
  startProductSales();
  startProductSalesControls();
  startRecentSales();
  startPriceHistory();
}
