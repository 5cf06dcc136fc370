import { isBarcode } from '../../core/values/barcode';
import type { PurchaseProductEdit } from '../services';

/** Which rows lead into the product editor. */

/** What rows without a product of this shop may be called. */
const unmatched: ReadonlySet<string> = new Set(['', '—', '未匹配']);

export const editableBarcode: PurchaseProductEdit['editableBarcode'] = ({ match_barcode, database_name }) => {
  const barcode = String(match_barcode ?? '').trim();
  return isBarcode(barcode) && !unmatched.has(String(database_name ?? '').trim()) ? barcode : '';
};

export const barcodeOf = (row: HTMLElement | null | undefined): string => {
  const barcode = row?.dataset.purchaseProductBarcode ?? '';
  return isBarcode(barcode) ? barcode : '';
};

export const nameCell = (row: Element | null | undefined): HTMLElement | null =>
  row?.querySelector<HTMLElement>('[data-purchase-column="database_name"]') ?? null;

/** Lets the names of the shop's own products be reached and pressed; `hint` says how. */
export function markEditable(rows: readonly HTMLElement[], hint: string): void {
  for (const row of rows) {
    const cell = nameCell(row);
    if (!cell) continue;
    const isEditable = barcodeOf(row) !== '';
    cell.classList.toggle('purchase-product-editable', isEditable);
    cell.title = isEditable ? `${cell.textContent.trim()}\n${hint}` : '尚未匹配本店商品，暂不能编辑';
    if (isEditable) {
      cell.tabIndex = 0;
      cell.role = 'button';
    } else {
      cell.removeAttribute('tabindex');
      cell.removeAttribute('role');
    }
  }
}
