/*
 * Names the services and globals of the tools areas that come later, and gives
 * formatDolarAmountInput a function that does nothing, so it can already be called.
 */
import { provideLater, publishLater } from '../core/later-areas';
import { provide } from '../core/services';

export function provideToolsPending(): void {
  publishLater('calculators', 'LumatraBoxCalculator', 'boxCalculator');
  publishLater('scale-labels', 'VarnoScaleTracking', 'scaleTracking');
  publishLater('warnings', 'LumatraProductRisk', 'productRisk');
  provideLater('calculators', 'refreshExchangeRate', 'refreshYuanRate', 'refreshCrossRate', 'savePictureToGallery');
  // What is typed meanwhile stays as it is.
  provide({ formatDolarAmountInput: () => {} });
}
