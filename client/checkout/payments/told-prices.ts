import { cartTotals } from '../../core/cart-prices/cart';
import { renderCart } from '../cart/drawing';
import { formatMoney } from '../session/shown';
import { checkout } from '../state';

/**
 * An offer may begin or end while the customer looks for his money. Then the order is drawn anew; answers what he has to
 * be told, or nothing when the price on the screen holds.
 */
export function followPrices(moment = new Date()): string {
  const told = checkout.shownTotals;
  const { total, quantity } = cartTotals([...checkout.cart.values()], moment);
  if (told.total === total && told.quantity === quantity) return '';
  renderCart(moment);
  if (told.quantity !== quantity) return '';
  return `优惠刚刚变化，应收从 ${formatMoney(told.total)} 变为 ${formatMoney(total)}。请先告诉顾客，再确认收款。`;
}
