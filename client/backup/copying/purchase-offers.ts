import { type CheckoutCatalog, checkoutPaths } from '../../../contract/checkout';
import type { PromotionRule } from '../../../contract/promotions';
import { errorStatus } from '../../core/requests/error';
import { services } from '../../core/services';

/** What the till takes off whole purchases; null for an account that may not sell. */
export async function readPurchaseOffers(signal: AbortSignal): Promise<PromotionRule[] | null> {
  try {
    const { purchase_rules } = await services.api<Partial<CheckoutCatalog>>(`${checkoutPaths.catalog}?barcodes=`, {
      backgroundRead: true,
      cache: 'no-store',
      preserveDatabaseSessionOnForbidden: true,
      // The run tries again by itself.
      transientRetry: false,
      signal,
    });
    return purchase_rules ?? null;
  } catch (error) {
    if (errorStatus(error) === 403) return null;
    throw error;
  }
}
