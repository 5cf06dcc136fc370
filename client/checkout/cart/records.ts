import type { CheckoutCatalogProduct } from '../../../contract/checkout';
import type { PromotionRule } from '../../../contract/promotions';
import type { Cents } from '../../../contract/values';
import { scaleDecimalHalfUp } from '../../core/prices/decimals';
import { randomUuid } from '../../core/values/random-uuid';
import type { ScaleLabelCode } from '../../tools/services';
import { checkout } from '../state';

/** What can be put into the cart, wherever it was found. */
export interface CartRecord {
  barcode?: string;
  /** In place of the barcode, where pieces of one product make lines of their own. */
  cart_key?: string;
  name?: string;
  specification?: string;
  unit?: string;
  unit_price_cents: Cents;
  promotion_rules?: readonly PromotionRule[];
  source?: string;
  scale_barcode?: string;
}

export const defaultProductName = '未命名商品';
export const defaultManualItemName = 'ALMACEN';

const noPriceText = '这件商品还没有零售价，没有加入订单。请先在商品管理里填写售价。';

/** Whole cents; 0 for what is no price. */
export function centsOfPesos(pesos: unknown): Cents {
  try {
    return scaleDecimalHalfUp(pesos, 100);
  } catch {
    return 0;
  }
}

/** Fails with what the cashier reads when the product can't be sold. */
export function productToCartLine(product: CheckoutCatalogProduct, source: string): CartRecord {
  const unit_price_cents = centsOfPesos(product.retail_price);
  if (unit_price_cents === 0) throw new Error(noPriceText);
  return {
    barcode: product.barcode,
    name: product.name || defaultProductName,
    specification: product.specification,
    unit: product.unit,
    unit_price_cents,
    // The shop's offers on whole purchases stand once in the catalogue, not at every product.
    promotion_rules: [...product.promotion_rules, ...(checkout.catalog?.purchase_rules ?? [])],
    source,
  };
}

/** A weighed product costs what its label says; no offer makes it cheaper, and each label is a line of its own. */
export function scalePricedProduct(record: CartRecord, label: ScaleLabelCode | null): CartRecord {
  if (!label || record.barcode !== label.product_barcode) return record;
  return {
    ...record,
    unit_price_cents: label.amount_cents,
    promotion_rules: [],
    cart_key: `scale:${label.scanned_barcode}`,
    scale_barcode: label.scanned_barcode,
  };
}

/** Without a barcode every entry is a line of its own. */
export function cartLineKey({ barcode, cart_key }: CartRecord): string {
  if (barcode) return `product:${cart_key || barcode}`;
  return `unlisted:${randomUuid()}`;
}
