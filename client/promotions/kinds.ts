import type { PromotionType } from '../../contract/promotions';

/** The kinds of activities in the order of their tabs. */
export const PROMOTION_TABS = [
  { tab: 'quantity', type: 'quantity_discount', shortName: '折扣' },
  { tab: 'gift', type: 'buy_get', shortName: '买赠' },
  { tab: 'multi', type: 'quantity_price', shortName: '单品' },
  { tab: 'mixed', type: 'mixed_quantity_price', shortName: '混合' },
  { tab: 'combo', type: 'bound', shortName: '搭配' },
  { tab: 'amount', type: 'order_total', shortName: '满减' },
] as const satisfies readonly { tab: string; type: PromotionType; shortName: string }[];

export const PROMOTION_TYPE_NAMES: Readonly<Record<PromotionType, string>> = {
  quantity_discount: '数量折扣',
  buy_get: '买赠优惠',
  quantity_price: '同品数量定价',
  mixed_quantity_price: '混合商品量定价',
  bound: '绑定促销',
  order_total: '满额优惠',
};

/** A kind's own icon, as its tab has it: one for whoever names the kind. */
export function promotionArt(type: PromotionType): Element | null {
  const tab = PROMOTION_TABS.find((kind) => kind.type === type)?.tab;
  const art = document.querySelector(`#promotion-tab-${tab} .promotion-nav-art`)?.cloneNode(true);
  return art instanceof Element ? art : null;
}
