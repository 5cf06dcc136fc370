import type { Id } from '../../../contract/values';
import { readJson, writeJson } from '../../core/storage';

/** The order in which this device shows a shop's suppliers: their keys, the first on top. */

const storageKey = (place: string, resource: Id): string =>
  `varno-supplier-order-v1:${JSON.stringify([place, resource])}`;

export function readOrder(place: string, resource: Id): string[] {
  const stored = readJson(storageKey(place, resource));
  const keys = Array.isArray(stored) ? stored.filter((key) => typeof key === 'string') : [];
  return [...new Set(keys)];
}

/** False when the device has no room for it. */
export const writeOrder = (place: string, resource: Id, order: readonly string[]): boolean =>
  writeJson(storageKey(place, resource), order);

/** Those that nobody has placed follow as they came. */
export function inOrder<Item>(items: readonly Item[], order: readonly string[], keyOf: (item: Item) => string): Item[] {
  const places = new Map(order.map((key, place) => [key, place]));
  const placeOf = (item: Item): number => places.get(keyOf(item)) ?? order.length;
  return items.toSorted((a, b) => placeOf(a) - placeOf(b));
}

/** The keys take each other's places; whatever a search has left out stays where it is. */
export function withArranged(order: readonly string[], arranged: readonly string[]): string[] {
  const moved = new Set(arranged);
  const known = new Set(order);
  const inKnownPlaces = arranged.length - arranged.filter((key) => !known.has(key)).length;
  let next = 0;
  const places = order.map((key) => (moved.has(key) ? (arranged[next++] ?? key) : key));
  return [...places, ...arranged.slice(inKnownPlaces)];
}
