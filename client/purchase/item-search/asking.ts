import type { SupplierRecord } from '../../../contract/suppliers';
import type { Id } from '../../../contract/values';
import { $ } from '../../core/dom';
import type { CurrencyTest } from '../../core/services';

export const itemDialog = (): HTMLDialogElement | null => $<HTMLDialogElement>('#supplierItemSearchDialog');

interface ItemSearchState {
  /** Raised by every request, and by whatever puts an end to one. */
  request: number;
  supplier: SupplierRecord | null;
  /** Whoever was chosen before; a delivery note has many numbers of one supplier. */
  lastSupplier: SupplierRecord | null;
  /** The database of the suppliers on screen; empty before the first answer. */
  resource: Id;
}

export const itemSearch: ItemSearchState = { request: 0, supplier: null, lastSupplier: null, resource: '' };

export const switchedDatabase = '商品数据库已经切换，请关闭后重新选择供应商。';

/** Its answer counts until something else is asked or chosen. */
export function beginRequest(): CurrencyTest {
  itemSearch.request += 1;
  const { request } = itemSearch;
  return () => itemSearch.request === request;
}

export function forgetRequests(): void {
  itemSearch.request += 1;
}
