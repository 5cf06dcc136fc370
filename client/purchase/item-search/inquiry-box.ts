import { $ } from '../../core/dom';
import { isAndroidFullCatalogMode } from '../../core/host/mode';
import { itemSearch } from './asking';

/** On the phone the inquiry's own box takes the codes, with a key beside it that looks for them. */
export function syncSupplierItemMode(mode: string): void {
  if (!isAndroidFullCatalogMode()) return;
  const { supplier } = itemSearch;
  const isActive = mode === 'supplier-item' && supplier !== null;
  const key = $('#supplierItemInlineSearch');
  if (key) key.hidden = !isActive;
  key?.parentElement?.classList.toggle('supplier-item-inquiry-active', isActive);
  const box = $<HTMLInputElement>('#globalSearchInput');
  if (!isActive || !box) return;
  box.placeholder = `${supplier.name} 的货号`;
  box.inputMode = 'text';
}
