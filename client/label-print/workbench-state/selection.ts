import { page } from './page';

export function isSelected(barcode: string): boolean {
  const { allSelected, excluded, selected } = page.products;
  return allSelected ? !excluded.has(barcode) : selected.has(barcode);
}

/** Products that get a label; with all of them chosen, also those that a narrow window hasn't loaded. */
export function selectedCount(): number {
  const { allSelected, excluded, selected, result } = page.products;
  return allSelected ? Math.max(0, (result?.total ?? 0) - excluded.size) : selected.size;
}
