/*
 * Turns the product editor's metadata into category records, main categories first and then their
 * subcategories. A subcategory finds its parent through an id built from the parent's code, and
 * takes over the parent's tax rate.
 */
import type { CategoryRecord } from '../../../contract/catalog';
import type { PosProductMetadata } from '../../../contract/editor';

/**
 * Code "5" gives "offline:5", and its subcategory "2" gives "offline:5:2", so a parent's id can be
 * built from category_code alone.
 */
const idOf = (...codes: string[]): string => `offline:${codes.join(':')}`;

/** What the product editor knows of the categories, for a device that has never read their list. It can't be sorted. */
export function provisionalCategories({
  categories,
  subcategories,
}: Pick<PosProductMetadata, 'categories' | 'subcategories'>): CategoryRecord[] {
  // From percent to whole hundredths: 10.5 becomes 1050. A missing rate counts as 0.
  const taxOf = new Map(categories.map(({ code, tax_rate }) => [code, Math.round((tax_rate ?? 0) * 100)]));
  const common = { active: true, record_version: 1, default_unit: 'u', sync_state: 'synced' } as const;
  return [
    ...categories.map(({ code, name, default_profit_percent }) => ({
      ...common,
      id: idOf(code),
      name,
      parent_id: null,
      legacy_key: `1:${encodeURIComponent(code)}`,
      tax_rate_bp: taxOf.get(code) ?? 0,
      default_profit_percent,
    })),
    ...(subcategories ?? []).map(({ category_code, code, name }) => ({
      ...common,
      id: idOf(category_code, code),
      name,
      parent_id: idOf(category_code),
      tax_rate_bp: taxOf.get(category_code) ?? 0,
      default_profit_percent: null,
    })),
  ];
}
