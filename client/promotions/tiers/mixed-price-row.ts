/*
 * Builds the row of a tier whose pieces may be a mix of products at one price together. `refresh`
 * works out the average per piece and holds it against the cheapest product; the doubt it shows
 * blocks nothing, whereas `read` throws unless the total is above zero.
 */
import type { PromotionTier } from '../../../contract/promotions';
import { amountIn } from '../../ui/masked-input/masked-amount';
import { money } from '../../ui/numbers/amounts';
import { createLabelledField } from '../kit/fields';
import { addOutput, type TierRow, tierFrame } from './row';

/** So many pieces cost this together, whichever of the products they are. */
export function mixedPriceRow(tier: PromotionTier | undefined): TierRow {
  const frame = tierFrame('preview-mixed-price-tier', tier);
  const { element, quantity, removeButton } = frame;
  const total = createLabelledField(element, '合计售价（$）', 'total_price', 'amount', tier?.total_price);
  const average = addOutput(element, '均价');
  const warning = document.createElement('p');
  warning.className = 'preview-tier-doubt';
  warning.role = 'status';
  element.append(removeButton, warning);

  return {
    ...frame,
    price: () => ({ quantity: quantity.valueAsNumber, total: amountIn(total) }),
    refresh(cheapestPrice) {
      const each = amountIn(total) / quantity.valueAsNumber;
      // An empty quantity gives NaN and a quantity of 0 can give Infinity; neither is passed on as
      // an amount.
      average.value = money(Number.isFinite(each) ? each : null);
      // The till leaves an offer out that would make one of the products dearer.
      const isDearer = typeof cheapestPrice === 'number' && each > cheapestPrice;
      // Six for 900 are 150 each, so a cheapest price of 140 brings the warning and one of 150
      // doesn't.
      warning.textContent = isDearer ? `有商品原价只要 ${money(cheapestPrice)}，带上它就可能按原价收` : '';
    },
    read() {
      const total_price = amountIn(total);
      if (!(total_price > 0)) throw new Error('合计售价须大于零');
      return { quantity: quantity.valueAsNumber, total_price };
    },
  };
}
