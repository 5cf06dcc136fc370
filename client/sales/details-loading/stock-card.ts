/*
 * Builds the card for one manual change of stock. Fields may be missing, so texts such as a dash
 * or a general product word stand in for them.
 */
import type { InventoryChange } from '../../../contract/editor';
import { html, type Markup } from '../../core/dom';
import { quantity } from '../../ui/numbers/amounts';
import { salesDetailsMinuteTime } from '../session/dates';

const unknown = '未记录';

/** One change of stock that somebody made by hand. */
export function stockChangeCard(change: Partial<InventoryChange>): Markup {
  const { device_name, operator_name, barcode, changed_at, product_name, reason, delta = 0 } = change;
  // Only an increase gets a plus here: 3 becomes +3. A delta of 0, which is also what a missing
  // one counts as, has no plus and takes the decrease look below.
  const amount = `${delta > 0 ? '+' : ''}${quantity(delta, { atMost: 4 })}`;
  return html`<article class="sales-fixed-card inventory-detail-card">
    <div class="detail-base-heading inventory-detail-identity"><span>设备：${device_name || unknown}</span><span>操作人：${operator_name || unknown}</span></div>
    <div class="detail-base-meta"><span>${barcode || '—'}</span><time>${salesDetailsMinuteTime(changed_at)}</time></div>
    <div class="detail-base-body">
      <p class="inventory-detail-reason"><b>${product_name || barcode || '商品'}</b> · ${reason || '未填写'}</p>
      <strong class="${delta > 0 ? 'inventory-detail-increase' : 'inventory-detail-decrease'}">${amount}</strong>
    </div>
  </article>`;
}
