import { leaseTimeIsValid } from '../../core/offline/lease-time';
import { type ScopedIdentity, services } from '../../core/services';
import { state } from '../../core/state';
import { checkout } from '../state';

/**
 * Whose till this is: an account, a database, a device and its rights. Everything that is kept belongs to them, and every
 * step that waits asks afterwards whether they are still the same.
 */

/** The last one that was authorized. */
let authorized: ScopedIdentity | null = null;

/**
 * The phone takes back an authorization as soon as it has a newer one, and then verifies that. A till is used meanwhile:
 * for it the last one counts as long as it would have anyway. Without any it can't sell, but it is still the same till.
 */
function withoutLease(present: ScopedIdentity): ScopedIdentity {
  const last = authorized;
  if (last?.account_key !== present.account_key || last.resource_id !== present.resource_id) return present;
  const lease = state.pendingLeaseVerification?.isCurrent() ? last.offline_lease : null;
  if (lease && window.LumatraOffline?.leaseTimeIsValid(lease)) return last;
  return { ...last, lease_valid: false, lease_id: '', offline_lease: null };
}

export function currentCheckoutScope(): ScopedIdentity {
  const present = services.currentScopedIdentity();
  if (!present.lease_valid) return withoutLease(present);
  authorized = present;
  return present;
}

const identityOf = ({ account_key, resource_id, device_id, permission_version }: ScopedIdentity): string[] => [
  account_key,
  resource_id,
  device_id,
  permission_version,
];

/** A renewed authorization with the same rights leaves it as it is. */
export const scopeIdentityKey = (scope = currentCheckoutScope()): string => identityOf(scope).join('|');

export const hasAuthorizedDatabaseScope = (scope = currentCheckoutScope()): boolean =>
  scope.lease_valid &&
  identityOf(scope).every(Boolean) &&
  scope.lease_id !== '' &&
  scope.permissions.includes('checkout_sale');

/** An authorization that counts again as soon as the clock is right. */
export function isClockBehind(): boolean {
  const lease = authorized?.offline_lease;
  const latestKnown = Number(window.lumatraOfflineTrustedTimeFloorMs) || 0;
  return !leaseTimeIsValid(lease) && leaseTimeIsValid(lease, latestKnown);
}

/** Why nobody can be paid here, for a till that isn't authorized. */
export function unauthorizedText(): string {
  return isClockBehind()
    ? '这台设备的时间慢了，没有收款。请先把时间校准，再结账。'
    : '收银授权已失效，没有收款。请重新连接门店数据库后再结账。';
}

/** Where the order of these is kept on this device. */
export const cartStorageKey = (scope = currentCheckoutScope()): string =>
  `varnoCheckoutCart:v1:${identityOf(scope).map(encodeURIComponent).join(':')}`;

/** Take it before the first wait. */
export const checkoutScopeToken = (): string =>
  [
    scopeIdentityKey(),
    currentCheckoutScope().lease_id,
    window.NativeIdentity?.generation ?? 0,
    checkout.scopeGeneration ?? 0,
  ].join(':');

/** Call it after every wait. Whoever catches its failure says nothing. */
export function assertCheckoutScope(token: string): void {
  if (token !== checkoutScopeToken()) throw abortedStep();
}

export const abortedStep = (): Error => new DOMException('账号、商品数据库或设备已变化，这一步已停止', 'AbortError');

/** True when the till now belongs to others. What they had in the cart is still kept for them. */
export function resetStateForCurrentScope(): boolean {
  const scope = currentCheckoutScope();
  const key = scopeIdentityKey(scope);
  if (key === checkout.activeScopeKey) return false;
  checkout.cart.clear();
  checkout.products.clear();
  Object.assign(checkout, {
    activeScopeKey: key,
    activeCartKey: cartStorageKey(scope),
    scopeGeneration: (checkout.scopeGeneration ?? 0) + 1,
    syncing: false,
    selectedId: '',
    catalog: null,
    liveAvailable: null,
    searchResults: [],
    codeResults: [],
    receiptRows: [],
    shiftContext: null,
    paymentPolicy: null,
    paymentPolicyError: '',
    paymentPolicyWarning: '',
    legacyScopeAccepted: false,
  } satisfies Partial<typeof checkout>);
  return true;
}
