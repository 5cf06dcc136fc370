/*
 * Turns one cart line and its pricing into the markup of a row. `rowFacts` copies what is shown
 * out of both into one flat record, and `cartRow` builds the markup from that record alone,
 * leaving the product's identity, the offer, the scale label and the saving to small helpers. A
 * helper with nothing to show gives null or an empty value in place of markup.
 */
import type { Cents } from '../../../contract/values';
import type { LinePricing } from '../../core/cart-prices/line';
import { html, type Markup, rawHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';
import { storedDecimal } from '../../ui/numbers/stored-decimal';
import type { CheckoutCartLine } from '../services';
import { formatMoney } from '../session/shown';

/** "500g", "1 KG" */
export function cartLineDetailText({ specification, unit }: Pick<CheckoutCartLine, 'specification' | 'unit'>): string {
  const size = storedDecimal(specification ?? '').trim();
  const word = (unit ?? '').trim();
  // Case is ignored, so "1 KG" with "kg" stays "1 KG", while "500" with "g" becomes "500g". An
  // empty unit is contained in any text and adds nothing.
  return size.toLowerCase().includes(word.toLowerCase()) ? size : size + word;
}

const hidden = (text: string): Markup => html`<span class="visually-hidden">${text}</span>`;

/** All that a row shows: whatever isn't among it can't be drawn, so a row with the same facts still holds. */
export interface RowFacts extends ShownLine {
  original: Cents;
  total: Cents;
  discount: Cents;
  applied: string | undefined;
  /**
   * Drawn only while `applied` is undefined, as an offer whose condition isn't met yet.
   */
  offer: string | undefined;
}

type ShownLine = Pick<
  CheckoutCartLine,
  'name' | 'barcode' | 'specification' | 'unit' | 'source' | 'scale_barcode' | 'quantity' | 'unit_price_cents'
>;

/**
 * Keep the values flat and the fields in one fixed order: rows.ts compares two records value by
 * value, by their place, and a nested object would count as different after each pricing.
 */
export const rowFacts = (line: CheckoutCartLine, pricing: LinePricing): RowFacts => ({
  name: line.name,
  barcode: line.barcode,
  specification: line.specification,
  unit: line.unit,
  source: line.source,
  scale_barcode: line.scale_barcode,
  quantity: line.quantity,
  unit_price_cents: line.unit_price_cents,
  original: pricing.original,
  total: pricing.total,
  discount: pricing.discount,
  applied: pricing.applied?.description,
  offer: pricing.offer?.description,
});

export const cartRow = (facts: RowFacts): Markup =>
  html`<b class="outage-line-name">${facts.name}</b>
    <span class="outage-line-meta">${identity(facts)}${promotionMark(facts)}${scaleMark(facts)}</span>
    <span class="outage-line-money">
      <span class="outage-line-strip"><b class="outage-line-total">${formatMoney(facts.total)}</b></span>
      <span class="outage-line-price">${facts.quantity} × ${formatMoney(facts.unit_price_cents)}</span>
      ${facts.discount > 0 && saving(facts)}
    </span>`;

function identity(facts: RowFacts): Markup {
  const isManual = facts.source === 'manual';
  const detail = cartLineDetailText(facts);
  const code = facts.barcode ? html`${hidden('条码 ')}${facts.barcode}` : '无条码商品';
  return html`${isManual && html`<span class="outage-source-pill manual">手输</span>`}
    <span class="outage-line-code">${code}</span>
    ${detail && html`<b>${detail}</b>`}`;
}

/**
 * An applied offer hides a pending one. The checks are for undefined, so an empty description
 * still gives a pill.
 */
function promotionMark({ applied, offer }: RowFacts): Markup | null {
  if (applied !== undefined) {
    return html`<span class="outage-promotion-pill applied" title="优惠说明">${rawHtml(icon('check', 'small'))}${applied}</span>`;
  }
  if (offer === undefined) return null;
  return html`<span class="outage-promotion-pill pending" title="还没有达到优惠条件">${offer}</span>`;
}

const scaleMark = ({ scale_barcode, unit_price_cents }: RowFacts): Markup | null =>
  scale_barcode
    ? html`<span class="outage-source-pill scale">${rawHtml(icon('scale', 'small'))}称重
        <span class="outage-scale-code">${scale_barcode} ${formatMoney(unit_price_cents)}</span></span>`
    : null;

/**
 * The minus sign is written here, so `discount` must be positive; `cartRow` asks for this part
 * only when it is above 0.
 */
const saving = ({ original, discount }: RowFacts): Markup =>
  html`<span class="outage-line-saving"><s class="outage-original-money">${hidden('原价 ')}${formatMoney(original)}</s>
    <span class="outage-discount-money">${hidden('优惠 ')}−${formatMoney(discount)}</span></span>`;
