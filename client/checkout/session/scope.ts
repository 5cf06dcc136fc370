import type { CurrencyTest } from '../../core/current';
import type { ScopedIdentity } from '../../core/identity';
import { services } from '../../core/services';
import { whyNoLease } from '../../core/sessions/lease-bookkeeping';
import { whoseIs } from '../../core/sessions/whose';
import { state } from '../../core/state';
import { isSameId } from '../../core/values/same-id';
import { checkout } from '../state';

/**
 * Whose till this is: an account, a database, a device and its rights. Everything that is kept belongs to them, and every
 * step that waits asks afterwards whether they are still the same.
 */
export const currentCheckoutScope = (): ScopedIdentity => services.currentScopedIdentity();

const tillOf = ({ account_key, resource_id, device_id }: ScopedIdentity): string[] => [
  account_key,
  resource_id,
  device_id,
];

const identityOf = (scope: ScopedIdentity): string[] => [...tillOf(scope), scope.permission_version];

/** For what was read under certain rights. A renewed authorization with the same ones leaves it as it is. */
export const scopeIdentityKey = (scope = currentCheckoutScope()): string => identityOf(scope).join('|');

/** For what the cashier does. Other rights make it no other till: only the one to sell decides whether she may go on. */
export const tillKey = (): string => tillOf(currentCheckoutScope()).join('|');

/** Take it before the first wait. False once the till belongs to others; who isn't known at the moment is nobody else. */
export function holdTill(scope = currentCheckoutScope): CurrencyTest {
  const before = tillOf(scope());
  return () => whoseIs(before, tillOf(scope())) !== 'another';
}

/** Whether the order on the screen is that of the present account, database and device. */
export const isShownTill = (): boolean => checkout.activeScopeKey.split('|').slice(0, 3).join('|') === tillKey();

export const hasAuthorizedDatabaseScope = (scope = currentCheckoutScope()): boolean =>
  scope.lease_valid &&
  identityOf(scope).every(Boolean) &&
  scope.lease_id !== '' &&
  scope.permissions.includes('checkout_sale');

/** Only an authorization that says so counts: while there is none, nobody knows. */
export const isSellingWithdrawn = ({ lease_valid, permissions } = currentCheckoutScope()): boolean =>
  lease_valid && !permissions.includes('checkout_sale');

/** Says so when the store's computer has given up the shown till's shop for another one. Each new connection asks again. */
export function replacedShop(): string {
  const [, shop] = checkout.activeScopeKey.split('|');
  const { databaseConnection: connection, databaseAccess: access } = state;
  const isConnected = connection?.mode !== 'unavailable' && isSameId(connection?.resource_id, shop);
  return (!isConnected && access?.resources.find(({ id }) => isSameId(id, shop))?.replaced) || '';
}

/** Why nobody can be paid here, for a till that isn't authorized. */
export function unauthorizedText({ account_key, resource_id } = currentCheckoutScope()): string {
  const reason = whyNoLease({ id: account_key }, { id: resource_id });
  if (reason === 'clock behind') return '这台设备的时间慢了，没有收款。请先把时间校准，再结账。';
  if (reason === 'expired') return '这台设备太久没有联网，收银授权已到期，没有收款。请联网后再结账。';
  return '收银授权已失效，没有收款。请重新连接门店数据库后再结账。';
}

/** Where the order of this till is kept on this device; empty while it isn't known whose it is. */
export function cartStorageKey(scope = currentCheckoutScope()): string {
  const till = tillOf(scope);
  return till.every(Boolean) ? `varnoCheckoutCart:v1:${till.map(encodeURIComponent).join(':')}` : '';
}

/** Older releases kept an order for each set of rights. */
export const formerCartKey = (): string =>
  `${cartStorageKey()}:${encodeURIComponent(currentCheckoutScope().permission_version)}`;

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

/**
 * True when the till now belongs to others. What they had in the cart is still kept for them. Under new rights the order
 * stays, and what the shop has sent under the old ones goes; the ways to pay say themselves for which they are.
 */
export function resetStateForCurrentScope(): boolean {
  const scope = currentCheckoutScope();
  const key = scopeIdentityKey(scope);
  if (key === checkout.activeScopeKey) return false;
  if (whoseIs(checkout.activeScopeKey.split('|'), identityOf(scope)) === 'not known yet') return false;
  const isSameTill = isShownTill();
  checkout.activeScopeKey = key;
  forgetAnswers();
  if (isSameTill) return false;
  checkout.cart.clear();
  Object.assign(checkout, {
    activeCartKey: cartStorageKey(scope),
    scopeGeneration: (checkout.scopeGeneration ?? 0) + 1,
    syncing: false,
    selectedId: '',
    shiftContext: null,
    paymentPolicy: null,
    paymentPolicyError: '',
    paymentPolicyWarning: '',
    legacyScopeAccepted: false,
  } satisfies Partial<typeof checkout>);
  return true;
}

function forgetAnswers(): void {
  checkout.products.clear();
  Object.assign(checkout, {
    catalog: null,
    liveAvailable: null,
    searchResults: [],
    codeResults: [],
    receiptRows: [],
  } satisfies Partial<typeof checkout>);
}
