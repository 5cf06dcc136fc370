import type { LabelRegion } from '../../../contract/label-print';
import { times } from '../../core/prices/decimals';
import { dividedBy, moneyText, readDecimal } from './money';

/** The price that customers compare packs of different sizes by. */

interface Measure {
  /** What is compared, and how many of the measure it has. */
  whole: string;
  parts: number;
  hundred?: string;
}

const measures: Readonly<Record<string, Measure>> = {
  g: { whole: 'kg', parts: 1000, hundred: '100 g' },
  kg: { whole: 'kg', parts: 1 },
  ml: { whole: 'L', parts: 1000, hundred: '100 mL' },
  cm3: { whole: 'L', parts: 1000, hundred: '100 cm³' },
  l: { whole: 'L', parts: 1 },
  m: { whole: 'm', parts: 1 },
  'm²': { whole: 'm²', parts: 1 },
  'm³': { whole: 'm³', parts: 1 },
};

interface UnitPrice {
  /** "$ 2.000,00" */
  price: string;
  /** "L", or "100 mL". */
  unit: string;
  isHundred: boolean;
}

/**
 * The country's rule names the price of a whole unit; the city of Buenos Aires has its small packs by the hundred. Null for
 * what is sold by the piece. Price and quantity are plain decimals.
 */
export function unitPrice(
  region: LabelRegion | null,
  price: string | number,
  quantity: string | number,
  measureName: string,
): UnitPrice | null {
  const measure = measures[measureName.toLowerCase()];
  if (!measure || !(Number(quantity) > 0)) return null;
  const { whole, parts, hundred } = measure;
  const isHundred = region === 'CABA' && hundred !== undefined && Number(quantity) < parts;
  const amount = times(readDecimal(price), readDecimal(isHundred ? 100 : parts));
  return {
    price: moneyText(dividedBy(amount, readDecimal(quantity))),
    unit: isHundred ? hundred : whole,
    isHundred,
  };
}

interface PackOfProduct {
  readonly retail_price?: unknown;
  readonly specification?: unknown;
  readonly unit?: unknown;
  /** What is in the pack, where somebody has said more than its size. */
  readonly net_quantity?: unknown;
  readonly net_unit?: unknown;
}

/** Empty for what is sold by the piece: its label comes out without one. */
export function unitPriceText(region: LabelRegion | null, pack: PackOfProduct): string {
  const { retail_price, net_quantity, net_unit, specification, unit } = pack;
  const [quantity, measure] = net_quantity && net_unit ? [net_quantity, net_unit] : [specification, unit];
  const found = unitPrice(region, String(retail_price ?? 0), String(quantity ?? 0), String(measure ?? ''));
  if (!found) return '';
  return found.isHundred ? `${found.price} x ${found.unit}` : `${found.price} ${found.unit}`;
}
