import type { SupplierRecord } from '../../../contract/suppliers';
import type { Id } from '../../../contract/values';
import { type CurrencyTest, holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';

export const itemDialog = (): HTMLDialogElement | null => $<HTMLDialogElement>('#supplierItemSearchDialog');

/** Who can be chosen, and what the chosen one sells: whoever asks the one while the other is on its way wants both. */
type Question = 'suppliers' | 'items';

interface ItemSearchState {
  /** Each raised by every request, and by whatever puts an end to one. */
  readonly requests: Record<Question, number>;
  supplier: SupplierRecord | null;
  /** Whoever was chosen before; a delivery note has many numbers of one supplier. */
  lastSupplier: SupplierRecord | null;
  /** The database of the suppliers on screen; empty before the first answer. */
  resource: Id;
}

export const itemSearch: ItemSearchState = {
  requests: { suppliers: 0, items: 0 },
  supplier: null,
  lastSupplier: null,
  resource: '',
};

export const switchedDatabase = '商品数据库已经切换，请关闭后重新选择供应商。';

/** Its answer counts until the same is asked anew, or something else is chosen. */
export function beginRequest(question: Question): CurrencyTest {
  forgetRequests(question);
  return holdCurrent(() => itemSearch.requests[question]);
}

export function forgetRequests(...questions: readonly Question[]): void {
  for (const question of questions) itemSearch.requests[question] += 1;
}
