import { publishQuantityTiers } from '../core/cart-prices/publish';
import { startPromotionsPage } from './directory/page';
import { publishMixedQuantity } from './mixed/from-product';
import { presentPhonePage } from './phone/page';
import { startProductPromotions } from './phone/product-entry';
import { startProductPromotionTool } from './phone/product-tool';
import { publishPromotionEditorUi } from './start-editor-ui';

/** The shop's promotions: the page that lists them, and the editors of each kind. */
export function start(): void {
  publishQuantityTiers();
  publishPromotionEditorUi(presentPhonePage);
  startPromotionsPage();
  startProductPromotions();
  publishMixedQuantity();
  startProductPromotionTool();
}
