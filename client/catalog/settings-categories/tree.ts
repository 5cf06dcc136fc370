import type { CategoryOrder, CategoryOrderRequest, CategoryRecord } from '../../../contract/catalog';
import type { Id } from '../../../contract/values';

/** The two levels of categories, and their order: that of the codes which the tills know them by. */

interface LegacyKey {
  /** Empty on the first level. */
  parent: string;
  code: string;
}

export function legacyKeyOf({ legacy_key: key = '' }: Pick<CategoryRecord, 'legacy_key'>): LegacyKey | null {
  try {
    if (key.startsWith('1:')) return { parent: '', code: decodeURIComponent(key.slice(2)) };
    const [level, parent, code, ...rest] = key.split(':');
    if (level !== '2' || parent === undefined || code === undefined || rest.length > 0) return null;
    return { parent: decodeURIComponent(parent), code: decodeURIComponent(code) };
  } catch {
    return null;
  }
}

const parentOf = ({ parent_id }: CategoryRecord): Id => String(parent_id || '');
export const isFirstLevel = (record: CategoryRecord): boolean => parentOf(record) === '';

export const findCategory = (records: readonly CategoryRecord[], id: Id): CategoryRecord | undefined =>
  records.find((record) => String(record.id) === id);

/** With the category itself. */
export const siblingsOf = (records: readonly CategoryRecord[], category: CategoryRecord): CategoryRecord[] =>
  records.filter((record) => parentOf(record) === parentOf(category));

/** Their category isn't in the list. */
export const orphansOf = (records: readonly CategoryRecord[]): CategoryRecord[] =>
  records.filter((record) => !isFirstLevel(record) && !findCategory(records, parentOf(record)));

export const childrenOf = (records: readonly CategoryRecord[], { id }: CategoryRecord): CategoryRecord[] =>
  records.filter((record) => parentOf(record) === String(id));

const placeOf = (parent: string, code: string): string => JSON.stringify([parent, code]);

/** The places in the order's own order: each category directly followed by its subcategories. */
function placesOf({ categories, subcategories }: CategoryOrder): string[] {
  return categories.flatMap(({ code }) => [
    placeOf('', String(code)),
    ...subcategories
      .filter((sub) => String(sub.category_code) === String(code))
      .map((sub) => placeOf(String(code), String(sub.code))),
  ]);
}

const placeOfRecord = (record: CategoryRecord): string | null => {
  const key = legacyKeyOf(record);
  return key && placeOf(key.parent, key.code);
};

/** Each category of the list stands for exactly one of the order's, below the right parent. Only then can it be sorted. */
export function isMapped(records: readonly CategoryRecord[], order: CategoryOrder | null): boolean {
  if (!order?.version) return false;
  const places = placesOf(order);
  const isComplete = places.length === order.categories.length + order.subcategories.length;
  const found = new Set(records.map(placeOfRecord));
  const belongs = (record: CategoryRecord): boolean => {
    if (isFirstLevel(record)) return true;
    const parent = findCategory(records, parentOf(record));
    return parent !== undefined && legacyKeyOf(parent)?.code === legacyKeyOf(record)?.parent;
  };
  return (
    isComplete &&
    records.length === places.length &&
    found.size === places.length &&
    places.every((place) => found.has(place)) &&
    records.every(belongs)
  );
}

export function inLegacyOrder(records: readonly CategoryRecord[], order: CategoryOrder): CategoryRecord[] {
  const places = placesOf(order);
  const positions = new Map(records.map((record) => [record, places.indexOf(placeOfRecord(record) ?? '')]));
  return records.toSorted((one, other) => (positions.get(one) ?? 0) - (positions.get(other) ?? 0));
}

/** Refills the places of the category's siblings in this order; null unless it names each of them once. */
export function withSiblings(
  records: readonly CategoryRecord[],
  category: CategoryRecord,
  ids: readonly Id[],
): CategoryRecord[] | null {
  const siblings = siblingsOf(records, category);
  const ordered = new Set(ids.map((id) => findCategory(siblings, id)));
  if (ids.length !== siblings.length || ordered.size !== siblings.length || ordered.has(undefined)) return null;
  const next = ordered.values();
  return records.map((record) => (siblings.includes(record) ? (next.next().value ?? record) : record));
}

/** The category takes the place of its neighbour; null when there is none on that side. */
export function withStep(
  records: readonly CategoryRecord[],
  category: CategoryRecord,
  step: number,
): CategoryRecord[] | null {
  const ids = siblingsOf(records, category).map(({ id }) => String(id));
  const from = ids.indexOf(String(category.id));
  const to = from + step;
  if (to < 0 || to >= ids.length) return null;
  return withSiblings(records, category, ids.toSpliced(from, 1).toSpliced(to, 0, String(category.id)));
}

export function orderRequest(
  records: readonly CategoryRecord[],
  expected_version: string,
  operation_id: Id,
): CategoryOrderRequest {
  const codeOf = (record: CategoryRecord): string => legacyKeyOf(record)?.code ?? '';
  const firsts = records.filter(isFirstLevel);
  return {
    categories: firsts.map(codeOf),
    subcategories: Object.fromEntries(firsts.map((first) => [codeOf(first), childrenOf(records, first).map(codeOf)])),
    expected_version,
    operation_id,
  };
}
