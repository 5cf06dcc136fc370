import { $ } from '../../core/dom';
import { isAndroidFullCatalogMode } from '../../core/host/mode';
import { itemSearch } from './asking';

const inquiryBox = (): HTMLInputElement | null => $<HTMLInputElement>('#globalSearchInput');
const isTakingCodes = (): boolean => $('#supplierItemInlineSearch')?.hidden === false;

/** On the phone the inquiry's own box takes the codes, with a key beside it that looks for them. */
export function syncSupplierItemMode(mode: string): void {
  if (!isAndroidFullCatalogMode()) return;
  const { supplier } = itemSearch;
  const isActive = mode === 'supplier-item' && supplier !== null;
  const key = $('#supplierItemInlineSearch');
  if (key) key.hidden = !isActive;
  key?.parentElement?.classList.toggle('supplier-item-inquiry-active', isActive);
  const box = inquiryBox();
  if (!isActive || !box) return;
  // The name may be cut off; what belongs here may not
  box.placeholder = `货号 · ${supplier.name}`;
  box.inputMode = 'text';
}

/** Whoever comes back to the box has the next number of the delivery note in hand. */
export function replaceCodeOnReturn(): void {
  inquiryBox()?.addEventListener('focus', () => {
    // The phone puts its own caret after the tap.
    requestAnimationFrame(() => isTakingCodes() && document.activeElement === inquiryBox() && inquiryBox()?.select());
  });
}
