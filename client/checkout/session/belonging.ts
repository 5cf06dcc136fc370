/*
 * Compares the ids on receipts, shifts and the payment policy with the present scope. Till state
 * and scope are read at each call and never changed here, so an answer holds only for that moment.
 */
import type { CashierShift } from '../../../contract/checkout';
import type { Id } from '../../../contract/values';
import { isSameId } from '../../core/values/same-id';
import { checkout } from '../state';
import { currentCheckoutScope, hasAuthorizedDatabaseScope } from './scope';

/** What belongs to the present account, database and device, and what to their shift. */

const receiptFields = ['account_key', 'resource_id', 'device_id', 'permission_version'] as const;

/** What a receipt says about whose it is. */
type Belonging = Partial<Record<(typeof receiptFields)[number], string>> & {
  shift_id?: Id | null;
  payload?: { shift_id?: Id | null };
};

/**
 * One differing field is enough for false: a receipt with another `permission_version` doesn't
 * match, even from the same account and device.
 */
export const receiptMatchesScope = (receipt: Belonging, scope = currentCheckoutScope()): boolean =>
  hasAuthorizedDatabaseScope(scope) && receiptFields.every((field) => isSameId(receipt[field], scope[field]));

/**
 * The shift's `user_id` is held against the scope's `account_key`.
 */
export const shiftMatchesScope = (
  shift: Partial<CashierShift> | null | undefined,
  scope = currentCheckoutScope(),
): boolean =>
  Boolean(shift) &&
  isSameId(shift?.resource_id, scope.resource_id) &&
  isSameId(shift?.user_id, scope.account_key) &&
  isSameId(shift?.device_id, scope.device_id);

export function receiptInCurrentShift(receipt: Belonging): boolean {
  const shift = checkout.cashierEntry?.shift;
  const [own, sent] = [receipt.shift_id, receipt.payload?.shift_id];
  // Two shift ids that contradict each other fit no shift: with 7 outside and 8 in the payload the
  // answer is false, even while 7 is open. If only one is there, it decides.
  if (!shift?.id || (own && sent && !isSameId(own, sent))) return false;
  return shiftMatchesScope(shift) && receiptMatchesScope(receipt) && isSameId(own || sent, shift.id);
}

/** Empty while nothing names the store. */
export function checkoutStoreId(scope = currentCheckoutScope()): Id {
  const { paymentPolicy: policy, shiftContext: shift, catalog } = checkout;
  const fields = [...receiptFields, 'lease_id'] as const;
  // The lease must match too, so a policy read under another lease doesn't name the store.
  const isPolicyOfScope =
    hasAuthorizedDatabaseScope(scope) &&
    policy?.resource_id === scope.resource_id &&
    fields.every((field) => isSameId(policy.scope?.[field], scope[field]));
  const ofPolicy = isPolicyOfScope ? policy?.store_id : '';
  const ofShift = shift?.resource && isSameId(shift.resource.id, scope.resource_id) ? shift.store_id : '';
  // A source that was turned down left an empty string, which `||` passes over to reach the next.
  return String(ofPolicy || ofShift || catalog?.store_id || scope.store_id || '');
}
