import type { PromotionRule } from '../../../contract/promotions';
import { readJson, removeStored, writeJson } from '../../core/storage';
import { androidBackupHistoryScope } from './resource';

/** The offers on whole purchases, which belong to no product of the phone's copy. Kept for the account that read them. */

const prefix = 'varno-offline-purchase-offers-v1:';

/** With null there are none to rely on: a till that doesn't know them would ask too much. */
export function keepPurchaseOffers(scope: string, offers: readonly PromotionRule[] | null): void {
  if (!offers || !writeJson(prefix + scope, offers)) removeStored(prefix + scope);
}

export function copiedPurchaseOffers(): PromotionRule[] | null {
  const scope = androidBackupHistoryScope();
  const offers = scope ? readJson(prefix + scope) : null;
  return Array.isArray(offers) ? offers : null;
}
