import { startPriceHistory } from './price-history';
import { startPriceTools } from './price-tools';
import { startProductSales } from './product-sales';
import { startProductSalesControls } from './product-sales-controls';
import { startPromotionSummary } from './promotion-summary';
import { startRecentSales } from './recent-sales';
import { startReferencePrice } from './reference-price';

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
