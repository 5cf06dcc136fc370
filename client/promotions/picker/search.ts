import { withoutAccents } from '../../core/values/folded-name';
import { specificationLabel } from '../kit/specification';
import type { PromotionCatalogProduct } from '../lists';

export const searchModes = ['barcode', 'product_name', 'linked_price', 'supplier_code', 'internal_code'] as const;
export type SearchMode = (typeof searchModes)[number];

export type SortKey = 'selected' | 'price' | 'name' | 'specification';

export interface PickerSort {
  readonly key: SortKey;
  readonly direction: 1 | -1;
}

/** Without accents and in capitals: "café" finds "Café" and "CAFE". */
const folded = (text: string): string => withoutAccents(text).trim().toUpperCase();

/** Folding the names of a whole shop at every key would take too long. */
const foldedNames = new WeakMap<PromotionCatalogProduct, string>();

function foldedName(product: PromotionCatalogProduct): string {
  const { product_name, chinese_name, short_name, additional_info, specification, unit } = product;
  const known = foldedNames.get(product);
  if (known !== undefined) return known;
  const texts = [product_name, chinese_name, short_name, additional_info, specification, unit];
  const name = folded(texts.filter((text) => text !== undefined && text !== null).join(' '));
  foldedNames.set(product, name);
  return name;
}

/** Tells which products a text finds. For linked prices the server has told their barcodes. */
export function productMatcher(
  mode: SearchMode,
  text: string,
  linkedBarcodes: ReadonlySet<string> = new Set(),
): (product: PromotionCatalogProduct) => boolean {
  const code = text.trim().toLowerCase();
  switch (mode) {
    case 'barcode':
      return ({ barcode }) => barcode === text.trim();
    case 'product_name': {
      const words = folded(text).split(/\s+/);
      return (product) => words.every((word) => foldedName(product).includes(word));
    }
    case 'linked_price':
      return ({ barcode }) => linkedBarcodes.has(barcode);
    case 'supplier_code':
      return ({ supplier_codes }) => supplier_codes.some((own) => own.toLowerCase() === code);
    case 'internal_code':
      return ({ internal_code }) => internal_code.toLowerCase() === code;
  }
}

/** With digits by their worth: 2 L before 10 L. */
const { compare: compareTexts } = new Intl.Collator('es', { numeric: true, sensitivity: 'base' });

/**
 * The order of the results. `chosenAt` tells when a product was taken in: what was taken in last comes first, whichever
 * way the list is turned.
 */
export function productOrder(
  { key, direction }: PickerSort,
  selected: ReadonlySet<string>,
  chosenAt: ReadonlyMap<string, number>,
): (one: PromotionCatalogProduct, other: PromotionCatalogProduct) => number {
  switch (key) {
    case 'selected':
      return ({ barcode: one }, { barcode: other }) =>
        direction * (Number(selected.has(one)) - Number(selected.has(other))) ||
        (chosenAt.get(other) ?? 0) - (chosenAt.get(one) ?? 0);
    case 'price':
      return (one, other) => direction * ((Number(one.retail_price) || 0) - (Number(other.retail_price) || 0));
    case 'name':
      return (one, other) => direction * compareTexts(one.product_name, other.product_name);
    case 'specification':
      return (one, other) => direction * compareTexts(specificationLabel(one), specificationLabel(other));
  }
}

/** The first ones in an order, without sorting the rest: a short word finds tens of thousands. */
export function firstInOrder<Item>(
  items: readonly Item[],
  most: number,
  order: (one: Item, other: Item) => number,
): Item[] {
  const first: Item[] = [];
  for (const item of items) {
    const last = first.at(-1);
    if (first.length === most && last !== undefined && order(item, last) >= 0) continue;
    let place = first.length;
    for (let before = first[place - 1]; before !== undefined && order(item, before) < 0; before = first[place - 1])
      place -= 1;
    first.splice(place, 0, item);
    if (first.length > most) first.pop();
  }
  return first;
}
