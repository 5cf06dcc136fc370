import { cartPricing, cartTotals } from '../../core/cart-prices/cart';
import { $ } from '../../core/dom';
import { prefersReducedMotion } from '../../ui/motion/preference';
import { renderMoney, writeOnce } from '../session/shown';
import { checkout } from '../state';
import { noteFaultyOffer, tellFaultyOffers } from './faulty-offers';
import { saveCartSoon } from './kept-order';
import { drawRows, markRows } from './rows';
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
  const written = drawRows(list, [...pricing].reverse());
  markRows(list, marks);
  if (hadFocus) rowOf(checkout.selectedId)?.focus({ preventScroll: true });

  writeOnce($('#outageTotalQuantity'), String(totals.quantity));
  renderMoney($('#outageTotalDiscount'), totals.discount, totals.discount > 0 ? '-' : '');
  renderMoney($('#outageTotalAmount'), totals.total);
  fitCartText(list, written);
  enableKeys();
  saveCartSoon();
  tellFaultyOffers();
}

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
  const list = listElement();
  if (list) markRows(list, { selected: id, reachable: id });
  enableKeys();
}

/** Newest first, as they stand on the page. */
const shownIds = (): string[] => [...checkout.cart.keys()].reverse();

/** The lines below and above the one that was deleted last, for whoever goes on from there. */
let besideDeleted: readonly (string | undefined)[] = [];

/** Call it while the line is still in the order. */
export function keepPlaceOf(id = ''): void {
  const ids = shownIds();
  const place = ids.indexOf(id);
  besideDeleted = [ids[place + 1], ids[place - 1]];
}

/** The line above or below the selected one, or the one that was deleted; answers its row. */
export function selectNeighbour(step: 1 | -1): HTMLElement | null {
  const ids = shownIds();
  const place = ids.indexOf(checkout.selectedId);
  const beside = step === 1 ? besideDeleted : besideDeleted.toReversed();
  const id = place < 0 ? (beside.find((one) => checkout.cart.has(one ?? '')) ?? ids[0]) : ids[place + step];
  if (id === undefined) return null;
  selectCartLine(id);
  const row = rowOf(id);
  row?.scrollIntoView({ block: 'nearest' });
  return row;
}

/** The newest line stands at the top. */
export function revealCartLine(id: string): void {
  requestAnimationFrame(() => {
    const list = listElement();
    if (!list?.scrollTop || !rowOf(id)) return;
    list.scrollTo({ top: 0, behavior: prefersReducedMotion() ? 'instant' : 'smooth' });
  });
}
