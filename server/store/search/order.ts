/*
 * Sorts the given products by one column of the catalog. SQL only fetches the barcode and the
 * value to sort by; the comparing is done here, because the collator follows the language asked
 * for.
 */
import type { Database } from 'better-sqlite3';
import type { CatalogOrder } from '../../../contract/inquiry';
import { fromProducts, inquiryRowValues } from '../product-records';

interface Weighed {
  gid: number;
  barcode: string;
  value: string | number | null;
}

const isEmpty = ({ value }: Weighed): boolean => value === null || value === '';

/** As the client's tables have it: empty cells last in both directions, equal ones by their barcodes. */
export function inOrder(db: Database, gids: readonly number[], { sort, direction, language }: CatalogOrder): number[] {
  const rows = db
    .prepare<[string], Weighed>(
      `SELECT p.gid, p.barcode, ${inquiryRowValues[sort]} AS value ${fromProducts}
       WHERE p.gid IN (SELECT value FROM json_each(?))`,
    )
    .all(JSON.stringify(gids));
  // With base sensitivity a, A and á are equal and fall to their barcodes; numeric puts 2 before
  // 10, except among barcodes.
  const texts = new Intl.Collator(language, { numeric: sort !== 'barcode', sensitivity: 'base' });
  const sign = direction === 'desc' ? -1 : 1;
  const compare = (one: Weighed, other: Weighed): number => {
    // Decided before the sign is applied, or descending order would bring the empty ones to the
    // front.
    if (isEmpty(one) || isEmpty(other)) return Number(isEmpty(one)) - Number(isEmpty(other));
    if (typeof one.value === 'number' && typeof other.value === 'number') return sign * (one.value - other.value);
    return sign * texts.compare(String(one.value), String(other.value));
  };
  const byBarcode = (one: Weighed, other: Weighed): number => (one.barcode < other.barcode ? -1 : 1);
  return rows.sort((one, other) => compare(one, other) || byBarcode(one, other)).map(({ gid }) => gid);
}
