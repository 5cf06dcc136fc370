import { services } from '../../core/services';
import { openDialogs } from '../../ui/dialogs/open-dialogs';

const tills = ['outageCheckoutDialog', 'cashierEntryDialog'];

/**
 * Closes the till of an account that the owner no longer lets sell, whatever the cashier is doing. Only an authorization
 * that says so counts: while there is none, nobody knows.
 */
export function closeWithdrawnTill(): void {
  const { lease_valid, permissions } = services.currentScopedIdentity();
  if (!lease_valid || permissions.includes('checkout_sale')) return;
  const open = openDialogs();
  if (!open.some(({ id }) => tills.includes(id))) return;
  // What lies over the till belongs to it: the customer isn't charged any more.
  for (const dialog of open.reverse()) dialog.close();
  services.notice('店主已收回这个账号的收银权限，收银已关闭。还没有收款的商品没有卖出。', true);
}
