import { provide } from '../core/services';
import { bindCashierPage, loadCashiers } from './accounts/page';
import { receiveScan } from './accounts/scanned-password';
import { cashierCardSummary } from './days/copies';
import { attendance } from './queues/attendance';
import { deletions } from './queues/deletions';
import { followTypedAmounts, openingCash } from './queues/opening-cash';

/** The cashiers: who they are, who works where, and what the shop must hear of them. */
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
