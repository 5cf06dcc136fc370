import type { SupplierRecord } from '../../../contract/suppliers';
import { $ } from '../../core/dom';
import { isAndroidFullCatalogMode } from '../../core/host/mode';
import { provide } from '../../core/services';
import { forgetRequests, itemDialog, itemSearch } from './asking';
import { replaceCodeOnReturn, syncSupplierItemMode } from './inquiry-box';
import { findAllItems } from './items';
import { clearItemResults, startItemResults } from './results';
import { emptySupplierList, startSupplierList } from './supplier-list';

/** The numbers on a delivery note are the supplier's own: they lead to the shop's products. */
export function start(): void {
  const readSuppliers = startSupplierList({ choose, typing: () => showChosen(null) });
  startItemResults();
  replaceCodeOnReturn();
  $('#supplierItemSearchClose')?.addEventListener('click', () => itemDialog()?.close());
  provide({ openSupplierItemSearch: () => open(readSuppliers) });
  window.VarnoSupplierItemSearch = {
    selected: () => itemSearch.supplier,
    search: findAllItems,
    clear,
    syncMode: syncSupplierItemMode,
  };
}

const forgetAll = (): void => forgetRequests('suppliers', 'items');

async function open(readSuppliers: () => Promise<void>): Promise<void> {
  const dialog = itemDialog();
  if (!dialog || dialog.open) return;
  const isPhone = isAndroidFullCatalogMode();
  dialog.classList.toggle('supplier-item-picker-only', isPhone);
  const title = $('#supplierItemSearchTitle');
  if (title) title.textContent = isPhone ? '选择供应商' : '供方货号查询';
  for (const box of dialog.querySelectorAll('input')) box.value = '';
  // The phone's inquiry goes on with its supplier when nobody else is chosen
  if (!isPhone) showChosen(null);
  // What was asked before it closed. The browser tells of a closing too late: by then this one may be reading.
  forgetAll();
  dialog.showModal();
  // On the phone the keyboard would cover the list
  if (!isPhone) $('#supplierItemSupplierQuery')?.focus();
  await readSuppliers();
}

function showChosen(supplier: SupplierRecord | null): void {
  itemSearch.supplier = supplier;
  const line = $('#supplierItemSelected');
  if (line) {
    line.textContent = supplier ? `已选供应商：${supplier.code} ${supplier.name}` : '尚未选择供应商';
    line.classList.toggle('is-selected', supplier !== null);
  }
  clearItemResults();
}

function choose(supplier: SupplierRecord): void {
  forgetAll();
  showChosen(supplier);
  itemSearch.lastSupplier = supplier;
  if (!isAndroidFullCatalogMode()) {
    $('#supplierItemNumberQuery')?.focus();
    return;
  }
  itemDialog()?.close();
  const box = $<HTMLInputElement>('#globalSearchInput');
  if (box) box.value = '';
  document.dispatchEvent(new CustomEvent('varno-supplier-inquiry-choice'));
  box?.focus({ preventScroll: true });
}

/** The inquiry has turned to another database. */
function clear(): void {
  forgetAll();
  Object.assign(itemSearch, { supplier: null, resource: '' });
  if (itemDialog()?.open && isAndroidFullCatalogMode()) emptySupplierList('商品数据库已切换，请重新打开选择');
  syncSupplierItemMode('barcode');
}
