import { $ } from '../../core/dom';
import { isAndroidInquiryClient, isWindowsFullCatalogMode } from '../../core/host/mode';
import { isPanelShown } from '../../core/navigation/shown-area';
import { lastOpenDialog } from '../../ui/dialogs/open-dialogs';
import { isPhoneLayout } from '../../ui/phone-layout';
import type { InquirySort } from '../services';

/** The page has two search boxes; a host uses one of them. */

export function inquirySearchInput(): HTMLInputElement | null {
  return $(isWindowsFullCatalogMode() ? '#windowsInquiryInput' : '#globalSearchInput');
}

export function typedQuery(): string {
  return inquirySearchInput()?.value.trim() ?? '';
}

export const withoutSpaces = (text: string): string => text.replace(/\s+/g, '');
export const withoutLeadingZeros = (code: string): string => code.replace(/^0+/, '');

/** Newest change first. */
export const defaultInquirySort: Readonly<InquirySort> = { key: 'source_updated_at', type: 'date', direction: 'desc' };
/** For pages that follow no column: in any order of ours the next one would push in above what the user has read. */
export const orderAsRead: Readonly<InquirySort> = { key: '', type: 'text', direction: 'asc' };

export function dismissInquirySearchKeyboard(): void {
  inquirySearchInput()?.blur();
  if (!isAndroidInquiryClient()) return;
  try {
    window.VarnoAndroid?.hideKeyboard?.();
  } catch {
    // The keyboard stays where it is.
  }
}

/** On a phone the cursor would bring up the keyboard. */
const keepsCursor = (): boolean => !isPhoneLayout() && !isAndroidInquiryClient();

/** The next code can be scanned or typed at once: it replaces what stands in the search box. */
export function returnCursorToSearch(): void {
  if (!keepsCursor() || !isPanelShown('priceSearch') || lastOpenDialog()) return;
  const input = inquirySearchInput();
  input?.focus({ preventScroll: true });
  input?.select();
}

/** Enter was pressed in the box. */
export function finishTyping(input: HTMLInputElement): void {
  if (keepsCursor()) input.select();
  else input.blur();
}

/** Another list begins with its first product, however far the last one was scrolled. */
export function showListFromTop(): void {
  // In the phone app the page itself scrolls, and the list looks after that.
  if (!isAndroidInquiryClient()) $('.market-table-wrap')?.scrollTo({ top: 0 });
}

export function hide(selector: string): void {
  $(selector)?.classList.add('hidden');
}
