/*
 * Switches on the rules of the editor's form, module by module, in one synchronous pass. Nothing
 * is returned or awaited, and an exception in one start leaves those below it unstarted. Where two
 * modules listen for the same event on the same element in the same phase, the order here is the
 * order in which they run.
 */
import { startUnitPicker } from './choices/unit-picker';
import { startNameFields } from './form/names';
import { startUpdatedAt } from './form/updated-at';
import { startFormValidation } from './form/validation';
import { startNewProductDefaults } from './new-product/defaults';
import { startCostPricePrecision } from './numbers/cost-precision';
import { startMoneyFields } from './numbers/money-fields';
import { startStoredDecimals } from './numbers/stored-decimals';
import { startSecondRetail } from './price-tools/second-retail';
import { startRetailPriceChecks } from './prices/checks';
import { startDerivedPrices } from './prices/derived';
import { startMissingPrices } from './prices/missing';

/** What the fields of the editor do by themselves: money, units, prices that follow from others, names, checks. */
export function startEditorFormRules(): void {
  startMoneyFields();
  startStoredDecimals();
  startUnitPicker();
  startDerivedPrices();
  startRetailPriceChecks();
  startSecondRetail();
  startNewProductDefaults();
  startNameFields();
  startFormValidation();
  startUpdatedAt();
  startCostPricePrecision();
  startMissingPrices();
}
