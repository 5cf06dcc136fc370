import { provide } from '../core/services';
import { startConsole } from './console/start';
import { startFeed } from './feed/start';
import { startPaymentFilters } from './filters/start';
import { startMovementPage } from './movement-page/start';
import { startTimeRange } from './period/times';
import { startPhoneList } from './phone-list/start';
import { startTotals } from './totals/start';

/** Payments to the shop's Mercado Pago accounts: shown, said aloud, and what is left of them. */
export function start(): void {
  // Until speech/ and account/ stand: M3 takes each line away that its start replaces.
  provide({
    loadNoticeSettings: () => {},
    hasSavedAnnouncements: () => false,
    announcePayment: () => {},
    stopAnnouncements: () => {},
    renderNoticeSettings: () => {},
    syncOfficialRecords: async () => {},
    renderReconcileView: () => {},
    forgetReconcileResults: () => {},
    updateMiniWindow: () => {},
    closeMiniWindow: () => {},
  });
  // What the console calls stands before it: it may read the payments at once
  startFeed();
  startTimeRange();
  startPaymentFilters();
  startMovementPage();
  startTotals();
  startPhoneList();
  startConsole();
}
