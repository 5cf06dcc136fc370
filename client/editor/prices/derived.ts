/*
 * Recalculates the dependent prices while the user types. A change of cost, carton price or carton
 * quantity passes through the carton link and then on to the after-tax and suggested prices; a
 * change of fees or profit goes straight to these. The form's dataset remembers which price was
 * typed last. The functions reach one another through the shared services.
 */
import { isNativeApp } from '../../core/host/mode';
import { editorField, editorForm } from '../../core/navigation/product-editor';
import { linkedPrice } from '../../core/prices/carton';
import { afterTaxPrice, suggestedPrice, toCents, toTensButSmallToCents } from '../../core/prices/from-cost';
import { afterTaxRounding } from '../../core/prices/host-rounding';
import { provide, services } from '../../core/services';
import { formatNumber } from '../../ui/numbers/argentine-numbers';

/** 税后价 and 建议售价 follow from cost, fees and profit; carton price and cost from each other. */

function posEditorCostForCalculation(): number | null {
  // The peso cost of a dollar purchase takes the place of whatever the cost field holds.
  const dollars = window.VarnoUsdPurchase;
  return dollars?.enabled() ? dollars.costARS() : services.getPosMoneyNumber(editorField('cost_price'));
}

/** An empty field counts as 0. */
function numberOf(name: string): number {
  const text = editorField(name)?.value.trim();
  return text ? services.posEditorNumber(text) : 0;
}

function updatePosCalculatedPrices(): void {
  // A cost that is null counts as 0, so the outputs are still rewritten and don't keep the prices
  // of an earlier cost.
  const cost = services.posEditorCostForCalculation() || 0;
  const afterTax = afterTaxPrice(cost, numberOf('total_fee_percent'), afterTaxRounding());
  const output = editorField('after_tax_price');
  if (isNativeApp() && output) output.value = formatNumber(afterTax);
  else services.setPosMoneyField(output, afterTax);
  const suggested = suggestedPrice(afterTax, numberOf('profit_percent'), toTensButSmallToCents);
  services.setPosMoneyField(editorField('suggested_retail_price'), suggested);
  services.updatePosRetailPriceWarning();
}

function updatePosCartonPrices(changed: 'cost_price' | 'carton_price' | 'carton_quantity'): void {
  // An answer of true ends the work here: neither the linked price nor the calculated prices are
  // touched.
  if (window.VarnoUsdPurchase?.link(changed)) return;
  const form = editorForm();
  if (!form) return;
  // A quantity isn't a basis itself. With a carton typed at 120, going from 12 to 10 pieces moves
  // the cost from 10 to 12 and leaves the carton price alone.
  if (changed !== 'carton_quantity') form.dataset.posCartonPriceBasis = changed;
  const linked = linkedPrice(form.dataset.posCartonPriceBasis, {
    cost: services.getPosMoneyNumber(editorField('cost_price')),
    carton: services.getPosMoneyNumber(editorField('carton_price')),
    quantity: numberOf('carton_quantity'),
  });
  if (linked) {
    services.setPosMoneyField(editorField(linked.name), isNativeApp() ? toCents(linked.price) : linked.price);
  }
  services.updatePosCalculatedPrices();
}

export function startDerivedPrices(): void {
  provide({ posEditorCostForCalculation, updatePosCalculatedPrices, updatePosCartonPrices });
  for (const name of ['total_fee_percent', 'profit_percent']) {
    editorField(name)?.addEventListener('input', () => services.updatePosCalculatedPrices());
  }
  for (const name of ['carton_price', 'carton_quantity'] as const) {
    editorField(name)?.addEventListener('input', () => services.updatePosCartonPrices(name));
  }
  // The confirmation is cleared first, because the recalculation ends with the retail price
  // warning.
  editorField('cost_price')?.addEventListener('input', () => {
    services.clearRetailEndingConfirmation();
    services.updatePosCartonPrices('cost_price');
  });
}
