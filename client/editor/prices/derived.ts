import { provide, services } from '../../core/services';
import { isAndroidApp, isWindowsShell } from '../../ui/app-host';
import { formatNumber } from '../../ui/numbers/argentine-numbers';
import { editorField, editorForm } from '../field';
import { afterTaxPrice, linkedPrice, suggestedRetailPrice } from './derived-rules';

/** 税后价 and 建议售价 follow from cost, fees and profit; carton price and cost from each other. */

/** The phone app and the desktop shell reckon in cents, a browser in whole pesos. */
const reckonsInCents = (): boolean => isAndroidApp() || isWindowsShell();

function toCents(amount: number): number {
  const numbers = window.VarnoArgentinaNumbers;
  return numbers ? numbers.round2(amount) : Math.round((amount + Number.EPSILON) * 100) / 100;
}

function posEditorCostForCalculation(): number | null {
  const dollars = window.VarnoUsdPurchase;
  return dollars?.enabled() ? dollars.costARS() : services.getPosMoneyNumber(editorField('cost_price'));
}

/** An empty field counts as 0. */
function numberOf(name: string): number {
  const text = editorField(name)?.value.trim();
  return text ? services.posEditorNumber(text) : 0;
}

function showPrice(name: string, price: number): void {
  services.setPosMoneyField(editorField(name), Number.isFinite(price) ? price : null);
}

function updatePosCalculatedPrices(): void {
  const cost = services.posEditorCostForCalculation() || 0;
  const inCents = reckonsInCents();
  const afterTax = afterTaxPrice(cost, numberOf('total_fee_percent'), inCents ? toCents : Math.round);
  const output = editorField('after_tax_price');
  if (inCents && output) output.value = formatNumber(afterTax);
  else showPrice('after_tax_price', afterTax);
  showPrice('suggested_retail_price', suggestedRetailPrice(afterTax, numberOf('profit_percent'), toCents));
  services.updatePosRetailPriceWarning();
}

function updatePosCartonPrices(changed: 'cost_price' | 'carton_price' | 'carton_quantity'): void {
  if (window.VarnoUsdPurchase?.link(changed)) return;
  const form = editorForm();
  if (!form) return;
  if (changed !== 'carton_quantity') form.dataset.posCartonPriceBasis = changed;
  const linked = linkedPrice(form.dataset.posCartonPriceBasis, {
    cost: services.getPosMoneyNumber(editorField('cost_price')),
    carton: services.getPosMoneyNumber(editorField('carton_price')),
    quantity: numberOf('carton_quantity'),
  });
  if (linked) {
    services.setPosMoneyField(editorField(linked.name), reckonsInCents() ? toCents(linked.price) : linked.price);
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
  editorField('cost_price')?.addEventListener('input', () => {
    services.clearRetailEndingConfirmation();
    services.updatePosCartonPrices('cost_price');
  });
}
