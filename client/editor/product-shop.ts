import type { Id } from '../../contract/values';
import { services } from '../core/services';
import { resourceOf } from '../core/sessions/product-place';
import { state } from '../core/state';

/** Whose product the editor shows. Another window of this device may choose another shop while somebody types here. */

/** Empty while it isn't known. */
const presentShop = (): Id => resourceOf(services.posProductMetadataCacheKey());

export function rememberProductShop(form: HTMLFormElement): void {
  form.dataset.shop = presentShop();
}

function shopName(id: Id): string {
  const shop = state.databaseAccess?.resources.find((resource) => String(resource.id) === id);
  return shop?.shop_name || shop?.name || '另一家商店';
}

/** What must be done before the product can be saved; empty when nothing. The present shop would get a price that isn't its own. */
export function otherShopProblem({ dataset: { shop } }: HTMLFormElement): string {
  const present = presentShop();
  if (!shop || !present || shop === present) return '';
  const own = shopName(shop);
  return `这件商品属于“${own}”，现在用的是“${shopName(present)}”的数据库。请先在设置里换回“${own}”，再保存；填写的内容会留在这里`;
}
