import { findResource, type Resource } from '../database/grants';
import type { Shop } from '../shop';

/**
 * What to tell whoever still works with a shop that its computer has given up for another; empty for all others. One that
 * belongs to a computer elsewhere is never replaced here.
 */
export function replacedText({ db, host }: Pick<Shop, 'db' | 'host'>, { id, elsewhere, shop_name }: Resource): string {
  const { resourceId } = host;
  const present = elsewhere || resourceId === null || resourceId === id ? undefined : findResource(db, resourceId);
  return present ? `门店电脑现在使用“${present.shop_name}”的商品数据库，不再使用“${shop_name}”的。` : '';
}
