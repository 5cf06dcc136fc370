import type { LinePricing } from '../../core/cart-prices/line';
import { html, type Markup, rawHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';
import { storedDecimal } from '../../ui/numbers/stored-decimal';
import type { CheckoutCartLine } from '../services';
import { formatMoney, moneyMagnitudeClass } from '../session/shown';

/** "500g", "1 KG" */
export function cartLineDetailText({ specification, unit }: Pick<CheckoutCartLine, 'specification' | 'unit'>): string {
  const size = storedDecimal(specification ?? '').trim();
  const word = (unit ?? '').trim();
  return size.toLowerCase().includes(word.toLowerCase()) ? size : size + word;
}

const hidden = (text: string): Markup => html`<span class="visually-hidden">${text}</span>`;

/** `reachable` is the one row that the tab key stops at; from there the arrows lead to the others. */
export function cartRow(
  line: CheckoutCartLine,
  pricing: LinePricing,
  { selected, reachable }: { selected: string; reachable: string },
): Markup {
  const isSelected = line.id === selected;
  const classes = ['outage-cart-item', isSelected && 'selected', moneyMagnitudeClass(pricing.total)];
  return html`<button type="button" class="${classes.filter(Boolean).join(' ')}" data-outage-item="${line.id}"
    aria-pressed="${isSelected}" tabindex="${line.id === reachable ? 0 : -1}">
    <b class="outage-line-name">${line.name}</b>
    <span class="outage-line-meta">${facts(line)}${promotionMark(pricing)}${scaleMark(line)}</span>
    <span class="outage-line-money">
      <span class="outage-line-strip"><b class="outage-line-total">${formatMoney(pricing.total)}</b></span>
      <span class="outage-line-price">${line.quantity} × ${formatMoney(line.unit_price_cents)}</span>
      ${pricing.discount > 0 && saving(pricing)}
    </span>
  </button>`;
}

function facts(line: CheckoutCartLine): Markup {
  const isManual = line.source === 'manual';
  const detail = cartLineDetailText(line);
  const code = line.barcode ? html`${hidden('条码 ')}${line.barcode}` : '无条码商品';
  return html`${isManual && html`<span class="outage-source-pill manual">手输</span>`}
    <span class="outage-line-code">${code}</span>
    ${detail && html`<b>${detail}</b>`}`;
}

function promotionMark({ applied, offer }: LinePricing): Markup | null {
  if (applied) {
    return html`<span class="outage-promotion-pill applied" title="优惠说明">${rawHtml(icon('check', 'small'))}${applied.description}</span>`;
  }
  return (
    offer && html`<span class="outage-promotion-pill pending" title="还没有达到优惠条件">${offer.description}</span>`
  );
}

const scaleMark = ({ scale_barcode, unit_price_cents }: CheckoutCartLine): Markup | null =>
  scale_barcode
    ? html`<span class="outage-source-pill scale">${rawHtml(icon('scale', 'small'))}称重
        <span class="outage-scale-code">${scale_barcode} ${formatMoney(unit_price_cents)}</span></span>`
    : null;

const saving = ({ original, discount }: LinePricing): Markup =>
  html`<span class="outage-line-saving"><s class="outage-original-money">${hidden('原价 ')}${formatMoney(original)}</s>
    <span class="outage-discount-money">${hidden('优惠 ')}−${formatMoney(discount)}</span></span>`;
