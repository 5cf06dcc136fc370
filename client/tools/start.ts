import { startAmountSelection } from './amount-selection/start';
import { startBoxCalculator } from './box-calculator/start';
import { startEntryLayout } from './calculator-frame/entry-layout';
import { startRateEntry } from './calculator-frame/rate-entry';
import { startTableFrame } from './calculator-frame/table-frame';
import { startCustomCalculator } from './custom-calculator/start';
import { startRates } from './rates/start';
import { startSavingPictures } from './saving-pictures/start';

/** What a delivery costs, in figures and in words, in pesos, dollars and yuan, and as a picture for the supplier. */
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
