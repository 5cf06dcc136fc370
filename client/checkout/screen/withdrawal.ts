import { services } from '../../core/services';
import { openDialogs } from '../../ui/dialogs/open-dialogs';
import { isSellingWithdrawn } from '../session/scope';

const tills = ['outageCheckoutDialog', 'cashierEntryDialog'];

/** Closes the till of an account that the owner no longer lets sell, whatever the cashier is doing. */
export function closeWithdrawnTill(): void {
  if (!isSellingWithdrawn()) return;
  const open = openDialogs();
  if (!open.some(({ id }) => tills.includes(id))) return;
  // What lies over the till belongs to it: the customer isn't charged any more.
  for (const dialog of open.reverse()) dialog.close();
  services.notice('店主已收回这个账号的收银权限，收银已关闭。还没有收款的商品没有卖出。', true);
}
