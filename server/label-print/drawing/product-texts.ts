import { type FieldTexts, fieldTexts } from '../../../client/label-print/drawing/field-texts';
import type { DetailedProduct } from '../../../contract/editor';
import type { LabelRegion } from '../../../contract/label-print';
import { storeTime } from '../../store/store-time';
import { unitPrice } from '../../store/unit-prices';

/** What a label can show of a product, by the key of its field. */
export function productTexts(product: DetailedProduct, region: LabelRegion | null = null): FieldTexts {
  const context = { product: { ...product, unit_data: { tax_rate: String(product.tax_rate) } } };
  // Whoever looks at the shelf reads the shop's own time.
  const changedAt = storeTime(Date.parse(product.updated_at)).slice(0, '2026-03-07 10:15'.length);
  return { ...fieldTexts(context, {}, changedAt), fr3_unit_price: unitPriceText(product, region) };
}

/** Empty for what is sold by the piece: its label comes out without one. */
function unitPriceText(product: DetailedProduct, region: LabelRegion | null): string {
  const { retail_price, net_quantity, net_unit, specification, unit } = product;
  const [quantity, measure] = net_quantity && net_unit ? [net_quantity, net_unit] : [specification, unit];
  const found = unitPrice(region, retail_price, quantity, measure);
  if (!found) return '';
  return found.isHundred ? `${found.price} x ${found.unit}` : `${found.price} ${found.unit}`;
}
