import { type FieldTexts, fieldTexts } from '../../../client/label-print/drawing/field-texts';
import { withoutZeros } from '../../../client/label-print/drawing/money';
import { unitPriceText } from '../../../client/label-print/drawing/unit-price';
import type { DetailedProduct } from '../../../contract/editor';
import type { LabelTrait } from '../../../contract/label-layout';
import type { LabelRegion } from '../../../contract/label-print';
import { storeTime } from '../../store/store-time';

/** What a label can show of a product, by the key of its field. */
export function productTexts(product: DetailedProduct, region: LabelRegion | null = null): FieldTexts {
  const context = { product: { ...product, unit_data: { tax_rate: String(product.tax_rate) } }, region };
  // Whoever looks at the shelf reads the shop's own time.
  const changedAt = storeTime(Date.parse(product.updated_at));
  const texts = fieldTexts(context, {}, changedAt);
  return {
    ...texts,
    ...(isOnOffer(product) && offerTexts(product, region, withoutZeros(texts.final_price ?? ''))),
  };
}

/** As the till has it: the lower price holds from some pieces on. */
const isOnOffer = ({ promotion_price, promotion_start_quantity, retail_price }: DetailedProduct): boolean =>
  Number(promotion_start_quantity) > 0 && Number(promotion_price) > 0 && Number(promotion_price) < retail_price;

export const traitsOf = (product: DetailedProduct, hasPhoto: boolean): ReadonlySet<LabelTrait> =>
  new Set<LabelTrait>([...(isOnOffer(product) ? ['offer' as const] : []), ...(hasPhoto ? ['photo' as const] : [])]);

/** For customers. */
function offerTexts(product: DetailedProduct, region: LabelRegion | null, usualPrice: string): FieldTexts {
  const { promotion_start_quantity: quantity, promotion_price: retail_price } = product;
  const isForOne = Number(quantity) <= 1;
  return {
    offer_terms: isForOne ? 'OFERTA' : `LLEVANDO ${String(quantity).replace('.', ',')}, C/U`,
    offer_instead_of: `${isForOne ? 'Antes' : '1 por'} ${usualPrice}`,
    offer_unit_price: unitPriceText(region, { ...product, retail_price }),
  };
}
