import { startAmountSelection } from './amount-selection/start';
import { startBoxCalculator } from './box-calculator/start';
import { startEntryLayout } from './calculator-frame/entry-layout';
import { startRateEntry } from './calculator-frame/rate-entry';
import { startTableFrame } from './calculator-frame/table-frame';
import { startCustomCalculator } from './custom-calculator/start';
import { startRates } from './rates/start';
import { startSavingPictures } from './saving-pictures/start';

/**
 * What a delivery costs, in figures and in words, in pesos, dollars and yuan, and as a picture for the supplier.
 *
 * - `box-calculator/` What does a delivery cost: boxes, pieces, prices?
 * - `box-numbers/` Reading and writing its amounts, also in Chinese words
 * - `custom-calculator/` A table whose columns the user makes up: add 5 %, divide by 12
 * - `custom-numbers/` What such a column does to a number, without rounding on the way
 * - `calculator-frame/` Both calculators on a small screen, with the phone's keyboard open
 * - `calculator-layout/` How wide each column has to be
 * - `amount-selection/` Touching an amount selects it, to be typed anew
 * - `saving-pictures/` The finished table as a picture for the supplier
 * - `picture/` How that picture looks
 * - `rates/` What is a dollar worth in pesos and in yuan today?
 * - `scale-labels/` Weighed trays: which lie in the shop, which are sold, which are missing?
 * - `scale-labels-page/` What that page's parts share
 * - `scale-labels-scan/` Filming a whole shelf of trays
 * - `scale-labels-core/` Which codes of a picture are trays, each counted once
 * - `scale-labels-setup/` How the shop's scale writes its labels, and who may count them
 * - `warnings/` Is something wrong with these goods? Shops warn one another of faulty products
 */
export function start(): void {
  startBoxCalculator();
  startCustomCalculator();
  startEntryLayout();
  startTableFrame();
  startRateEntry();
  startRates();
  startAmountSelection();
  startSavingPictures();
}
