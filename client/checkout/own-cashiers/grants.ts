import type { CashierEntryContext } from '../../../contract/checkout';
import type { ScopedIdentity } from '../../core/identity';
import type { CashierEntry } from '../services';
import {
  forgetDeviceKey,
  forgetDeviceKeys,
  hasDeviceKey,
  makeDeviceKey,
  missingKeyText,
  unsealGrant,
} from './device-keys';
import { readGrant, requireSignature } from './grant-rules';
import { checkedEntry } from './handing-in';
import {
  currentCashierId,
  currentShift,
  grantInForce,
  type OfflineCashierState,
  readState,
  updateState,
} from './kept-state';
import { offlineScopeKey } from './scope';

/** What the server lets this device know of its cashiers, from the reading online to the sign-in without it. */

export const prepareRequest = async (scope: ScopedIdentity): Promise<{ offline_key: string }> => ({
  offline_key: await makeDeviceKey(offlineScopeKey(scope)),
});

const isWaitingIn = ({ pending }: OfflineCashierState, shiftId: string | undefined): boolean =>
  pending.some(({ acked, proof }) => !acked && proof.shift_id === shiftId);

/** Keeps the grant that came with the roster. */
export async function rememberGrant(scope: ScopedIdentity, reply: unknown): Promise<true> {
  const scopeKey = offlineScopeKey(scope);
  const { grant: unsealed, keyId } = await unsealGrant(scopeKey, reply);
  const grant = readGrant(unsealed, scope, { now: Date.now() });
  await requireSignature(grant, scope);
  await updateState(scopeKey, (state) => {
    // Withdrawn while it was read.
    if (keyId !== null && !hasDeviceKey(keyId)) throw new Error(missingKeyText);
    Object.assign(state, { grant, revoked: false });
    const shiftId = state.current?.shift.id;
    // The shop knows better which shift is open here, but for one that it hasn't heard of yet.
    if (grant.current_shift?.id !== shiftId && !isWaitingIn(state, shiftId)) state.current = null;
  });
  if (keyId !== null) forgetDeviceKey(keyId);
  return true;
}

type OwnContext = Omit<CashierEntryContext, 'password_key' | 'list_required' | 'current_shift'> & {
  current_shift: CashierEntryContext['current_shift'] | null;
  offline_local: true;
};

/** What the sign-in works from when it can't ask the server. */
export async function ownContext(scope: ScopedIdentity): Promise<OwnContext> {
  const state = await readState(offlineScopeKey(scope));
  const grant = readGrant(grantInForce(state), scope, { now: Date.now() });
  await requireSignature(grant, scope);
  const [shift, cashierId] = [currentShift(state), currentCashierId(state)];
  return {
    resource_id: scope.resource_id,
    actor_id: scope.account_key,
    device_id: scope.device_id,
    items: grant.cashiers.map(({ id, number, name }) => ({ id, number, name })),
    supports_cashier_number: true,
    items_included: true,
    offline_local: true,
    database_offline: true,
    cashier_availability: {
      occupied_ids: shift && cashierId !== null ? [cashierId] : [],
      resume_id: shift?.status === 'open' ? cashierId : null,
      blocked_reason: shift && shift.status !== 'open' ? '本班正在交班' : '',
    },
    current_shift: shift,
    opening_cash: grant.opening_cash,
  };
}

export const currentEntry = async (scope: ScopedIdentity): Promise<CashierEntry | null> =>
  (await readState(offlineScopeKey(scope))).current;

/** Whoever signed in online goes on here when the network fails. */
export async function recordOnline(scope: ScopedIdentity, value: CashierEntry): Promise<CashierEntry> {
  const scopeKey = offlineScopeKey(scope);
  const entry = structuredClone(checkedEntry(value, scope));
  await updateState(scopeKey, (state) => {
    const isOtherWaiting = state.pending.some(({ acked, proof }) => !acked && proof.shift_id !== entry.shift.id);
    if (state.current?.local_offline && isOtherWaiting) throw new Error('断网时开的班还没有传到店里，请稍后再登录。');
    state.current = entry;
  });
  return entry;
}

/** The shop has taken back what this device may do. What was opened until then stays, and is still sent. */
export async function invalidateGrant(scope: ScopedIdentity): Promise<true> {
  const scopeKey = offlineScopeKey(scope);
  forgetDeviceKeys(scopeKey);
  await updateState(scopeKey, (state) => void Object.assign(state, { grant: null, revoked: true }));
  return true;
}
