import { $ } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { state } from '../../core/state';
import { readText } from '../../core/storage';
import { forgetChosenRange, promptWord, setPosSalesReadState, tellSalesStatus } from '../sales-figures/figures';
import { resetPosRecentSales } from './recent-panel';

/** On the phone the user may have switched off that sales are read by themselves. */

export const salesPolicyKey = 'varno-product-sales-query-v1';

const controls = ['#posSalesRange', '#posSalesStartDate', '#posSalesEndDate', '#queryPosSales'];

export function posProductSalesEnabled(): boolean {
  const handheld = window.VarnoSunmiHandheld;
  if (handheld?.querySales) return handheld.querySales();
  return !isAndroidApp() || readText(salesPolicyKey) !== 'false';
}

/** Answers whether sales are read by themselves. */
export function syncPosProductSalesPolicy(): boolean {
  const isAutomatic = posProductSalesEnabled();
  state.posSalesAutomatic = isAutomatic;
  for (const control of controls) $(control)?.removeAttribute('disabled');
  if (!isAutomatic) waitForUser();
  return isAutomatic;
}

function waitForUser(): void {
  closeRangeMenu();
  state.posSalesRequestId += 1;
  state.posSalesController?.abort();
  Object.assign(state, { posSalesController: null, posSalesManualRequest: null, posSalesLoadedBarcode: null });
  resetPosRecentSales();
  forgetChosenRange();
  setPosSalesReadState(promptWord);
  tellSalesStatus('自动查询销量已关闭，点一下销量再查询');
}

/** The phone's layout has a menu of its own for the ranges. */
function closeRangeMenu(): void {
  const menu = $('#androidSalesRangeMenu');
  if (!menu) return;
  menu.hidden = true;
  menu.parentElement?.querySelector('[aria-expanded]')?.setAttribute('aria-expanded', 'false');
}

/** True when only the user may start a read; the controls then say so. */
export function salesWaitForUser(): boolean {
  if (posProductSalesEnabled()) return false;
  if (state.posSalesAutomatic !== false) syncPosProductSalesPolicy();
  return true;
}
