import { $ } from '../../core/dom';
import { page } from '../workbench-state/page';
import { isSelected, selectedCount } from '../workbench-state/selection';

export const wrongCopies = '每件张数请输入1至100。';

/** A whole number from 1 to 100, or null. */
export function readCopies(text: string): number | null {
  const copies = /^\d{1,3}$/.test(text.trim()) ? Number(text) : 0;
  return copies >= 1 && copies <= 100 ? copies : null;
}

/** What every product gets that has no number of its own; null while the field holds something else. */
export const copiesForAll = (): number | null => readCopies($<HTMLInputElement>('#lpCopies')?.value ?? '');

export const copiesOf = (barcode: string): number | null =>
  page.products.overrides.get(barcode)?.copies ?? copiesForAll();

/** Of all chosen products; null while some of them aren't loaded, or a number is missing. */
export function labelTotal(): number | null {
  const chosen = new Set(page.products.rows.map(({ barcode }) => barcode).filter(isSelected));
  if (chosen.size !== selectedCount()) return null;
  const copies = [...chosen].map(copiesOf);
  return copies.includes(null) ? null : copies.reduce<number>((total, count) => total + (count ?? 0), 0);
}
