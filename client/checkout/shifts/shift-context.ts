/*
 * Asks the shop which register this till is and which shift is open, stores the answers in the
 * shared checkout state and redraws the panel. Requests can overlap, so after waiting each one
 * checks that its answer is still wanted before it changes anything. If the shop can't be reached,
 * or hasn't heard of a shift opened offline, the shift known to this device takes its place.
 */
import { checkoutPaths, type MobileRegister, type ShiftContext } from '../../../contract/checkout';
import { isAbortError } from '../../core/connection-errors';
import type { CurrencyTest } from '../../core/current';
import { $, setOptionalTextContent } from '../../core/dom';
import type { ScopedIdentity } from '../../core/identity';
import { errorMessage, errorStatus } from '../../core/requests/error';
import type { CashierEntry, CheckoutShiftContext } from '../services';
import { shiftMatchesScope } from '../session/belonging';
import { checkoutApi } from '../session/request';
import { checkoutScopeToken, currentCheckoutScope, hasAuthorizedDatabaseScope } from '../session/scope';
import { checkout } from '../state';
import { openingField, renderShiftPanel, tellShift, usualRegister } from './panel-drawing';
import { withAllSales, withUnsentSales } from './sales-here';

/** What the shop says of this till and its shift. */

const preserving = { preserveDatabaseSessionOnForbidden: true };
const always: CurrencyTest = () => true;

export async function loadMobileRegister(isWanted: CurrencyTest = always): Promise<void> {
  const token = checkoutScopeToken();
  // The token is taken before the request: an answer for a till whose scope has changed since is
  // thrown away.
  const isCurrent = (): boolean => token === checkoutScopeToken() && isWanted();
  const status = $('#outageMobileRegisterHelpStatus');
  status?.replaceChildren();
  if (status) status.hidden = true;
  try {
    const register = await checkoutApi<MobileRegister>(checkoutPaths.register, preserving);
    if (!isCurrent()) return;
    checkout.mobileRegister = register;
    renderShiftPanel();
    setOptionalTextContent('outageMobileRegisterHelpTitle', `${register.register_code}号手机收银台`);
  } catch (error) {
    if (!isCurrent() || isAbortError(error)) return;
    checkout.mobileRegister = null;
    status?.replaceChildren(`收银台连接暂不可用：${errorMessage(error)}。收款照常保存在本机。`);
    if (status) status.hidden = false;
  }
}

/**
 * The entry of the cashier signed in on this device, or null if its shift doesn't belong to the
 * given scope.
 */
async function ownEntry(scope: ScopedIdentity): Promise<CashierEntry | null> {
  const cashiers = window.VarnoCashierOffline;
  if (!cashiers || window.NativeIdentity || !hasAuthorizedDatabaseScope(scope)) return null;
  const entry = await cashiers.current(scope);
  return shiftMatchesScope(entry?.shift, scope) ? entry : null;
}

/** The shift in which this device works as far as it knows, without asking the shop's server. */
async function offlineShiftContext(scope: ScopedIdentity): Promise<CheckoutShiftContext | null> {
  const shift = (await ownEntry(scope))?.shift;
  if (!shift) return null;
  const register_code = shift.register_code || usualRegister;
  return {
    requires_open_shift: true,
    shift,
    staff: { register_code, operator_code: '', cashier_code: '' },
    local_offline: true,
  };
}

/**
 * Nobody else has counted this shift, so all its sales on this device are added, not just the
 * unsent ones.
 */
async function ownShiftContext(scope: ScopedIdentity): Promise<CheckoutShiftContext | null> {
  const context = await offlineShiftContext(scope);
  return context && withAllSales(context);
}

/**
 * Numbers the calls of loadShiftContext, so that an older answer can be told from a newer one.
 */
let readings = 0;
/** The latest one that the shop has answered. */
let answered = 0;

/** Null when nobody knows, or when the answer isn't wanted any more. */
export async function loadShiftContext(isWanted: CurrencyTest = always): Promise<CheckoutShiftContext | null> {
  const scope = currentCheckoutScope();
  const [token, revision] = [checkoutScopeToken(), checkout.shiftContextRevision ?? 0];
  readings += 1;
  const reading = readings;
  // Stale once the scope or the shift revision has changed, the caller has lost interest, or a
  // later reading was answered. Equality has to pass: after answered = reading, this check is
  // still used for the opening cash.
  const isCurrent = (): boolean =>
    token === checkoutScopeToken() &&
    isWanted() &&
    (checkout.shiftContextRevision ?? 0) === revision &&
    reading >= answered;
  const register = openingField('register_code');
  const shown = register?.value;
  const apply = (context: CheckoutShiftContext | null): CheckoutShiftContext | null => {
    // Read before drawing, which may overwrite the field; compared with what stood there when the
    // request began.
    const typed = register?.value;
    checkout.shiftContext = context;
    renderShiftPanel();
    // What the cashier has typed meanwhile stays.
    if (register && typed !== undefined && typed !== shown) register.value = typed;
    return context;
  };
  if (!scope.resource_id) return isCurrent() ? apply(null) : null;
  try {
    const path = checkoutPaths.shiftStatus + encodeURIComponent(scope.resource_id);
    const ask = (): Promise<ShiftContext> => checkoutApi<ShiftContext>(path, preserving);
    // Only a guess at the shift the shop will name; it lets unsent sales be noted before asking.
    const known = checkout.shiftContext?.shift ?? checkout.cashierEntry?.shift;
    const reply = await withUnsentSales(ask, known?.id);
    if (!isCurrent()) return null;
    // Of a shift that was opened here without a network the shop hasn't heard yet; one that it knew has been closed.
    const isUnknownToShop = !reply.shift && (await ownEntry(scope).catch(() => null))?.local_offline;
    const own = isUnknownToShop ? await ownShiftContext(scope) : null;
    // Looking up the device's own shift took time as well, so the check is repeated.
    if (!isCurrent()) return null;
    // Set only when the shop has answered; a failed reading doesn't displace an earlier one still
    // under way.
    answered = reading;
    const context = apply(own ?? reply);
    if (!reply.shift) {
      void window.VarnoCashFloat?.applyDefault(openingField('opening_cash'), scope.resource_id, isCurrent);
    }
    return context;
  } catch (error) {
    if (!isCurrent() || isAbortError(error)) return null;
    // A refusal is an answer: the device's own shift must not stand in for it.
    if ([401, 403].includes(errorStatus(error))) return apply(null);
    // If reading the device fails too, the context becomes null and the error of the request is
    // what the cashier sees.
    const own = await ownShiftContext(scope).catch(() => null);
    if (!isCurrent()) return null;
    apply(own);
    tellShift(own ? '现在没有网络，显示的是本机的收款；恢复连接后才能交班。' : errorMessage(error));
    return own;
  }
}
