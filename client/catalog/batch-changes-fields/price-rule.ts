import { type BatchPriceRule, type RetailRounding, retailRoundings } from '../../../contract/catalog';
import { $ } from '../../core/dom';
import {
  type BatchPriceField,
  batchFieldText,
  batchPriceFields,
  batchPriceInput,
} from '../batch-changes-choices/dialog-fields';
import { batch } from '../batch-changes-state/workspace';
import { batchDecimalInputText, readBatchDecimal } from './decimals';
import { cartonPriceToCost, costToCartonPrice } from './linked-prices';

/** How the prices change: what was typed, and for which of a product's prices it stands. */

export type BatchPriceMethod = Exclude<BatchPriceRule['mode'], 'import'>;
const batchPriceMethods = ['fixed', 'percent', 'amount'] as const satisfies readonly BatchPriceMethod[];

const methodInput = (): HTMLInputElement | null => $('#batchPriceMethod');
export const roundingChoice = (): HTMLSelectElement | null => $('#batchRetailRounding');

export const isBatchPriceMethod = (text: unknown): text is BatchPriceMethod =>
  batchPriceMethods.some((method) => method === text);

export function batchPriceMethod(): BatchPriceMethod {
  const method = methodInput()?.value;
  return isBatchPriceMethod(method) ? method : 'fixed';
}

export const batchRetailRounding = (): RetailRounding =>
  retailRoundings.find((rounding) => rounding === roundingChoice()?.value) ?? 'none';

/** The two prices of buying: a piece's and a carton's. */
const purchasePrices = { cost_price: 'cost', carton_price: 'carton' } as const;
type PurchasePrice = keyof typeof purchasePrices;

const isPurchasePrice = (key: BatchPriceField): key is PurchasePrice => key in purchasePrices;
const otherPurchasePrice = (key: PurchasePrice): PurchasePrice =>
  key === 'cost_price' ? 'carton_price' : 'cost_price';

export const basisField = (): PurchasePrice | null =>
  batch.basis && (batch.basis === 'cost' ? 'cost_price' : 'carton_price');

/** A percentage holds for both purchase prices; of amounts the one typed last counts, and the other follows from it. */
function carryOver(key: PurchasePrice): void {
  const other = batchPriceInput(otherPurchasePrice(key));
  if (other) other.value = batchPriceMethod() === 'percent' ? (batchPriceInput(key)?.value ?? '') : '';
}

export function applyBatchPriceInput(key: BatchPriceField): void {
  if (!isPurchasePrice(key)) return;
  batch.basis = purchasePrices[key];
  carryOver(key);
}

export function leaveBatchPriceInput(key: BatchPriceField): void {
  const input = batchPriceInput(key);
  if (!input) return;
  input.value = batchDecimalInputText(input.value);
  if (isPurchasePrice(key) && key === basisField() && batchPriceMethod() === 'percent') carryOver(key);
}

function resetBatchRule(): void {
  batch.basis = null;
  const rounding = roundingChoice();
  if (rounding) rounding.selectedIndex = 0;
  for (const key of batchPriceFields) {
    const input = batchPriceInput(key);
    if (input) input.value = '';
  }
}

/** For a new beginning, and for what was typed under another method: 10 percent aren't 10 pesos. */
export function setBatchPriceMethod(method: BatchPriceMethod): void {
  const input = methodInput();
  if (input) input.value = method;
  resetBatchRule();
}

const decimalIn = (key: 'carton_quantity' | PurchasePrice): string | null => readBatchDecimal(batchFieldText(key));

/** Changed with the other one, although nothing was typed for it: each product by its own carton quantity. */
export function followsOtherPrice(key: PurchasePrice): boolean {
  const other = otherPurchasePrice(key);
  return batchPriceMethod() !== 'percent' && basisField() === other && batchFieldText(other) !== '';
}

/** What it then comes to, when the carton quantity is the same for all. */
export function linkedPrice(key: PurchasePrice): number | null {
  if (batchPriceMethod() !== 'fixed' || !followsOtherPrice(key)) return null;
  const convert = key === 'cost_price' ? cartonPriceToCost : costToCartonPrice;
  return convert(decimalIn(otherPurchasePrice(key)), decimalIn('carton_quantity'));
}

/** What a piece costs by what was typed. */
export function typedCost(): number | null {
  if (batchPriceMethod() !== 'fixed') return null;
  if (basisField() !== 'cost_price') return linkedPrice('cost_price');
  const cost = decimalIn('cost_price');
  return cost === null ? null : Number(cost);
}
