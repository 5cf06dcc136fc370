import { batchPriceWorkspace as inquiry } from '../../core/bridge/batch-price';
import { decimalParts } from '../../core/prices/decimals';
import { isMissing } from '../../core/values/missing-value';
import type { PreviewedProduct } from '../batch-changes-state/workspace';

/** Prices below cost are asked about one product after the other. */

/** Exactly, on the decimal texts. What is no plain decimal is below nothing. */
export function retailBelowCost(retail: unknown, cost: unknown): boolean {
  const least = decimalParts(cost);
  if (!least) return false;
  if (/^-\d+(?:\.\d+)?$/.test(String(retail))) return true;
  const price = decimalParts(retail);
  return price !== null && price.n * least.d < least.n * price.d;
}

const newPrice = (item: PreviewedProduct, key: 'retail_price' | 'cost_price'): unknown =>
  key in item.changes ? item.changes[key] : item[key];

const amountOf = (value: unknown): number | null => {
  const number = isMissing(value) ? Number.NaN : Number(value);
  return Number.isFinite(number) ? number : null;
};

/** The server reckons with taxes and charges, and its word counts. */
function isBelowCost(item: PreviewedProduct): boolean {
  return item.retail_below_cost ?? retailBelowCost(newPrice(item, 'retail_price'), newPrice(item, 'cost_price'));
}

async function askAboutFees(product: string, retail: number | null): Promise<boolean> {
  const question = {
    icon: '!',
    title: '零售价低于成本',
    message: `${product}\n新零售价 ${inquiry.formatMoney(retail)} 低于加上费用后的成本，确定要保存？`,
    confirmText: '仍要保存',
  };
  return (await window.LumatraDialog?.confirm(question)) ?? false;
}

function confirmBelowCost(item: PreviewedProduct, product: string): Promise<boolean> {
  const [retail, cost] = [amountOf(newPrice(item, 'retail_price')), amountOf(newPrice(item, 'cost_price'))];
  // The inquiry's question compares with the bare cost and would say yes to everything above it without asking.
  const isAsked = retail !== null && cost !== null && cost > 0 && retail < cost;
  return isAsked ? inquiry.confirmBelowCost(retail, cost, { product }) : askAboutFees(product, retail);
}

/** Null when one of the prices isn't wanted after all; else whether there was anything to agree to. */
export async function confirmPricesBelowCost(
  items: readonly PreviewedProduct[],
  isCurrent: () => boolean,
): Promise<boolean | null> {
  const below = items.filter(isBelowCost);
  for (const [index, item] of below.entries()) {
    const place = below.length > 1 ? `（${index + 1}/${below.length}）` : '';
    if (!(await confirmBelowCost(item, item.name + place)) || !isCurrent()) return null;
  }
  return below.length > 0;
}
