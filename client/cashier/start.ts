import { provide } from '../core/services';
import { bindCashierPage, loadCashiers } from './accounts/page';
import { receiveScan } from './accounts/scanned-password';
import { cashierCardSummary } from './days/copies';
import { attendance } from './queues/attendance';
import { deletions } from './queues/deletions';
import { followTypedAmounts, openingCash } from './queues/opening-cash';

/**
 * The cashiers: who they are, who works where, and what the shop must hear of them.
 *
 * - `accounts/` Who may work at the tills, what lies in the drawers at first, and how customers may pay
 * - `days/` What each cashier sold, counted and deleted on a day
 * - `queues/` What tills tell of their cashiers: who works there, what was deleted, the cash at the start
 */
export function start(): void {
  followTypedAmounts();
  window.VarnoCashierAttendance = attendance;
  window.VarnoCashierDeletions = deletions;
  window.VarnoCashFloat = openingCash;
  window.VarnoAdminAuthorizationPassword = { receiveScan };
  window.VarnoCashierCardSummary = cashierCardSummary;
  bindCashierPage();
  provide({ loadCashiers });
}
