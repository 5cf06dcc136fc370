/*
 * Brings receipts to the printer one after another and reports how it went. `send` refuses while
 * `printing` is set; a saved sale comes through `afterSaved`, waits in `printInTurn` and then uses
 * `send` too. `print` builds and checks before it asks the cashier or the printer anything.
 */
import type { Id } from '../../../contract/values';
import { setOptionalTextContent } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import type { CheckoutReceipt } from '../services';
import { build } from './print-model';
import { askPrinter, hasReceiptPrinter, receiptScopeKey } from './printer-port';

/** One receipt at a time goes to the paper, and none twice without a question. */

let printing: Promise<unknown> | null = null;
/**
 * An id stays here even when its print fails, so a sale is tried by itself only once until the
 * page is loaded again.
 */
const printedByItself = new Set<Id>();

/** Also shown beside the keys that try the printer. */
export function report(text: string, isError = false): void {
  services.notice(text, isError);
  setOptionalTextContent('checkoutReceiptStatus', text);
}

export async function send(receipt: CheckoutReceipt, reprint = false): Promise<unknown> {
  if (!hasReceiptPrinter()) return undefined;
  if (printing) throw new Error('另一张小票正在打印，请稍等再试');
  // Nothing is awaited between the check and this line, so two calls can't both get through.
  printing = print(receipt, reprint);
  try {
    return await printing;
  } finally {
    printing = null;
  }
}

async function print(receipt: CheckoutReceipt, reprint: boolean): Promise<unknown> {
  const scopeKey = receiptScopeKey();
  const model = build(receipt);
  if (model.resource_id !== String(window.lumatraOutageAccountContext?.().resource_id)) {
    throw new Error('这张小票属于另一个商品数据库，不能在这里打印');
  }
  if (reprint && !(await isReprintWanted())) return undefined;
  // The cashier may take a while to answer, and the account may have changed meanwhile.
  if (scopeKey !== receiptScopeKey()) throw new Error('账号或商品数据库已切换');
  const answer = await askPrinter('print', { receipt: model, reprint });
  report(answer?.paper_checked ? '小票已打印' : '小票已发送，请核对纸张');
  return answer;
}

async function isReprintWanted(): Promise<boolean> {
  const message = '请先核对是否已经出纸，确认后会再打印一张。';
  if (!window.LumatraDialog) return window.confirm(message);
  return window.LumatraDialog.confirm({ icon: '票', title: '再打印一张小票？', message, confirmText: '补打小票' });
}

/** The sale stands whatever becomes of its paper. */
export function afterSaved(receipt: CheckoutReceipt): void {
  const id = receipt.client_receipt_id;
  if (!hasReceiptPrinter() || printedByItself.has(id)) return;
  printedByItself.add(id);
  // Not awaited: the caller goes on at once, and a failure becomes a notice.
  printInTurn(receipt).catch((error: unknown) => {
    report(`收款已保存，小票未确认：${errorMessage(error)}。可在最近收银记录里补打。`, true);
  });
}

/** The next customer may have paid before the last one's paper is out. */
async function printInTurn(receipt: CheckoutReceipt): Promise<void> {
  // A loop, because several sales may wait for the same print: the first to go on sets `printing`
  // anew, and the others wait again.
  while (printing) await printing.catch(() => {});
  await send(receipt);
}
