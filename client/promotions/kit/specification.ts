/*
 * Joins a product's size and unit into one label, leaving no stray space where either is missing.
 */
import { storedDecimal } from '../../ui/numbers/stored-decimal';

/** "1,5 L"; empty when neither is known. */
export function specificationLabel({ specification, unit }: { specification?: unknown; unit?: string }): string {
  const size = specification === undefined || specification === null ? '' : storedDecimal(specification);
  return `${size} ${unit?.trim() ?? ''}`.trim();
}
