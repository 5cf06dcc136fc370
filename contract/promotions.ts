import type { Day, Id, Percent } from './values';

export const promotionTypes = [
  'buy_get',
  'quantity_discount',
  'bound',
  'quantity_price',
  'order_total',
  'mixed_quantity_price',
] as const;
export type PromotionType = (typeof promotionTypes)[number];

export interface PromotionTier {
  quantity: number;
  discount_percent?: Percent;
  unit_price?: number;
  total_price?: number;
}

export interface PromotionRule {
  id: Id;
  /** What a write must name. */
  revision: number;
  editable: boolean;
  type: PromotionType;
  name: string;
  starts_on: Day | null;
  ends_on: Day | null;
  starts_at?: string;
  ends_at?: string;
  /** 0 is Sunday. */
  weekdays: number[];

  barcode?: string;
  product_name?: string;
  specification?: string;
  unit?: string;
  /** Of the product; of the companion in a bound offer. */
  retail_price?: number;
  related_barcode?: string;
  related_name?: string;

  buy_quantity?: number;
  gift_quantity?: number;
  bound_quantity?: number;
  bound_price?: number;
  amount_threshold?: number;
  amount_off?: number;
  discount_percent?: Percent;
  tiers?: PromotionTier[];
}

export interface PromotionDirectory {
  resource_id: Id;
  database_fingerprint: string;
  can_manage: boolean;
  items: PromotionRule[];
}

export const promotionPaths = {
  directory: '/api/pos-promotions/directory',
} as const;
