/*
 * Builds the markup of one sold line as a card, either in the list of details or within a receipt.
 * `detailCard` puts together heading, product, prices, saving and the extra fields chosen in the
 * settings; `place` decides which of them appear. Parts that don't apply come out as `false` and
 * leave nothing in the markup. Nothing is read or changed here.
 */
import type { SalesDetailLine } from '../../../contract/sales';
import { html, type Markup } from '../../core/dom';
import { salesDetailValue } from '../detail-fields/fields';
import { isManual } from '../receipt-cards/card';
import { salesDetailsNumber } from '../receipt-cards/stats';
import type { SalesDetailExtras } from '../services';
import { salesDetailsMoney } from '../session/amounts';
import { salesDetailsMinuteTime } from '../session/dates';
import { nameOf, specificationOf, unitPriceOf } from './line-texts';

interface CardPlace {
  /**
   * In a receipt the heading is left out, while barcode and saving are added.
   */
  readonly isReceipt: boolean;
  /** Of the line in the reply. */
  readonly index: number;
  /** What the line's register is called. */
  readonly register: string;
}

/**
 * An empty name becomes a dash, so the label is never bare.
 */
export const registerText = (register: string): string => `收银台：${register || '—'}`;

/**
 * The button carries the line's index in the reply, by which the line can be found again. It is
 * disabled where the line has no receipt number, as there is nothing to open.
 */
function heading(line: SalesDetailLine, { index, register }: CardPlace): Markup {
  const place = registerText(register);
  const cashier = `收银员：${line.operator_name || '未记录'}`;
  return html`<div class="detail-base-heading">
      <span class="detail-register-label" title="${place}" data-detail-fit>${place}</span>
      <span title="${cashier}" data-detail-fit>${cashier}</span>
      <button class="key dense detail-open-receipt" type="button" data-detail-receipt="${index}"${!line.receipt_no && html` disabled`}>查看单据 ›</button>
    </div>
    <div class="detail-base-meta"><span>${isManual(line) ? '手动输入' : line.barcode || '—'}</span><time>${salesDetailsMinuteTime(line.sold_at)}</time></div>`;
}

/**
 * For receipts, where no heading tells the barcode. Goods entered by hand are named as such even
 * if the line has a barcode.
 */
const receiptMark = (line: SalesDetailLine): string => (isManual(line) ? '手动输入 · 无条码商品' : line.barcode || '—');

/**
 * The caller gives name, register and place, and gets a card marked with `record_id`, by which it
 * can be found in the page.
 */
export function detailCard(line: SalesDetailLine, extras: SalesDetailExtras, place: CardPlace): Markup {
  const { name, note } = nameOf(line);
  // Only an explicit `true` makes a gift; a missing value doesn't.
  const isGift = line.is_gift === true;
  const specification = html`<span class="detail-specification">规格：${specificationOf(line)}</span>`;
  return html`<article class="sales-fixed-card ${isGift && 'detail-recorded-gift'}" data-detail-record="${line.record_id}" style="--detail-content-font: ${extras.fontSize}px">
    ${!place.isReceipt && heading(line, place)}
    <div class="detail-base-body">
      <div class="detail-base-product">
        <h3><span class="detail-product-name" title="${note}">${name}</span>${isGift && html`<span class="detail-gift-badge">赠品</span>`}</h3>
        ${place.isReceipt ? html`<p class="detail-spec-line"><span>${receiptMark(line)}</span>${specification}</p>` : specification}
      </div>
      <div class="detail-base-prices">
        <strong data-detail-fit>${salesDetailsMoney(line.amount)}</strong>
        <span data-detail-fit>${salesDetailsNumber(line.quantity)} × ${salesDetailsMoney(unitPriceOf(line))}</span>
      </div>
    </div>
    ${place.isReceipt && savingOf(line)}
    ${extraFields(line, extras)}
  </article>`;
}

/** Who bought two and got three finds three on one line, and less money. */
const savingOf = ({ promotion_snapshot: offer, discount_amount: saved }: SalesDetailLine): Markup | false =>
  offer !== null &&
  Number(saved) > 0 &&
  html`<p class="detail-offer-saving">${offer.description || '优惠'} · 已省 <b>${salesDetailsMoney(saved)}</b></p>`;

/** Two fields share a row, as in the settings; where one of them is hidden the other takes it all. */
function extraFields(line: SalesDetailLine, { fields }: SalesDetailExtras): Markup | false {
  // Counts only rows that show something, so a pair with both fields hidden leaves no empty row.
  let row = 0;
  // Pairs go by place in the full list, hidden fields included. Of a, b, c, d with b hidden, a
  // takes row 1 alone, and c and d share row 2; c never moves up beside a.
  const cells = fields.flatMap((_, start) => {
    // Odd places return nothing, as the field before them has already taken them along.
    const pair = start % 2 === 0 ? fields.slice(start, start + 2).filter(({ visible }) => visible) : [];
    if (pair.length > 0) row += 1;
    return pair.map(({ key }, index) => {
      const { label, text, source } = salesDetailValue(line, key);
      // `1 / -1` spans from the first grid line to the last, whichever of the two fields is left.
      const column = pair.length === 1 ? '1 / -1' : index + 1;
      return html`<div style="grid-row: ${row}; grid-column: ${column}" title="${source}"><span>${label}</span><b data-detail-extra="${key}">${text}</b></div>`;
    });
  });
  // Without a visible field there is no empty box under the card.
  return cells.length > 0 && html`<div class="detail-extras">${cells}</div>`;
}
