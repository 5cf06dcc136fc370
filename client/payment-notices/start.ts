import { startAccount } from './account/start';
import { startConsole } from './console/start';
import { startFeed } from './feed/start';
import { startPaymentFilters } from './filters/start';
import { startMovementPage } from './movement-page/start';
import { startTimeRange } from './period/times';
import { startPhoneList } from './phone-list/start';
import { startSpeech } from './speech/start';
import { startTotals } from './totals/start';

/** Payments to the shop's Mercado Pago accounts: shown, said aloud, and what is left of them. */
export function start(): void {
  // What the console calls stands before it: it may read the payments at once
  startSpeech();
  startAccount();
  startFeed();
  startTimeRange();
  startPaymentFilters();
  startMovementPage();
  startTotals();
  startPhoneList();
  startConsole();
}
