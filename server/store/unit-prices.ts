import type { Database } from 'better-sqlite3';
import { dividedBy, moneyText, readDecimal, times } from '../../client/label-print/drawing/money';
import type { LabelRegion } from '../../contract/label-print';

/** The price that customers compare packs of different sizes by. */

const setting = 'label_region';

export const labelRegion = (db: Database): LabelRegion | null =>
  db.prepare<[string], LabelRegion>('SELECT value FROM store_settings WHERE name = ?').pluck().get(setting) ?? null;

export function chooseLabelRegion(db: Database, region: LabelRegion): void {
  db.prepare('INSERT OR REPLACE INTO store_settings (name, value) VALUES (?, ?)').run(setting, region);
}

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

export interface UnitPrice {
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
