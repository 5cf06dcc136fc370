import { methodColumns } from './columns';

const methodFields = new Set<string>(methodColumns.map(({ field }) => field));

/**
 * The order in which a device has kept a list's columns, with those that came later. The ways of paying came together:
 * whoever arranged his columns before gets them where they stand at first.
 */
export function paymentColumnOrder(saved: readonly string[], defaults: readonly string[]): string[] {
  if (saved.some((key) => methodFields.has(key))) return [...new Set([...saved, ...defaults])];
  const firstMethod = defaults.findIndex((key) => methodFields.has(key));
  const before = defaults.slice(0, Math.max(0, firstMethod)).filter((key) => saved.includes(key));
  const methods = defaults.filter((key) => methodFields.has(key));
  return [...new Set([...before, ...methods, ...saved, ...defaults])];
}
