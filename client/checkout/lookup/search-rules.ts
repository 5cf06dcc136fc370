import type { CheckoutCatalogProduct } from '../../../contract/checkout';
import { withoutAccents } from '../../core/values/folded-name';

/** Letters, digits and ideographs alone, without accents, in capitals: "Café-Leche 1L" is "CAFE LECHE 1L". */
export function normalizeSearchText(text: unknown): string {
  return withoutAccents(String(text ?? ''))
    .toUpperCase()
    .replace(/[^0-9A-Z\u4e00-\u9fff]+/g, ' ')
    .trim();
}

/** Of tens of thousands of products: worked out at the first search, and again when a product has changed. */
const searchedTexts = new WeakMap<CheckoutCatalogProduct, string>();

function searchedText(product: CheckoutCatalogProduct): string {
  const known = searchedTexts.get(product);
  if (known !== undefined) return known;
  const text = normalizeSearchText([product.name, product.specification, product.unit].filter(Boolean).join(' '));
  searchedTexts.set(product, text);
  return text;
}

/** 0 unless every word of the query stands in the text. */
function scoreOf(text: string, query: string, words: readonly string[]): number {
  if (!words.every((word) => text.includes(word))) return 0;
  if (text === query) return 3;
  if (text.startsWith(query)) return 2.5;
  return text.includes(query) ? 2 : 1;
}

/** What can be sold, the best match first. */
export function findByName(products: Iterable<CheckoutCatalogProduct>, text: string): CheckoutCatalogProduct[] {
  const query = normalizeSearchText(text);
  const words = query.split(' ');
  if (!query) return [];
  const found: { product: CheckoutCatalogProduct; score: number }[] = [];
  for (const product of products) {
    const score = product.retail_price > 0 ? scoreOf(searchedText(product), query, words) : 0;
    if (score > 0) found.push({ product, score });
  }
  found.sort((a, b) => b.score - a.score || compareTexts(a.product.name, b.product.name));
  return found.map(({ product }) => product);
}

const compareTexts = (a: string, b: string): number => (a === b ? 0 : a < b ? -1 : 1);

export const sortKeys = ['name', 'specification', 'retail_price', 'barcode', 'source_updated_at'] as const;
export type SortKey = (typeof sortKeys)[number];
export interface SearchSort {
  key: SortKey;
  direction: 1 | -1;
}

const spanish = new Intl.Collator('es', { numeric: true, sensitivity: 'base' });

export function compareProducts(
  a: CheckoutCatalogProduct,
  b: CheckoutCatalogProduct,
  { key, direction }: SearchSort,
): number {
  return direction * compareBy(key, a, b) || spanish.compare(a.barcode, b.barcode);
}

function compareBy(key: SortKey, a: CheckoutCatalogProduct, b: CheckoutCatalogProduct): number {
  if (key === 'retail_price') return (a.retail_price || 0) - (b.retail_price || 0);
  if (key === 'source_updated_at') {
    return (Date.parse(a.source_updated_at) || 0) - (Date.parse(b.source_updated_at) || 0);
  }
  return spanish.compare(String(a[key] ?? ''), String(b[key] ?? ''));
}

/** The same column again turns the order round; the newest products come first. */
export const nextSort = (sort: SearchSort, key: SortKey): SearchSort => ({
  key,
  direction: sort.key === key ? (sort.direction === 1 ? -1 : 1) : key === 'source_updated_at' ? -1 : 1,
});

/** By their number, as people look for them: 1, 2, 10. */
export const compareShortCodeProducts = (a: CheckoutCatalogProduct, b: CheckoutCatalogProduct): number =>
  Number(a.barcode) - Number(b.barcode) || compareTexts(a.name, b.name);
