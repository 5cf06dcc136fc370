import { publishQuantityTiers } from '../core/cart-prices/publish';
import { startPromotionsPage } from './directory/page';
import { publishMixedQuantity } from './mixed/from-product';
import { presentPhonePage } from './phone/page';
import { startProductPromotions } from './phone/product-entry';
import { startProductPromotionTool } from './phone/product-tool';
import { publishPromotionEditorUi } from './start-editor-ui';

/**
 * The shop's promotions: the page that lists them, and the editors of each kind.
 *
 * - `directory/` All offers of the shop, and whether they can be changed now
 * - `rows/` One offer in that list, in a few words
 * - `rule-editor/` Making an offer for one product or several
 * - `mixed/` Any six of these for so much
 * - `tiers/` The steps of an offer: from three pieces on, from ten pieces on
 * - `dates/` From when until when?
 * - `picker/` Which products is it for?
 * - `phone/` Offers on a phone, and the way between an offer and its product
 * - `kit/` What the editors of all kinds of offers are made of
 */
export function start(): void {
  publishQuantityTiers();
  publishPromotionEditorUi(presentPhonePage);
  startPromotionsPage();
  startProductPromotions();
  publishMixedQuantity();
  startProductPromotionTool();
}
