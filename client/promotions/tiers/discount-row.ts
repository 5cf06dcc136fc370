import type { PromotionTier } from '../../../contract/promotions';
import { promotionDiscountedUnitPrice } from '../../core/prices/decimals';
import { amountIn, showAmount } from '../../ui/masked-input/masked-amount';
import { money } from '../../ui/numbers/amounts';
import { createLabelledField } from '../kit/fields';
import { discountPercent } from './price-rules';
import { addOutput, type TierRow, tierFrame } from './row';

/**
 * From so many pieces on a percentage is taken off each of them. Beside it stands what a piece then costs, and either can
 * be typed; and what they cost together, for whoever means only the last of them.
 */
export function discountRow(tier: PromotionTier | undefined, withAmount: boolean): TierRow {
  const frame = tierFrame('preview-discount-tier', tier);
  const { element, quantity, removeButton } = frame;
  const percent = createLabelledField(element, '减免（%）', 'discount_percent', 'amount');
  showAmount(percent, tier?.discount_percent, 2);
  percent.addEventListener('change', () => showAmount(percent, amountIn(percent), 2));
  const amount = withAmount
    ? createLabelledField(element, '优惠后单价（$）', '', 'amount', '', { required: false })
    : null;
  amount?.classList.add('preview-discount-amount');
  const sum = amount && addOutput(element, '共付', 'preview-tier-sum');
  element.append(removeButton);

  return {
    ...frame,
    refresh(regularPrice, _others, event) {
      if (!amount || !sum) return;
      const regular = Number(regularPrice);
      amount.disabled = !(regular > 0);
      if (amount.disabled) amount.value = '';
      else if (event?.target === amount) takePrice(event, amount, percent, regular);
      else showAmount(amount, promotionDiscountedUnitPrice(regular, amountIn(percent)), 2);
      const together = amountIn(amount) * quantity.valueAsNumber;
      sum.value = money(Number.isFinite(together) ? together : null);
    },
    price: () => ({ quantity: quantity.valueAsNumber, total: Number.NaN }),
    read() {
      const discount_percent = amountIn(percent);
      if (!(discount_percent > 0)) throw new Error('减免比例须大于零');
      return { quantity: quantity.valueAsNumber, discount_percent };
    },
  };
}

function takePrice(event: Event, amount: HTMLInputElement, percent: HTMLInputElement, regular: number): void {
  if (amountIn(amount) > regular) showAmount(amount, regular, 2);
  showAmount(percent, amount.value ? discountPercent(regular, amountIn(amount)) : null, 2);
  // The percentage has two decimals: what it comes to, and the till takes, may be some centavos off what was typed.
  if (event.type === 'change') showAmount(amount, promotionDiscountedUnitPrice(regular, amountIn(percent)), 2);
}
