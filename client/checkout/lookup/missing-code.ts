/*
 * Tells the cashier that a code has no product, through one shared task in the checkout state.
 * Lookups that fail while it is current get the same promise, and it takes itself out of the state
 * when the dialog is done.
 */
import { $ } from '../../core/dom';
import { nextTurn } from '../../core/next-turn';
import { shouldTryLiveDatabase } from '../catalogue/status';
import { setMessage } from '../session/message';
import { checkoutScopeToken } from '../session/scope';
import { checkout } from '../state';
import type { LookupOptions } from './barcode';

/** One at a time: who scans the same code twice reads it once. */
export function showMissingBarcodeAlert(
  code: string,
  { signal, isCurrent = () => true }: Pick<LookupOptions, 'signal' | 'isCurrent'> = {},
): Promise<void> {
  const running = checkout.missingBarcodeAlertTask;
  // An alert on the screen is joined even if its scope has changed; one not yet shown is joined
  // only while it is still current, otherwise a new task replaces it.
  if (running?.promise && (running.isShown || running.isCurrent?.())) return running.promise;
  const token = checkoutScopeToken();
  const task: NonNullable<typeof checkout.missingBarcodeAlertTask> = {
    isCurrent: () =>
      token === checkoutScopeToken() &&
      signal?.aborted !== true &&
      isCurrent() &&
      $('#outageCheckoutDialog[open]') !== null,
  };
  checkout.missingBarcodeAlertTask = task;
  task.promise = show(code, task);
  return task.promise;
}

const online = '商品资料正在后台更新，请稍后再扫一次。还是没有时，请先在商品管理里建立这件商品。';
const offline = '现在没有网络，请先用“无条码商品”按价格收款，联网后再更新商品资料。';

async function show(code: string, task: NonNullable<typeof checkout.missingBarcodeAlertTask>): Promise<void> {
  // A replaced task is no longer current, so its dialog doesn't open after the wait.
  const isCurrent = (): boolean => checkout.missingBarcodeAlertTask === task && task.isCurrent?.() === true;
  const message = `没有找到条码 ${code} 的商品。\n${shouldTryLiveDatabase() ? online : offline}`;
  await nextTurn();
  try {
    if (!isCurrent()) return;
    task.isShown = true;
    await window.LumatraDialog?.alert({
      icon: '!',
      title: '这件商品没有加入',
      message,
      confirmText: '知道了',
      isCurrent,
    });
  } catch (error) {
    if (isCurrent()) setMessage(error instanceof Error ? error.message : message, 'error');
  } finally {
    // A newer task may stand here by now, and clearing that would let a second alert open beside
    // it.
    if (checkout.missingBarcodeAlertTask === task) checkout.missingBarcodeAlertTask = null;
  }
}
