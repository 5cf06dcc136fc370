/*
 * Builds a valid policy from the test cashier's scope, with the same order and choice for android
 * and windows. `change` replaces whole members at the top level, so a test that alters one field
 * of `scope` must pass the rest of it as well.
 */
import { type PaymentMethod, type PaymentPolicy, paymentMethods, usualPaymentOrder } from '../../../contract/checkout';
import { cashierScope } from '../till-under-test';

/** For tests: the shop of `cashierScope` takes these payments, on every kind of till. */
export function policyTaking(
  enabled: readonly PaymentMethod[] = usualPaymentOrder,
  change: object = {},
): PaymentPolicy {
  const { account_key, resource_id, device_id, permission_version, lease_id } = cashierScope;
  // Sixty-four hexadecimal digits, the form that the check of platform policies asks for.
  const version = '0'.repeat(64);
  return {
    resource_id,
    store_id: 'store-1',
    scope: { account_key, resource_id, device_id, permission_version, lease_id },
    version: null,
    can_edit: false,
    methods: paymentMethods.map((code) => ({ code, enabled: enabled.includes(code) })),
    platform_ordering_supported: true,
    platform_orders: { android: [...usualPaymentOrder], windows: [...usualPaymentOrder] },
    platform_versions: { android: version, windows: version },
    platform_enabled_supported: true,
    platform_enabled: { android: [...enabled], windows: [...enabled] },
    ...change,
  };
}
