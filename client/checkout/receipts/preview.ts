/*
 * Shows the printer's own picture of a receipt in one dialog, built at the first preview and
 * reused afterwards. `preview` keeps the receipt and its scope in `shown`, and the dialog's print
 * key reads `shown` when pressed, so it prints what was previewed last, as long as account and
 * database are still the same.
 */
import { html, rawHtml, setHtml } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { icon } from '../../ui/look/icons';
import { setWorking } from '../../ui/working-button';
import type { CheckoutReceipt } from '../services';
import { build } from './print-model';
import { askPrinter, receiptScopeKey } from './printer-port';
import { send } from './printing';

/** The receipt as it will lie in the customer's hand. */

interface PreviewDialog {
  readonly element: HTMLDialogElement;
  readonly image: HTMLImageElement;
  readonly status: HTMLElement;
}

let dialog: PreviewDialog | undefined;
let shown: { readonly receipt: CheckoutReceipt; readonly scopeKey: string } | undefined;

export async function preview(receipt: CheckoutReceipt): Promise<unknown> {
  // `build` throws for a sale that doesn't add up and `askPrinter` rejects without an answer. Both
  // come before `shown` and the dialog change, so a failure leaves the earlier preview as it was.
  const answer = await askPrinter('preview', { receipt: build(receipt) });
  shown = { receipt, scopeKey: receiptScopeKey() };
  dialog ??= createDialog();
  const { element, image, status } = dialog;
  image.src = `data:image/png;base64,${answer.image}`;
  status.textContent = '';
  // When the dialog is still open from an earlier preview, only its picture and status change.
  if (!element.open) element.showModal();
  return answer;
}

function createDialog(): PreviewDialog {
  const element = document.createElement('dialog');
  element.className = 'dialog-frame outage-paper';
  element.ariaLabel = '小票预览';
  setHtml(
    element,
    html`<header class="dialog-head"><h2>小票预览</h2>
        <button class="key bare icon-only" type="button" aria-label="关闭小票预览">${rawHtml(icon('close'))}</button></header>
      <div class="outage-paper-roll"></div>
      <footer><button class="key main tall" type="button">${rawHtml(icon('print'))}打印小票</button></footer>`,
  );
  const image = new Image();
  image.alt = '小票';
  const status = document.createElement('p');
  status.role = 'status';
  element.querySelector('.outage-paper-roll')?.append(image);
  element.querySelector('footer')?.prepend(status);
  element.querySelector('header .key')?.addEventListener('click', () => element.close());
  // A click on the backdrop has the dialog itself as its target, a click on the contents an
  // element inside.
  element.addEventListener('click', ({ target }) => {
    if (target === element) element.close();
  });
  const key = element.querySelector<HTMLButtonElement>('footer .key');
  key?.addEventListener('click', () => void printShown(key, status));
  document.body.append(element);
  return { element, image, status };
}

async function printShown(key: HTMLButtonElement, status: HTMLElement): Promise<void> {
  const asked = shown;
  if (!asked) return;
  setWorking(key, true);
  status.textContent = '';
  try {
    if (asked.scopeKey !== receiptScopeKey()) throw new Error('账号或商品数据库已切换，请关闭后重新预览');
    // A real receipt goes out as a reprint, so the cashier is asked first; a sample prints without
    // that question.
    const answer = await send(asked.receipt, !asked.receipt.receipt_sample);
    // `send` gives undefined when there is no printer or the cashier declines; the status then
    // stays empty.
    if (answer !== undefined) status.textContent = '已发送，请核对纸张';
  } catch (error) {
    status.textContent = errorMessage(error);
  } finally {
    setWorking(key, false);
  }
}
