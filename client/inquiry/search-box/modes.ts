/*
 * Keeps the chosen way of searching in state.inquirySearchMode and brings the mode buttons and the
 * search box in line with it. Changes go through setInquirySearchMode, which turns an unknown or
 * unavailable mode into barcodes before it touches anything. restoreInquirySearchMode works out
 * what to come back to, from storage or on the desktop from the state, and hands it to that same
 * function. categoryKeywordSearchContext reads the resulting mode together with the chosen
 * categories.
 */
import { isAndroidFullCatalogMode, isWindowsFullCatalogMode } from '../../core/host/mode';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { readText, writeText } from '../../core/storage';
import type { InquirySearchMode } from '../services';
import { hide, inquirySearchInput } from './box';
import { readAndroidInquirySearchMethods } from './methods';

/** How the text in the search box is meant. */

const modeKey = 'varno-inquiry-search-mode-v1';

const prompts: Readonly<Record<InquirySearchMode, string>> = {
  barcode: '输入完整商品条码',
  keyword: '输入商品名称、品牌或规格',
  internal: '输入商品内部码',
  sales: '输入关键词，查近30天销量',
  similar: '输入价格联动码',
  'supplier-item': '输入供方货号',
};
const windowsPrompts: Partial<typeof prompts> = { barcode: '输入商品条码', keyword: '输入关键词，可用空格分开' };

/**
 * Built from the keys of the prompts, so a mode added there passes the check below without a
 * second list to keep.
 */
const inquirySearchModes: ReadonlySet<string> = new Set(Object.keys(prompts));

function isInquirySearchMode(mode: unknown): mode is InquirySearchMode {
  return typeof mode === 'string' && inquirySearchModes.has(mode);
}

export function inquirySearchMode(): InquirySearchMode {
  return state.inquirySearchMode ?? 'barcode';
}

/**
 * supplier-item needs the Android full catalogue, internal needs that or the Windows one, and the
 * other four modes are offered everywhere.
 */
function isOffered(mode: InquirySearchMode): boolean {
  if (mode === 'supplier-item') return isAndroidFullCatalogMode();
  return mode !== 'internal' || isWindowsFullCatalogMode() || isAndroidFullCatalogMode();
}

function markModeControls(mode: InquirySearchMode): void {
  for (const mark of document.querySelectorAll('[data-inquiry-search-mode]')) {
    const isActive = mark.getAttribute('data-inquiry-search-mode') === mode;
    mark.classList.toggle('is-active', isActive);
    (mark.closest('button') ?? mark).setAttribute('aria-pressed', String(isActive));
  }
}

function forgetScannedCode(): void {
  hide('#cameraStatus');
  state.scanSearchPending = false;
}

interface ModeOptions {
  focus?: boolean;
  persist?: boolean;
  resetCategory?: boolean;
}

/** Switches the mode, or to barcodes where the host doesn't offer it. Answers the search box in use. */
export function setInquirySearchMode(
  wanted: unknown,
  { focus = true, persist = true, resetCategory = false }: ModeOptions = {},
): HTMLInputElement | null {
  const mode = isInquirySearchMode(wanted) && isOffered(wanted) ? wanted : 'barcode';
  if (isAndroidFullCatalogMode() && (resetCategory || mode !== 'keyword')) services.resetAndroidInquirySearchCategory();
  state.inquirySearchMode = mode;
  if (mode !== 'barcode') forgetScannedCode();
  markModeControls(mode);
  // supplier-item is not stored, so the mode stored before it, say keyword, is what the next
  // restore reads.
  if (persist && !isWindowsFullCatalogMode() && mode !== 'supplier-item') writeText(modeKey, mode);
  const input = inquirySearchInput();
  if (input) {
    input.placeholder = (isWindowsFullCatalogMode() && windowsPrompts[mode]) || prompts[mode];
    input.inputMode = mode === 'barcode' ? 'numeric' : 'text';
  }
  window.VarnoSupplierItemSearch?.syncMode(mode);
  if (focus && input) {
    input.focus({ preventScroll: true });
    input.select();
  }
  return input;
}

/** The phone's user chooses the ways to search: one without a key of its own isn't brought back. */
function amongChosenMethods(mode: string): string {
  const { selected } = readAndroidInquirySearchMethods();
  if (selected.some((method) => method === mode)) return mode;
  // The user's own order decides: with sales, internal and keyword selected, a stored similar
  // becomes internal, the first of the three plain ways found. With none of them selected it is
  // barcode.
  return selected.find((method) => ['keyword', 'barcode', 'internal'].includes(method)) ?? 'barcode';
}

export function restoreInquirySearchMode(): HTMLInputElement | null {
  // The desktop remembers nothing: it begins with barcodes and stays with what was chosen since.
  let mode = isWindowsFullCatalogMode() ? inquirySearchMode() : readText(modeKey) || 'barcode';
  if (isAndroidFullCatalogMode()) mode = amongChosenMethods(mode);
  // Nothing is written here, so a mode that had to be replaced for now doesn't overwrite the
  // stored choice.
  return setInquirySearchMode(mode, { focus: false, persist: false });
}

/** What a search by category and keyword depends on. */
export function categoryKeywordSearchContext(): { active: boolean; key: string } {
  if (!isAndroidFullCatalogMode()) return { active: false, key: '' };
  const { marketPrimaryCategory: primary, marketSecondaryCategory: secondary } = state;
  const mode = inquirySearchMode();
  // The key changes with the catalogue scope, either category or the mode, so two equal keys mean
  // the same conditions. A category without a code is told apart by its name.
  return {
    active: primary !== null && mode === 'keyword',
    key: JSON.stringify([
      services.androidCatalogScope(),
      primary?.code || primary?.name || '',
      secondary?.code || secondary?.name || '',
      mode,
    ]),
  };
}
