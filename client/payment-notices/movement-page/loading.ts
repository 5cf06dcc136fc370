import type { MPPaymentRecord } from '../../../contract/payment-notices';
import { html, type Markup } from '../../core/dom';
import { currentScope } from '../console-state/place';
import { listItem } from '../movement/drawing';
import { statusText } from '../movement/status';
import { exactMoney, isAmount } from '../movement-money/amounts';
import type { MPDetailOptions } from '../published';

/** What stands where the movement will, while it is read. */

const blocks = (...names: string[]): Markup =>
  html`${names.map((name) => html`<span class="bone mp-sk-block mp-sk-${name}" data-skeleton-block></span>`)}`;
const row = html`<div class="mp-sk-row">${blocks('label', 'value')}</div>`;

const skeleton = html`<section class="mp-detail-skeleton" aria-hidden="true"><div class="mp-sk-summary">${[row, row, row]}</div><div class="mp-sk-divider"></div><div class="mp-sk-total">${row}</div>${blocks('date')}<div class="mp-sk-section">${blocks('heading')}<div class="mp-sk-account">${blocks('circle')}<div>${blocks('name', 'caption')}</div></div></div><div class="mp-sk-section mp-sk-facts">${blocks('heading', 'fact', 'heading', 'fact')}</div></section>`;

/** The words are for those who can't see the bones. */
export const loadingView = (text: string): Markup =>
  html`<p class="mp-detail-loading visually-hidden" role="status">${text}</p>${skeleton}`;

/** The row of the list that was tapped, unless it belongs to another shop by now. */
function rowOf(merchantId: string, id: string, { preview, previewScope }: MPDetailOptions): MPPaymentRecord | null {
  const scope = currentScope();
  const isAsked =
    preview &&
    scope &&
    scope === previewScope &&
    String(preview.id) === id &&
    String(preview.merchant_id) === merchantId;
  return isAsked && isAmount(preview.amount_minor) && /^[A-Z]{3}$/.test(preview.currency) ? preview : null;
}

/** While no name is known: the bar above says the same to those who see it. */
export const plainHeading = html`<h1 class="visually-hidden" id="mpTransactionTitle" tabindex="-1">交易详情</h1>`;

/** Begins with what the list knew already, so that nobody wonders whether he tapped the right one. */
export function phoneLoadingView(merchantId: string, id: string, options: MPDetailOptions): Markup {
  const known = rowOf(merchantId, id, options);
  const item = known && listItem(known);
  if (!known || !item) return html`${plainHeading}${loadingView('正在读取交易详情…')}`;
  const amount = exactMoney(known.amount_minor, known.currency);
  return html`<div class="mp-detail-heading"><h1 id="mpTransactionTitle" tabindex="-1">${item.title}</h1></div><div class="mp-detail-preview visually-hidden" role="group" aria-label="列表中的资料"><span>列表金额</span> <strong class="mp-detail-preview-amount">${amount}</strong><p class="mp-detail-preview-status">状态：${statusText(known, item)}</p></div>${loadingView('正在核对最新交易详情…')}`;
}
