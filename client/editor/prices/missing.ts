/*
 * Works out a missing after-tax or suggested price on Android and leaves prices that are there as
 * they are. The form's two events, a change of its loaded mark and the start itself all lead to
 * the same filling, which may run repeatedly: a later run finds what an earlier one wrote. The
 * suggested price builds on the after-tax price, so that one is settled first.
 */
import { isAndroidApp } from '../../core/host/mode';
import { editorField, editorForm } from '../../core/navigation/product-editor';
import { afterTaxPrice, suggestedPrice, toCents, toTensButSmallToCents } from '../../core/prices/from-cost';
import type { ArgentinaNumbers } from '../../ui/services';

/** Products from older programs have no 税后价 and 建议售价: the phone works them out when such a product opens. */

function percentOf(name: string, numbers: ArgentinaNumbers): number | null {
  // Empty counts as 0. An unreadable percentage or one below -100 gives null, which stops the
  // calculation; -100 itself brings a price to 0.
  const text = editorField(name)?.value.trim();
  const percent = text ? numbers.parse(text) : 0;
  return percent !== null && percent >= -100 ? percent : null;
}

function shownAfterTax(output: HTMLInputElement, cost: number, numbers: ArgentinaNumbers): number | null {
  const fee = percentOf('total_fee_percent', numbers);
  if (fee === null) return null;
  const shown = numbers.parse(output.value);
  // Null and 0 both count as missing here.
  if (shown) return shown;
  const price = afterTaxPrice(cost, fee, toCents);
  output.value = numbers.format(price);
  return price;
}

function fillMissingPrices(form: HTMLFormElement): void {
  const numbers = window.VarnoArgentinaNumbers;
  const costField = editorField('cost_price');
  const afterTaxField = editorField('after_tax_price');
  const suggestedField = editorField('suggested_retail_price');
  if (form.dataset.mode !== 'edit' || form.dataset.productLoaded !== 'true') return;
  if (!numbers || window.VarnoUsdPurchase?.enabled()) return;
  if (!costField || costField.disabled || !afterTaxField || !suggestedField) return;

  const cost = numbers.parse(costField.value);
  const afterTax = cost && cost > 0 ? shownAfterTax(afterTaxField, cost, numbers) : null;
  // With a cost of 1008, 21 % fees and 30 % profit the fields get 1.219,68 and 1.590. Without a
  // positive cost both stay untouched.
  if (afterTax === null || numbers.parse(suggestedField.value)) return;
  const profit = percentOf('profit_percent', numbers);
  if (profit !== null) suggestedField.value = numbers.format(suggestedPrice(afterTax, profit, toTensButSmallToCents));
}

export function startMissingPrices(): void {
  const form = editorForm();
  if (!isAndroidApp() || !form) return;
  const fill = (): void => fillMissingPrices(form);
  for (const event of ['posproductloaded', 'posproductverified']) form.addEventListener(event, fill);
  // The attribute filter alone is enough to have attributes observed.
  new MutationObserver(fill).observe(form, { attributeFilter: ['data-product-loaded'] });
  fill();
}
