import type { PromotionDirectory, PromotionWriteScope } from '../../contract/promotions';
import { services } from '../core/services';
import { isPresentPlace, presentPlace, productPlace } from '../core/sessions/product-place';
import { promotionLists } from './lists';

/** The shop, the account and the way there. What was read on another way still holds; see `isPresentPlace`. */
export const currentPromotionScope = (): string => services.posProductMetadataCacheKey();

/** What the last read of the activities told of the shop and of who asked. The page of activities keeps it. */
export const promotionAccess: {
  /** For which scope the activities were read. */
  scope: string | null;
  writeScope: PromotionWriteScope | null;
  canManage: boolean;
  /** Why the last read failed. */
  failure: string;
} = { scope: null, writeScope: null, canManage: false, failure: '' };

/**
 * The activities that the page has are those of the present shop and account. They may have been there before the page
 * had found its database; then they have named it.
 */
export function isOfPresentShop(): boolean {
  const { scope, writeScope } = promotionAccess;
  if (scope === null) return false;
  const isNamed = scope.startsWith('|') && presentPlace() === productPlace(`${writeScope?.resource_id}${scope}`);
  return isPresentPlace(scope) || isNamed;
}

/** The shop's activities, while they are known and may be written; otherwise null. */
export function writablePromotions(): PromotionDirectory | null {
  const { writeScope, canManage } = promotionAccess;
  if (!writeScope || !canManage || !isOfPresentShop()) return null;
  return { ...writeScope, can_manage: true, items: promotionLists.rules };
}
