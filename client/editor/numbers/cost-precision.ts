/*
 * In the Android app this installs the rounding that the money fields ask for when they read or
 * write a cost; elsewhere nothing is installed and costs pass through unchanged.
 */
import { isAndroidApp } from '../../core/host/mode';
import { editorField, editorForm } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { parseNumber, round2 } from '../../ui/numbers/argentine-numbers';

/** On the phone costs are read, shown and saved to the cent, in the editor as where many prices are changed. */

const costFields = 'input:is([name="cost_price"], #batchRetailCostPrice, [data-batch-value="cost_price"])';
const dollarAmounts = '[data-decimals="3"]';

/**
 * Dollar amounts keep their decimals, and so does the editor's cost while purchase in dollars is
 * enabled.
 */
function holdsPesos(field: Element): boolean {
  if (!field.matches(costFields) || field.closest(dollarAmounts)) return false;
  return !(field.closest('#posProductEditForm') && window.VarnoUsdPurchase?.enabled());
}

function value(field: Element, given: unknown): unknown {
  if (!holdsPesos(field)) return given;
  // Text has to be read as a number before it can be rounded.
  const number = typeof given === 'string' ? parseNumber(given) : given;
  return round2(number ?? given);
}

function refresh(): void {
  const field = editorField('cost_price');
  if (field && holdsPesos(field)) services.formatPosMoneyField(field);
}

export function startCostPricePrecision(): void {
  if (!isAndroidApp()) return;
  window.VarnoCostPricePrecision = { round: round2, value, refresh };
  refresh();
  // A newly loaded product brings a new cost into the same field.
  editorForm()?.addEventListener('posproductloaded', refresh);
}
