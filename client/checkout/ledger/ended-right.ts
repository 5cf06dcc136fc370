import { services } from '../../core/services';
import { state } from '../../core/state';
import { isSameId } from '../../core/values/same-id';
import type { CheckoutReceipt } from '../services';

/**
 * Sold here by the present account, which the owner no longer lets sell in that shop. The sale still belongs in its books,
 * and the server takes what was sold until then. While nobody has said what the account may do, it waits.
 */
export function isFromEndedRight({ account_key, resource_id }: CheckoutReceipt): boolean {
  const resources = state.databaseAccess?.resources;
  if (!resources || !isSameId(account_key, services.currentScopedIdentity().account_key)) return false;
  const shop = resources.find(({ id }) => isSameId(id, resource_id));
  return !shop?.is_owner && !shop?.permissions.includes('checkout_sale');
}

/** The owner has given that right back. He alone is told the rights of others. */
export function isRightBack({ account_key, resource_id, device_id }: CheckoutReceipt): boolean {
  const grants = (state.databaseAccess?.grants ?? []).filter(
    (grant) => isSameId(grant.user_id, account_key) && isSameId(grant.resource_id, resource_id),
  );
  const ofThisDevice = grants.filter((grant) => isSameId(grant.device_id, device_id));
  return (ofThisDevice.length > 0 ? ofThisDevice : grants).some(
    ({ status, permissions }) => status === 'active' && permissions.includes('checkout_sale'),
  );
}
