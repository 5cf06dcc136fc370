import { $ } from '../../core/dom';
import { isAndroidInquiryClient, isWindowsFullCatalogMode } from '../../core/host/mode';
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

export function chosenStoreId(): string {
  return $<HTMLSelectElement>('#priceStoreSelect')?.value ?? '';
}

export function isEditorOpen(): boolean {
  return $('#posProductEditor[open]') !== null;
}

/** Newest change first. */
export const defaultInquirySort: Readonly<InquirySort> = { key: 'source_updated_at', type: 'date', direction: 'desc' };

export function dismissInquirySearchKeyboard(): void {
  inquirySearchInput()?.blur();
  if (!isAndroidInquiryClient()) return;
  try {
    window.VarnoAndroid?.hideKeyboard?.();
  } catch {
    // The keyboard stays where it is.
  }
}

export function hide(selector: string): void {
  $(selector)?.classList.add('hidden');
}
