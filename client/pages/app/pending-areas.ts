/*
 * Calls one function from the pending module of each of fifteen areas, one after another and
 * without waiting for anything. Nothing is passed in and no result is used, so what those
 * functions set up stays with them, and this list only decides that they run. A call that throws
 * ends the run there, and the areas below it get no pending answer. A further area needs both its
 * import and its call here.
 */
import { provideBackupPending } from '../../backup/pending';
import { publishCalendarPending } from '../../calendar/pending';
import { provideCashierPending } from '../../cashier/pending';
import { provideCatalogPending } from '../../catalog/pending';
import { publishCheckoutPending } from '../../checkout/pending';
import { publishLabelPrintPending } from '../../label-print/pending';
import { providePaymentNoticesPending } from '../../payment-notices/pending';
import { providePayrollPending } from '../../payroll/pending';
import { providePromotionsPending } from '../../promotions/pending';
import { providePurchasePending } from '../../purchase/pending';
import { provideReleasePending } from '../../release/pending';
import { provideSalesPending } from '../../sales/pending';
import { provideSavingPending } from '../../saving/pending';
import { provideTeamPending } from '../../team/pending';
import { provideToolsPending } from '../../tools/pending';

/** Answers for areas that load later. Runs first, so that whatever exists takes its place. */
export function providePendingAreas(): void {
  provideBackupPending();
  publishCalendarPending();
  provideCashierPending();
  provideCatalogPending();
  publishCheckoutPending();
  publishLabelPrintPending();
  providePaymentNoticesPending();
  providePayrollPending();
  providePromotionsPending();
  providePurchasePending();
  provideReleasePending();
  provideSalesPending();
  provideSavingPending();
  provideTeamPending();
  provideToolsPending();
}
