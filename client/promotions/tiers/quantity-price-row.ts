/*
 * Builds the row of a tier that sells a number of pieces at one total price. `refresh` works out
 * the amounts beside it and stores any warning as the custom validity of the total field. The
 * `invalid` listener and `read` take the message from there, so `refresh` has to run after each
 * change for them to judge the present values.
 */
import type { PromotionTier } from '../../../contract/promotions';
import { amountIn } from '../../ui/masked-input/masked-amount';
import { money } from '../../ui/numbers/amounts';
import { isPhoneLayout } from '../../ui/phone-layout';
import { createLabelledField } from '../kit/fields';
import { nextLowerTier, type QuantityPrice, quantityPriceWarning, regularTotalCents } from './price-rules';
import { addOutput, type TierRow, tierFrame } from './row';
import { FieldWarning } from './warning';

/** So many pieces cost this together; beside it stands what they cost otherwise, and what one of them costs. */
export function quantityPriceRow(tier: PromotionTier | undefined): TierRow {
  const frame = tierFrame('preview-quantity-price-tier', tier);
  const { element, quantity, removeButton } = frame;
  const total = createLabelledField(element, '合计售价（$）', 'unit_price', 'amount', tier?.unit_price);
  const unitPrice = addOutput(element, '优惠后单价');
  const regularTotal = addOutput(element, '原价合计', 'preview-tier-sum');
  const warning = new FieldWarning();
  element.append(removeButton, warning.element);
  /** The last warning with the values that it was about: the same one isn't shown twice. */
  let warnedOf = '';

  // Cancelling the event makes `showFirstProblem` merely focus the field, so the message isn't
  // said twice. Other problems, such as a missing value, are left to it.
  total.addEventListener('invalid', (event) => {
    if (!total.validity.customError) return;
    event.preventDefault();
    warning.show(total.validationMessage);
  });
  const price = (): QuantityPrice => ({ quantity: quantity.valueAsNumber, total: amountIn(total) });

  return {
    ...frame,
    price,
    refresh(regularPrice, others, event) {
      const typed = price();
      const regularCents = regularTotalCents(regularPrice, typed.quantity);
      const lower = nextLowerTier(typed.quantity, others);
      regularTotal.value = money(regularCents === null ? null : regularCents / 100);
      const each = typed.total / typed.quantity;
      unitPrice.value = money(Number.isFinite(each) ? each : null);

      const message = quantityPriceWarning(typed, regularCents, lower);
      // An empty message makes the field valid again.
      total.setCustomValidity(message);
      total.ariaInvalid = String(message !== '');
      // Without a message this is empty too, so a mistake that is corrected and then made again is
      // shown again.
      const subject = message && [message, typed.quantity, typed.total, regularPrice, lower?.total].join(':');
      if (!message) warning.hide();
      // On the phone it covers the screen: not before the whole number is typed.
      else if (event?.type === 'input' && isPhoneLayout()) return;
      else if (subject !== warnedOf) warning.show(message);
      // The early return on the phone skips this, so the warning still counts as new at the next
      // event that isn't `input`.
      warnedOf = subject;
    },
    read() {
      // This also holds the browser's own complaints, not just the warning from `refresh`.
      if (total.validationMessage) throw new Error(total.validationMessage);
      const { quantity, total: unit_price } = price();
      if (!(unit_price > 0)) throw new Error('合计售价须大于零');
      return { quantity, unit_price };
    },
  };
}
