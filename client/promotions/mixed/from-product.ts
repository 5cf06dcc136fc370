/*
 * Lets a product's dialog open the editor of a mixed activity over itself, through a frozen object
 * on `window`. The product, the shop, the right to edit and the membership are checked first, and
 * a failure rejects with a message for the user. Only then is the directory adopted, the caller
 * told and the editor opened, so a refusal changes nothing.
 */
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { currentPromotionScope } from '../access';
import { loadedProduct } from '../phone/product-entry';

type MixedQuantity = NonNullable<Window['VarnoMixedQuantity']>;

const openFromProduct: MixedQuantity['openFromProduct'] = async (details) => {
  const { host, directory, scope, record, product, isCurrent = () => true, beforeOpen, onSaved } = details;
  const barcode = product?.barcode ?? loadedProduct();
  // Without a `product` the barcode is the loaded one, and just an empty one fails. With a
  // `product` this notices that the form has moved on to another.
  const isProductOpen = host.open && barcode !== '' && barcode === loadedProduct();
  if (!isProductOpen || scope !== currentPromotionScope() || !isCurrent()) {
    throw new Error('商品已经换了，请重新打开活动');
  }
  const { can_manage, resource_id, database_fingerprint, items } = directory;
  if (!can_manage || !resource_id || !database_fingerprint) throw new Error('当前没有编辑活动的权限');
  // Matters for an existing activity alone; a new one has no `record` and passes.
  const isListed = items.some(({ id }) => id === record?.id);
  if (record && !(isListed && record.products?.some((member) => member.barcode === barcode))) {
    throw new Error('这件商品已经不在活动里，请刷新后再试');
  }
  services.adoptPromotionDirectory(directory, scope);
  beforeOpen?.();
  services.openPromotionEditor('mixed_quantity_price', { rule: record, product, host, onSaved });
};

export function publishMixedQuantity(): void {
  window.VarnoMixedQuantity = Object.freeze({ open: () => $('#promotion-tab-mixed')?.click(), openFromProduct });
}
