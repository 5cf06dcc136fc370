import { services } from '../../core/services';
import { openDialogs } from '../../ui/dialogs/open-dialogs';
import { isSellingWithdrawn, replacedShop } from '../session/scope';

const tills = ['outageCheckoutDialog', 'cashierEntryDialog'];

const whyShut = (): string => (isSellingWithdrawn() ? '店主已收回这个账号的收银权限，' : replacedShop());

/**
 * Closes the till of an account that the owner no longer lets sell, and that of a shop whose books nobody keeps any more,
 * whatever the cashier is doing.
 */
export function closeShutTill(): void {
  const reason = whyShut();
  if (!reason) return;
  const open = openDialogs();
  if (!open.some(({ id }) => tills.includes(id))) return;
  // What lies over the till belongs to it: the customer isn't charged any more.
  for (const dialog of open.reverse()) dialog.close();
  services.notice(`${reason}收银已关闭。还没有收款的商品没有卖出。`, true);
}
