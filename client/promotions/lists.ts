import type { PromotionRule } from '../../contract/promotions';

/** A product as the pickers search for it. */
export interface PromotionCatalogProduct {
  barcode: string;
  product_name: string;
  internal_code: string;
  /** Under which numbers suppliers sell it. */
  supplier_codes: string[];
  retail_price: number;
  specification?: string | number;
  unit?: string;
  additional_info?: string;
  chinese_name?: string;
  short_name?: string;
  similar_code?: string;
}

/** What all rooms of the promotions read. The directory fills them, and empties them with a change of the shop. */
export const promotionLists: { rules: PromotionRule[]; products: PromotionCatalogProduct[] } = {
  rules: [],
  products: [],
};
