/*
 * Switches on the rules of the editor's fields by running the start functions of eleven modules,
 * one after another.
 */
import { startCostPricePrecision } from './cost-price-precision';
import { startDerivedPrices } from './derived-prices';
import { startMissingPrices } from './derived-prices-missing';
import { startFormValidation } from './form-validation';
import { startMoneyFields } from './money-fields';
import { startNameFields } from './name-fields';
import { startNewProductDefaults } from './new-product-defaults';
import { startRetailPriceChecks } from './retail-price-checks';
import { startSecondRetail } from './second-retail';
import { startUnitPicker } from './unit-picker';
import { startUpdatedAt } from './updated-at';

/** What the fields of the editor do by themselves: money, units, prices that follow from others, names, checks. */
export function startEditorFormRules(): void {
  // The calls run in the order written, and one that throws keeps those below it from starting.
  // Listeners for the same event on the same element fire in the order they were added, so moving
  // a line can change which rule reacts first.
  startMoneyFields();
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
