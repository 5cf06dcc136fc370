import { startAccount } from './account/start';
import { startConsole } from './console/start';
import { startFeed } from './feed/start';
import { startPaymentFilters } from './filters/start';
import { startMovementPage } from './movement-page/start';
import { startTimeRange } from './period/times';
import { startPhoneList } from './phone-list/start';
import { startSpeech } from './speech/start';
import { startTotals } from './totals/start';

/**
 * Payments to the shop's Mercado Pago accounts: shown, said aloud, and what is left of them.
 *
 * - `console/` The page of payments: reading it, and what runs while it is open
 * - `console-state/` What its parts share: whose payments, how current, and what each way to pay is called
 * - `feed/` Has somebody just paid?
 * - `speech/` Saying it aloud, once in the whole shop
 * - `totals/` How much came in and went out, and by which way?
 * - `views/` Those sums and the payments, as they stand on the page
 * - `phone-list/` The payments as a phone lists them
 * - `query-bar/` Which payments: of which days and account, and paid how?
 * - `period/` Any minute to any minute, where whole days are too much
 * - `filters/` On the phone: several ways to pay, sources or results at once
 * - `movement/` One payment: who paid, how, and did it go through?
 * - `movement-money/` What is left of it after fees and taxes, and when can it be spent?
 * - `movement-page/` One payment over the whole of the phone's screen
 * - `account/` Connecting the shop's Mercado Pago account, and comparing it with the till
 */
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
