/*
 * Sends the ticked products as a binding of the article number, then brings the page up to date.
 * After the request the search is set to that number and the picker emptied, the lists are read
 * again, and `leavePicker` hands control back. A failed request and a failed refresh are told
 * apart, since in the second case the binding exists.
 */
import type { SkuBindingRequest, SkuBound } from '../../../contract/price-lists';
import { purchasePaths } from '../../../contract/purchase';
import { connectionErrorText } from '../../core/connection-errors';
import { $ } from '../../core/dom';
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { setWorking } from '../../ui/working-button';
import { searchBindingsFor } from './list';
import { chosenBarcodes, emptyPicker, leavePicker, targetSku, updateSelectedProductCount } from './picker';

function requestOf(sku: string, barcodes: string[]): SkuBindingRequest {
  // `chosenBarcodes` follows the list, so the primary one is the topmost ticked product, whichever
  // was ticked first. Null names no primary.
  const isFirstPrimary = $<HTMLInputElement>('#bindingFirstPrimary')?.checked ?? false;
  return { supplier_key: sku, barcodes, primary_barcode: isFirstPrimary ? (barcodes[0] ?? null) : null };
}

/** The chosen products are what the wholesaler sells under the number in the picker. */
export async function saveSkuBinding(): Promise<void> {
  // Both are read before anything is awaited, since `emptyPicker` clears them later.
  const sku = targetSku();
  const barcodes = chosenBarcodes();
  if (!sku) return services.notice('请填写供应商的内部 COD / SKU', true);
  if (barcodes.length === 0) return services.notice('请先勾选店里的商品', true);
  const button = $<HTMLButtonElement>('#bindingBulkAddButton');
  const label = button?.textContent ?? '';
  setWorking(button, true);
  if (button) button.textContent = '正在绑定…';
  try {
    const { bound_count } = await services.api<SkuBound>(purchasePaths.skuBindings, {
      method: 'POST',
      json: requestOf(sku, barcodes),
    });
    // Only sets the search; `showBound` does the loading, and so shows the new binding.
    searchBindingsFor(sku);
    emptyPicker();
    await showBound(`已绑定 ${bound_count} 个 EAN`);
  } catch (error) {
    // Failures to refresh are caught in `showBound`, so a saved binding isn't reported here as
    // failed.
    showFailure(error);
  } finally {
    setWorking(button, false);
    if (button) button.textContent = label;
    // Must follow `setWorking`: with the picker emptied the button has to be disabled again, while
    // after a failure the ticks are still there and it can be pressed.
    updateSelectedProductCount();
  }
}

async function showBound(news: string): Promise<void> {
  reloadOtherPages();
  try {
    if (state.selectedPdf) await services.loadSelectedPdf();
    await services.loadSkuBindings();
    services.notice(news);
  } catch (error) {
    services.notice(`${news}，但列表没有刷新：${connectionErrorText(error)}`, true);
  }
  // Runs after a failed refresh too, because the binding was made. It comes last, so the callback
  // finds the lists as they were read again.
  leavePicker();
}

/** Nobody sees them now, and they are read again when they are opened: the next article needn't wait for them. */
function reloadOtherPages(): void {
  services.loadDashboard().catch(() => {});
  if (state.selectedRun) services.loadResults().catch(() => {});
}
