import type { Cents } from '../../../contract/values';
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import type { DialogOptions } from '../../ui/services';
import { barcodeLookupCandidates, findCatalogProduct } from '../lookup/codes';
import type { PaymentValidation } from '../services';
import { formatMoney } from '../session/shown';

/**
 * A scanner as slow as a person may write an article's code where a payment is typed, and its Enter confirms that. What
 * nobody hands over is asked once more.
 */

const largestNote: Cents = 20_000_00;
/** Nobody hands over so much too much, and no drawer holds it. */
export const mostSurplus = 10 * largestNote;
/** A shorter code may be an amount as well. */
const shortestBarcode = 8;

/** The article's name; empty when the shop has none under this code. */
function articleOf(code: string): string {
  if (code.length < shortestBarcode || !/^\d+$/.test(code)) return '';
  return findCatalogProduct(barcodeLookupCandidates(code)).product?.name ?? '';
}

/** What the cashier is asked; null for an everyday payment. */
export function doubtAbout(payment: PaymentValidation): DialogOptions | null {
  if (!payment.valid || payment.difference < 0) return null;
  const { cash, difference, payments } = payment;
  const customer = payments.find(({ method }) => method === 'fiado')?.customer_ref ?? '';
  const article = articleOf(customer);
  if (article) {
    return {
      title: `赊账给“${customer}”？`,
      message: `这是商品“${article}”的条码，可能是误扫进来的。请核对顾客姓名或编号。`,
    };
  }
  if (difference <= mostSurplus && !(difference > 0 && articleOf(String(cash / 100)))) return null;
  return {
    title: `收到现金 ${formatMoney(cash)}？`,
    message: `要找零 ${formatMoney(difference)}。可能是商品条码误扫成了金额，请核对。`,
  };
}

/** False when the cashier goes back to the amounts, or they are gone meanwhile. */
export async function isMeant(doubt: DialogOptions): Promise<boolean> {
  const question = { icon: '款', confirmText: '没错，确认收款', cancelText: '返回修改', focusCancel: true, ...doubt };
  return (await services.showVarnoConfirm(question)) && $('#outagePaymentDialog[open]') !== null;
}
