import type { SalesDetailLine } from '../../../contract/sales';
import { isMissing } from '../../core/values/missing-value';
import { isManual } from '../receipt-cards/card';
import { specificationWithUnit } from '../receipt-cards/specification';

/** What a card says of a line. Goods typed by hand have no product whose name or measure could stand in. */

type Line = SalesDetailLine;

const productOf = (line: Line): Line['current_product'] => (isManual(line) ? null : line.current_product);

export function specificationOf(line: Line): string {
  const product = productOf(line);
  const own = specificationWithUnit(line.specification, line.unit);
  return own || specificationWithUnit(product?.specification, product?.unit) || '—';
}

/** With the name on the receipt, where the card shows another. */
export function nameOf(line: Line): { name: string; note: string } {
  const today = productOf(line)?.name;
  if (line.full_product_name || !today) {
    return { name: line.full_product_name || line.product_name || '未命名商品', note: '' };
  }
  return { name: today, note: `销售时品名：${line.product_name || '—'}` };
}

export function unitPriceOf({ unit_price, amount, quantity }: Line): number | null {
  if (!isMissing(unit_price)) return Number(unit_price);
  return !isMissing(amount) && Number(quantity) ? Number(amount) / Number(quantity) : null;
}

/** Whether the product has to be asked for what the line itself doesn't say. */
export const lacksNameOrMeasure = (line: Line): boolean =>
  specificationOf(line) === '—' || !(line.full_product_name || line.current_product?.name);
