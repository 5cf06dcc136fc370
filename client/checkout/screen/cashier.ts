import type { Cents, Id } from '../../../contract/values';
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { syncPendingReceipts } from '../ledger/sync';
import type { CashierEntry } from '../services';
import { isPaymentBusy } from '../session/busy';
import { returnToEntry } from '../session/entry-field';
import { onSignInNeeded, type SignInNeed } from '../session/new-sign-in';
import { checkoutApi } from '../session/request';
import { currentCheckoutScope, hasAuthorizedDatabaseScope, holdTill } from '../session/scope';
import { enterShift } from '../shifts/changing';
import { loadShiftContext } from '../shifts/shift-context';
import { checkout } from '../state';

/** Who stands at the till: asked when it opens, and again when the shop no longer knows. */

/** Null as well when the till belongs to others by then. */
export async function askForCashier(former: { formerCash?: Cents } = {}): Promise<CashierEntry | null> {
  const isSameTill = holdTill();
  const entry = await window.VarnoCashierEntry?.open({ api: checkoutApi, scope: currentCheckoutScope, ...former });
  return entry && isSameTill() && hasAuthorizedDatabaseScope() ? entry : null;
}

export function welcome(entry: CashierEntry): void {
  enterShift(entry);
  window.VarnoCashierEntry?.paint(entry);
}

/** Who doesn't want to isn't asked at each of his sales. */
let askedAnew: Id | undefined;

/** At a till that is open, with the customer's order on the screen. */
async function signInAnew(need: SignInNeed): Promise<void> {
  const before = checkout.cashierEntry;
  if (!before || (before.entry_id === askedAnew && need !== 'pressed')) return;
  const context = await loadShiftContext();
  const isLost = need !== 'perhaps' || before.shift.status === 'open';
  if (!context || context.shift || !isLost || !$('#outageCheckoutDialog[open]') || isPaymentBusy()) return;
  askedAnew = before.entry_id;
  if (need !== 'pressed') services.notice('店里的数据恢复过，请收银员重新登录，收款才能入账、计入本班。', true);
  const entry = await askForCashier({ formerCash: before.opening_cash_cents });
  if (entry) welcome(entry);
  returnToEntry();
  await syncPendingReceipts();
  await loadShiftContext();
}

export function bindNewSignIn(): void {
  // Whoever sends sales hears again that it's needed.
  onSignInNeeded((need) => void signInAnew(need).catch(() => {}));
}
