/*
 * Disables the pager's two keys and its number field together, or sets them anew from the total,
 * page and page size of a reply.
 */
import type { SalesDocuments } from '../../../contract/sales';
import { $, setOptionalTextContent } from '../../core/dom';
import { salesCount } from '../session/amounts';

const key = (name: 'Prev' | 'Next'): HTMLButtonElement | null => $<HTMLButtonElement>(`#salesDocuments${name}`);
const pageInput = (): HTMLInputElement | null => $<HTMLInputElement>('#salesDocumentsPageInput');

export function closePages(): void {
  for (const control of [key('Prev'), key('Next'), pageInput()]) if (control) control.disabled = true;
}

export function showPages({ total = 0, page, page_size: size = 20 }: SalesDocuments): void {
  // At 20 a page, 41 receipts make 3 pages; none at all still count as 1, which locks the field
  // and, on page 1, both keys.
  const last = Math.max(1, Math.ceil(total / size));
  const input = pageInput();
  if (input) Object.assign(input, { max: String(last), value: String(page), disabled: last <= 1 });
  setOptionalTextContent('salesDocumentsPageTotal', `/ ${salesCount(last)} 页 · ${salesCount(total)} 张`);
  const [previous, next] = [key('Prev'), key('Next')];
  if (previous) previous.disabled = page <= 1;
  if (next) next.disabled = page >= last;
}
