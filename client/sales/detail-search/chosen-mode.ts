import { $ } from '../../core/dom';
import { detailSearchMethods } from './methods';

/** How the details are searched; empty until somebody has chosen it, then the text itself decides. */

const modeField = (): HTMLInputElement | null => $<HTMLInputElement>('#salesDetailsSearchMode');

export const chosenSearchMode = (): string => modeField()?.value ?? '';

export function clearSearchMode(): void {
  const field = modeField();
  if (field) field.value = '';
  showPrompt('');
}

function showPrompt(mode: string): void {
  const search = $<HTMLInputElement>('#salesDetailsProductSearch');
  const label = detailSearchMethods.find(({ key }) => key === mode)?.label;
  const wanted = mode === 'keyword' ? '商品名称、品牌或规格' : (label ?? '条码或商品名称');
  if (search) search.placeholder = `输入${wanted}`;
}

export function markChosenSearchKey(keys: Iterable<HTMLElement>): void {
  for (const key of keys) key.classList.toggle('active', key.dataset.detailSearchMode === chosenSearchMode());
}

export function chooseSearchMode(wanted: string): void {
  // What was scanned is a barcode.
  const mode = wanted === 'scan' ? 'barcode' : wanted;
  const field = modeField();
  if (field) {
    field.value = mode;
    field.dispatchEvent(new Event('change', { bubbles: true }));
  }
  markChosenSearchKey(document.querySelectorAll<HTMLElement>('[data-detail-search-mode]'));
  showPrompt(mode);
}

/** Where no key was pressed, the text itself says whether it is a barcode or a name; what else was chosen stays. */
export function followSearchText(): void {
  const text = $<HTMLInputElement>('#salesDetailsProductSearch')?.value.replace(/\s/g, '');
  const fitting = text && /^\d+$/.test(text) ? 'barcode' : 'keyword';
  const other = fitting === 'barcode' ? 'keyword' : 'barcode';
  if (text && chosenSearchMode() === other) chooseSearchMode(fitting);
}

export function addDetailSearch(query: URLSearchParams, text: string): boolean {
  const mode = chosenSearchMode();
  if (!mode) return false;
  query.set('search_mode', mode);
  query.set(mode === 'barcode' ? 'barcode' : 'product_name', text);
  return true;
}
