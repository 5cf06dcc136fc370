import { cartPricing, cartTotals } from '../../core/cart-prices/cart';
import { $, html, rawHtml, setHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';
import { prefersReducedMotion } from '../../ui/motion/preference';
import { formatMoney, renderMoney } from '../session/shown';
import { checkout } from '../state';
import { noteFaultyOffer, tellFaultyOffers } from './faulty-offers';
import { saveCart } from './kept-order';
import { cartRow } from './row';
import { fitCartText } from './text-fit';

const listElement = (): HTMLElement | null => $('#outageCartList');
const rowOf = (id: string): HTMLElement | null =>
  listElement()?.querySelector(`[data-outage-item="${CSS.escape(id)}"]`) ?? null;

/** Everything is priced at one moment, so that the lines add up to the total. */
export function renderCart(moment = new Date()): void {
  const lines = [...checkout.cart.values()];
  const pricing = cartPricing(lines, moment, noteFaultyOffer);
  const totals = cartTotals(lines, moment, pricing);
  checkout.shownTotals = totals;
  const list = listElement();
  if (!list) return;

  const hadFocus = list.contains(document.activeElement);
  const selected = checkout.selectedId;
  const marks = { selected, reachable: selected || (lines.at(-1)?.id ?? '') };
  const rows = [...pricing].reverse().map(([line, price]) => cartRow(line, price, marks));
  setHtml(list, lines.length > 0 ? html`${rows}${clearControl}` : html`<p class="outage-empty">尚未添加商品</p>`);
  if (hadFocus) rowOf(checkout.selectedId)?.focus({ preventScroll: true });

  const quantity = $('#outageTotalQuantity');
  if (quantity) quantity.textContent = String(totals.quantity);
  const discount = $('#outageTotalDiscount');
  renderMoney(discount, totals.discount);
  if (discount && totals.discount > 0) discount.textContent = `-${formatMoney(totals.discount)}`;
  renderMoney($('#outageTotalAmount'), totals.total);
  fitCartText(list);
  enableKeys();
  saveCart();
  tellFaultyOffers();
}

const clearControl = html`<button type="button" class="key bare outage-clear-order" id="clearOutageOrder">${rawHtml(icon('trash', 'small'))}清空订单</button>`;

function enableKeys(): void {
  const payment = $<HTMLButtonElement>('#openOutagePayment');
  if (payment) payment.disabled = checkout.cart.size === 0;
  for (const id of ['outageDeleteItem', 'outageDecreaseItem', 'outageIncreaseItem']) {
    const key = $<HTMLButtonElement>(`#${id}`);
    if (key) key.disabled = !checkout.selectedId;
  }
}

export function selectCartLine(id: string): void {
  if (!checkout.cart.has(id) || checkout.selectedId === id) return;
  checkout.selectedId = id;
  for (const row of listElement()?.querySelectorAll<HTMLElement>('[data-outage-item]') ?? []) {
    const isSelected = row.dataset.outageItem === id;
    row.classList.toggle('selected', isSelected);
    row.ariaPressed = String(isSelected);
    row.tabIndex = isSelected ? 0 : -1;
  }
  enableKeys();
}

/** The line above or below the selected one; answers its row. */
export function selectNeighbour(step: 1 | -1): HTMLElement | null {
  const ids = [...checkout.cart.keys()].reverse();
  const place = ids.indexOf(checkout.selectedId);
  const id = place < 0 ? ids[0] : ids[place + step];
  if (id === undefined) return null;
  selectCartLine(id);
  const row = rowOf(id);
  row?.scrollIntoView({ block: 'nearest' });
  return row;
}

/** The newest line stands at the top. */
export function revealCartLine(id: string): void {
  requestAnimationFrame(() => {
    if (!rowOf(id)) return;
    listElement()?.scrollTo({ top: 0, behavior: prefersReducedMotion() ? 'instant' : 'smooth' });
  });
}
