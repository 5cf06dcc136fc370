/*
 * Turns sold lines into the markup of receipt cards. For each card `sumsOf` first reduces the line
 * to plain numbers, and the price, the original price and the explanation then work from those
 * same sums, so that they can't disagree. `receiptItemCards` brings the lines of one promotion
 * together and frames a group with its joint saving only if one of its lines was given for
 * another. Nothing here touches the page: callers get `Markup` and place it themselves.
 */
import type { SalesDetailLine } from '../../../contract/sales';
import { html, type Markup } from '../../core/dom';
import { salesDetailsMoney } from '../session/amounts';
import { giftsLast, hasGift, inPromotionGroups, savedTogether } from './groups';
import { salesDetailsNumber } from './stats';

/** A receipt's lines on a page that has no cards for the details. */

/** Their price holds for the whole quantity: there is no average to speak of. */
const quantityOffers = new Set(['quantity_discount', 'quantity_price']);
const missingName = '未命名商品';

/**
 * `satisfies` checks the words against the contract's entry sources, while the set itself stays
 * one of plain strings.
 */
const manualSources = new Set<string>(['manual', 'no_barcode'] satisfies SalesDetailLine['entry_source'][]);
/** Typed by hand, so that no product stands behind it. */
export const isManual = ({ entry_source }: SalesDetailLine): boolean => manualSources.has(entry_source);

interface Sums {
  quantity: number;
  amount: number;
  saved: number;
  unitPrice: number;
}

function sumsOf(line: SalesDetailLine): Sums {
  const [quantity, amount] = [Number(line.quantity) || 0, Number(line.amount) || 0];
  // The price for one piece comes from what was paid, after discounts: 99 for 3 gives 33. A
  // quantity of 0 can't be divided by, so the line's own `unit_price` stands in.
  const unitPrice = quantity === 0 ? Number(line.unit_price) || 0 : amount / quantity;
  return { quantity, amount, saved: Number(line.discount_amount) || 0, unitPrice };
}

const money = (amount: number, mark = ''): Markup =>
  html`<span class="${mark}" data-receipt-money>${salesDetailsMoney(amount)}</span>`;

/** "3件 · 平均 $ 33,33", else "3 × $ 33,00" */
function unitPriceOf(line: SalesDetailLine, { quantity, amount, saved, unitPrice }: Sums): Markup {
  const count = salesDetailsNumber(quantity);
  // Without a saving, or with a single piece, the division gives an ordinary price, so "quantity ×
  // price" is enough.
  const isAverage = saved > 0 && quantity > 1 && !quantityOffers.has(line.promotion_snapshot?.type ?? '');
  if (!isAverage) return html`<div>${count} × ${money(unitPrice)}</div>`;
  // Checks whether the rounded price times the quantity gives the amount again, in cents. 100 for
  // 3 rounds to 3333, and 3333 × 3 = 9999 misses 10000, so the label says 平均约; 99 for 3 gives 9900
  // exactly. The small tolerance absorbs floating-point noise.
  const isInexact = Math.abs(Math.round(unitPrice * 100) * quantity - amount * 100) > 0.001;
  return html`<div><small class="receipt-effective-label">${count}件 · ${isInexact ? '平均约' : '平均'}</small> ${money(unitPrice)}</div>`;
}

function originalPriceOf({ original_price: original }: SalesDetailLine, unitPrice: number): Markup | false {
  // `Number(null)` is 0, so without the test for null a missing price would appear as a price of
  // zero.
  const isKnown = original !== null && original !== undefined && Number.isFinite(Number(original));
  // Differences up to half a cent count as equal: 12 beside 12.004 shows nothing, 12.5 beside
  // 11.99 does.
  return isKnown && Math.abs(Number(original) - unitPrice) > 0.005 && money(Number(original), 'receipt-original');
}

function explanationOf(line: SalesDetailLine, { amount, saved }: Sums): Markup {
  const rule = line.promotion_snapshot?.description;
  return html`<details class="receipt-promotion-details"><summary>优惠说明</summary>原价 ${salesDetailsMoney(line.original_price ?? 0)}，实付 ${salesDetailsMoney(amount)}，优惠 ${salesDetailsMoney(saved)}${rule && `，${rule}`}</details>`;
}

export function receiptItemCard(line: SalesDetailLine): Markup {
  const sums = sumsOf(line);
  const { amount, saved, unitPrice } = sums;
  const isGift = line.is_gift === true;
  const specification = `${line.specification || ''}${line.unit || ''}`;
  const rule = line.promotion_snapshot?.description;
  // A gift keeps the gift look even when it also carries a saving.
  return html`<article class="receipt-product-card ${isGift ? 'receipt-gift' : saved > 0 && 'receipt-promoted'}">
    <div class="receipt-product-copy">
      <b>${line.full_product_name || line.product_name || missingName}</b>${isGift && html` <span class="receipt-gift-label">赠品</span>`}
      <p class="receipt-product-meta">${isManual(line) ? html`<span class="receipt-manual">手动输入</span>` : line.barcode || '—'}${specification && ` 规格：${specification}`}</p>
      ${rule && html`<p class="receipt-rule">${rule}</p>`}
      ${isGift && html`<p class="receipt-gift-link">随同组商品赠送</p>`}
      ${saved > 0 && explanationOf(line, sums)}
    </div>
    <div class="receipt-product-prices">
      ${money(amount, 'receipt-amount')}${unitPriceOf(line, sums)}${originalPriceOf(line, unitPrice)}
      ${saved > 0 && html`<div class="receipt-saving">优惠 ${money(saved)}</div>`}
    </div>
  </article>`;
}

export function receiptItemCards(lines: readonly SalesDetailLine[]): Markup {
  // `() => true` accepts each group, so lines of one offer move together even when no gift gives
  // them a frame.
  const groups = inPromotionGroups(lines, () => true).map((group) =>
    hasGift(group)
      ? html`<div class="receipt-promotion-group">${giftsLast(group).map(receiptItemCard)}<p class="receipt-group-saving">本组共省 <b>${salesDetailsMoney(savedTogether(group))}</b></p></div>`
      : html`${group.map(receiptItemCard)}`,
  );
  return html`${groups}`;
}
