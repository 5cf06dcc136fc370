import { checkoutPaths, type MobileRegister, type ShiftContext } from '../../../contract/checkout';
import { isAbortError } from '../../core/connection-errors';
import { $, setOptionalTextContent } from '../../core/dom';
import { errorMessage, errorStatus } from '../../core/requests/error';
import type { CurrencyTest, ScopedIdentity } from '../../core/services';
import type { CheckoutShiftContext } from '../services';
import { shiftMatchesScope } from '../session/belonging';
import { checkoutApi } from '../session/request';
import { checkoutScopeToken, currentCheckoutScope, hasAuthorizedDatabaseScope } from '../session/scope';
import { checkout } from '../state';
import { openingField, renderShiftPanel, tellShift, usualRegister } from './panel-drawing';

/** What the shop says of this till and its shift. */

const preserving = { preserveDatabaseSessionOnForbidden: true };
const always: CurrencyTest = () => true;

export async function loadMobileRegister(isWanted: CurrencyTest = always): Promise<void> {
  const token = checkoutScopeToken();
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

/** The shift that was opened on this device without the shop's server. */
export async function offlineShiftContext(scope: ScopedIdentity): Promise<CheckoutShiftContext | null> {
  const cashiers = window.VarnoCashierOffline;
  if (!cashiers || window.NativeIdentity || !hasAuthorizedDatabaseScope(scope)) return null;
  const shift = (await cashiers.current(scope))?.shift;
  if (!shift || !shiftMatchesScope(shift, scope)) return null;
  const register_code = shift.register_code || usualRegister;
  return {
    requires_open_shift: true,
    shift,
    staff: { register_code, operator_code: '', cashier_code: '' },
    local_offline: true,
  };
}

/** Null when nobody knows, or when the answer isn't wanted any more. */
export async function loadShiftContext(isWanted: CurrencyTest = always): Promise<CheckoutShiftContext | null> {
  const scope = currentCheckoutScope();
  const [token, revision] = [checkoutScopeToken(), checkout.shiftContextRevision ?? 0];
  const isCurrent = (): boolean =>
    token === checkoutScopeToken() && isWanted() && (checkout.shiftContextRevision ?? 0) === revision;
  const register = openingField('register_code');
  const shown = register?.value;
  const apply = (context: CheckoutShiftContext | null): CheckoutShiftContext | null => {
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
    const reply = await checkoutApi<ShiftContext>(path, preserving);
    if (!isCurrent()) return null;
    const own = await offlineShiftContext(scope);
    if (!isCurrent()) return null;
    const isUnknownToShop = !reply.shift && own?.shift && checkout.cashierEntry?.local_offline;
    const context = apply(isUnknownToShop ? own : reply);
    if (!reply.shift) {
      void window.VarnoCashFloat?.applyDefault(openingField('opening_cash'), scope.resource_id, isCurrent);
    }
    return context;
  } catch (error) {
    if (!isCurrent() || isAbortError(error)) return null;
    if ([401, 403].includes(errorStatus(error))) return apply(null);
    const own = await offlineShiftContext(scope).catch(() => null);
    if (!isCurrent()) return null;
    apply(own);
    tellShift(own ? '现在没有网络，显示的是本机开的班次；恢复连接后更新合计。' : errorMessage(error));
    return own;
  }
}
