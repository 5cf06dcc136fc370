/*
 * Puts a row with two keys, preview and reprint, into a receipt's detail dialog. A press first
 * asks `isCurrent`, then completes the receipt with `withPesoValues` and hands it to `preview` or
 * `send`. What fails on the way is caught in `paperKey` and shown through `report`.
 */
import type { CurrencyTest } from '../../core/current';
import { errorMessage } from '../../core/requests/error';
import { setWorking } from '../../ui/working-button';
import type { CheckoutReceipt } from '../services';
import { preview } from './preview';
import { hasReceiptPrinter } from './printer-port';
import { report, send } from './printing';
import { withPesoValues } from './stored-details';

const rowClass = 'outage-receipt-paper-keys';

/** A sale that was printed once can be looked at and printed again. */
export function mountDetail(
  dialog: HTMLDialogElement,
  receipt: CheckoutReceipt,
  isCurrent: CurrencyTest = () => true,
): void {
  if (!hasReceiptPrinter()) return;
  // A dialog mounted again loses its old row first, so the keys don't double and work on the
  // receipt given last.
  dialog.querySelector(`.${rowClass}`)?.remove();
  const keyFor = (label: string, work: (complete: CheckoutReceipt) => Promise<unknown>): HTMLButtonElement =>
    paperKey(label, () => {
      // Thrown inside `work`, which `paperKey` calls within its try, so it ends as a message like
      // a failed print.
      if (!isCurrent()) throw new Error('账号或商品数据库已切换，请重新打开这张单据');
      return work(withPesoValues(receipt));
    });
  const row = document.createElement('div');
  row.className = rowClass;
  row.append(
    keyFor('预览小票', preview),
    keyFor('补打小票', (complete) => send(complete, true)),
  );
  const footer = dialog.querySelector(':scope > footer');
  if (footer) footer.before(row);
  else dialog.append(row);
}

/** Can't be pressed again while it works, and says what went wrong. */
export function paperKey(label: string, work: () => Promise<unknown>): HTMLButtonElement {
  const key = document.createElement('button');
  key.type = 'button';
  key.className = 'key';
  key.textContent = label;
  key.addEventListener('click', async () => {
    setWorking(key, true);
    try {
      await work();
    } catch (error) {
      report(errorMessage(error), true);
    } finally {
      // Runs after a failure too, so the cashier can try again.
      setWorking(key, false);
    }
  });
  return key;
}
