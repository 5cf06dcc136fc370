import type { PosProduct } from '../contract/editor';

/**
 * Products without what they have in common: each row names only the fields in which it differs from the first product.
 * Five thousand products take two instead of seven million characters, of the five million that a browser keeps.
 */
export interface PackedProducts {
  fields: string[];
  first: unknown[];
  /** Pairs of a field's place and its value. */
  rows: unknown[][];
}

export function packProducts(products: readonly PosProduct[]): PackedProducts {
  const fields = [...new Set(products.flatMap((product) => Object.keys(product)))];
  const valuesOf = (product: PosProduct): unknown[] => fields.map((field) => Reflect.get(product, field) ?? null);
  const first = products[0] ? valuesOf(products[0]) : [];
  const differences = (product: PosProduct): unknown[] =>
    valuesOf(product).flatMap((value, place) => (value === first[place] ? [] : [place, value]));
  return { fields, first, rows: products.map(differences) };
}

export function unpackProducts({ fields, first, rows }: PackedProducts): PosProduct[] {
  return rows.map((row) => {
    const values = [...first];
    for (let at = 0; at < row.length; at += 2) values[Number(row[at])] = row[at + 1];
    return Object.assign({} as PosProduct, Object.fromEntries(fields.map((field, place) => [field, values[place]])));
  });
}
