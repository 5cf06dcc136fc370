import { batchPriceWorkspace as inquiry } from '../../core/bridge/batch-price';
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';
import type { InquirySearchMode } from '../../inquiry/services';
import { batch } from '../batch-changes-state/workspace';

/** The workspace searches with the inquiry's own box and shows what it finds in its table; both go back as they were. */

interface BorrowedInput {
  readonly input: HTMLInputElement;
  readonly value: string;
  readonly placeholder: string;
  readonly inputMode: string;
}

interface BorrowedInquiry {
  readonly storeId: string;
  readonly mode: InquirySearchMode;
  readonly inputs: readonly BorrowedInput[];
  /** What the table lists and how. */
  readonly list: Pick<
    typeof state,
    | 'marketSort'
    | 'marketSelectedBarcode'
    | 'marketSearchQuery'
    | 'marketSearchMode'
    | 'marketPrimaryCategory'
    | 'marketSecondaryCategory'
  >;
  readonly scrolled: { readonly table: readonly [left: number, top: number]; readonly page: number };
}

let borrowed: BorrowedInquiry | null = null;

const table = (): HTMLElement | null => $('.market-table-wrap');

export function borrowInquiry(): void {
  const { marketSort, marketSelectedBarcode, marketSearchQuery, marketSearchMode } = state;
  const { marketPrimaryCategory, marketSecondaryCategory } = state;
  const box = table();
  borrowed = {
    storeId: inquiry.storeId(),
    mode: inquiry.searchMode(),
    inputs: [...document.querySelectorAll<HTMLInputElement>('#windowsInquiryInput, #globalSearchInput')].map(
      (input) => ({ input, value: input.value, placeholder: input.placeholder, inputMode: input.inputMode }),
    ),
    list: {
      marketSort,
      marketSelectedBarcode,
      marketSearchQuery,
      marketSearchMode,
      marketPrimaryCategory,
      marketSecondaryCategory,
    },
    scrolled: { table: [box?.scrollLeft ?? 0, box?.scrollTop ?? 0], page: scrollY },
  };
  // Its rows are marked and its columns named by these.
  Object.assign(state, { marketSelectedBarcode: null, marketSearchMode: 'keyword' });
  window.VarnoInquiryMatchCount?.hide();
  if (box) $('.batch-workspace-list')?.append(box);
}

/** Called once the workspace is closed: the inquiry draws its own rows again. */
export function giveInquiryBack(): void {
  if (!borrowed) return;
  const { storeId, mode, inputs, list, scrolled } = borrowed;
  borrowed = null;
  // In another store or database the inquiry has begun anew.
  const isSameShop = storeId === inquiry.storeId() && batch.contextKey === inquiry.contextKey();
  if (isSameShop) {
    Object.assign(state, list);
    services.saveProductCategorySelection();
  }
  // After the category, which some ways to search would clear together with the list.
  inquiry.setSearchMode(mode);
  for (const { input, value, placeholder, inputMode } of inputs)
    Object.assign(input, { value, placeholder, inputMode });
  const box = table();
  if (box) $('#batchPriceWorkspace')?.after(box);
  inquiry.restoreTable();
  if (!isSameShop) return;
  const [left, top] = scrolled.table;
  box?.scrollTo({ left, top, behavior: 'instant' });
  window.scrollTo({ left: scrollX, top: scrolled.page, behavior: 'instant' });
}
