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

/** When a stored rule holds: what the till reads. Nothing given bounds nothing. */
export interface PromotionSlot {
  weekday: number;
  starts_on?: Day;
  ends_on?: Day;
  starts_at?: string;
  ends_at?: string;
}

/** A step of an order offer that was made in another program; here it can only be read. */
export interface PromotionStep {
  threshold: number;
  value: number;
  active: boolean;
}

export interface PromotionRule {
  id: Id;
  /** What a write must name. */
  revision: number;
  editable: boolean;
  type: PromotionType;
  name: string;
  description?: string;
  /** Joins the rules of one activity: those of a type by product have one rule for each. */
  group_key?: string;
  starts_on: Day | null;
  ends_on: Day | null;
  starts_at?: string;
  ends_at?: string;
  /** 0 is Sunday. */
  weekdays: number[];
  schedule?: PromotionSlot[];

  barcode?: string;
  /** This, and the product's other facts, are missing once the shop has the product no longer. */
  product_name?: string;
  specification?: string;
  unit?: string;
  /** Of the product; of the companion in a bound offer. */
  retail_price?: number;
  related_barcode?: string;
  related_name?: string;
  related_specification?: string;
  related_unit?: string;

  buy_quantity?: number;
  gift_quantity?: number;
  bound_quantity?: number;
  bound_price?: number;
  amount_threshold?: number;
  amount_off?: number;
  discount_percent?: Percent;
  tiers?: PromotionTier[];
  /** The tiers' `unit_price` is that of the whole tier; otherwise that of one piece. */
  price_mode?: 'tier_total';
  /** Those that count together. */
  products?: { barcode: string; product_name: string; retail_price?: number }[];

  steps?: PromotionStep[];
  total_mode?: 'off' | 'gift' | 'amount_off';
  payment_scope?: 'any' | 'cash';
  day_count?: number;
  notes?: string[];
}

/** Why a product can't join: another activity has it. */
export interface PromotionConflict {
  type: PromotionType;
  name: string;
  /** The barcode. */
  code: string;
  product: string;
}

/** What every write of a rule names: the database that it was read from. */
export interface PromotionWriteScope {
  resource_id: Id;
  database_fingerprint: string;
}

/** What an activity gives, by its type. */
export type PromotionContent =
  | {
      type: 'buy_get';
      barcode: string;
      buy_quantity: number;
      gift_quantity: number;
      product_quantities: Record<string, { buy_quantity: number; gift_quantity: number }>;
    }
  | {
      type: 'quantity_discount' | 'quantity_price';
      barcode: string;
      tiers: PromotionTier[];
      product_tiers: Record<string, PromotionTier[]>;
    }
  | { type: 'bound'; barcode: string; related_barcode: string; bound_quantity: number; bound_price: number }
  | { type: 'order_total'; amount_threshold: number; amount_off?: number; discount_percent?: Percent }
  | { type: 'mixed_quantity_price'; products: string[]; tiers: PromotionTier[] };

/** Creates an activity, or with the revisions that were read changes it. */
export type PromotionRuleRequest = PromotionWriteScope &
  PromotionContent & {
    name: string;
    starts_on: Day | null;
    ends_on: Day | null;
    weekdays: number[];
    request_id: Id;
    expected_revision?: number;
    /** By rule, for an activity of several. */
    expected_revisions?: Record<Id, number>;
  };

export type PromotionDeletion = PromotionWriteScope &
  ({ expected_revision: number } | { expected_revisions: Record<Id, number> });

export interface PromotionDirectory {
  resource_id: Id;
  database_fingerprint: string;
  can_manage: boolean;
  items: PromotionRule[];
}

/** Offers by quantity. */
export type TierType = 'quantity_discount' | 'quantity_price' | 'mixed_quantity_price';

export const mostTiers: Readonly<Record<TierType, number>> = {
  quantity_discount: 8,
  quantity_price: 8,
  mixed_quantity_price: 6,
};

export const promotionPaths = {
  directory: '/api/pos-promotions/directory',
  /** Followed by "/" and a rule's id for an existing one. */
  rules: '/api/pos-promotions/rules',
} as const;

export const promotionCodes = {
  noPermission: 'PROMOTION_PERMISSION_REQUIRED',
} as const;
