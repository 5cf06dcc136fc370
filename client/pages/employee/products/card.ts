import type { StaffProduct } from '../../../../contract/staff-page';
import { $ } from '../../../core/dom';
import { money } from '../../../ui/numbers/amounts';

/** The product whose price the person wants to know. */

const productCard = (): HTMLElement | null => $('#staffProduct');

/** The product on the card; empty without one. */
export const shownBarcode = (): string => productCard()?.dataset.barcode ?? '';

function details({ barcode, specification, unit, stock }: StaffProduct): string {
  const content = window.VarnoStoredDecimal?.(specification || null) ?? specification;
  const parts = [barcode, [content, unit].filter(Boolean).join(' ')];
  if (stock !== undefined) parts.push(`库存 ${window.VarnoStoredDecimal?.(stock) ?? stock}`);
  return parts.filter(Boolean).join(' · ');
}

export function showStaffProduct(product: StaffProduct): void {
  const card = productCard();
  if (!card) return;
  card.dataset.barcode = product.barcode;
  $('#staffProductName')?.replaceChildren(product.name);
  $('#staffProductPrice')?.replaceChildren(money(product.retail_price));
  $('#staffProductDetails')?.replaceChildren(details(product));
  card.hidden = false;
  markOutdated(false);
}

/** Its price must not be taken for that of the code that was read last. */
export function markOutdated(isOutdated: boolean): void {
  productCard()?.classList.toggle('outdated', isOutdated);
}

export function emptyProducts(): void {
  const card = productCard();
  if (card) {
    card.hidden = true;
    delete card.dataset.barcode;
  }
  for (const id of ['staffProductName', 'staffProductPrice', 'staffProductDetails', 'staffFound']) {
    $(`#${id}`)?.replaceChildren();
  }
  for (const id of ['staffLookup', 'staffSearch']) $<HTMLFormElement>(`#${id}`)?.reset();
}
