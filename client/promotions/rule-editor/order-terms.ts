/*
 * Builds the fields for taking an amount or a percentage off a purchase from a certain sum on, and
 * reads them back as the terms of the activity. Both inputs exist from the start, and `mode` says
 * which of them counts. `choose` changes it, shows the matching input and works out the preview
 * again. `showPaid` and `read` both go through `inputs[mode]`, so what is shown and what is
 * returned follow the same choice.
 */
import type { PromotionRule } from '../../../contract/promotions';
import { money } from '../../ui/numbers/amounts';
import { createLabelledField, fieldNumber } from '../kit/fields';
import type { ActivityTerms, EditorFrame } from './frame';
import { createPaidLine } from './paid-line';

const modes = [
  ['amount_off', '减金额'],
  ['discount_percent', '按比例减'],
] as const;
type Mode = (typeof modes)[number][0];

/** From a sum on, something is taken off the whole purchase. */
export function createOrderTerms({ fields }: EditorFrame, rule: PromotionRule | undefined): ActivityTerms {
  const line = document.createElement('div');
  line.className = 'promo-terms';
  const threshold = createLabelledField(line, '买满多少（$）', 'amount_threshold', 'amount', rule?.amount_threshold);
  const choice = document.createElement('div');
  choice.className = 'segments';
  choice.role = 'group';
  choice.ariaLabel = '怎么减';
  line.append(choice);
  const inputs: Record<Mode, HTMLInputElement> = {
    amount_off: createLabelledField(line, '减多少（$）', 'amount_off', 'amount', rule?.amount_off),
    discount_percent: createLabelledField(line, '减免比例（%）', 'discount_percent', 'amount', rule?.discount_percent),
  };
  const paid = createPaidLine(line, '');
  fields.append(line);
  // A rule that carries both values opens as an amount, and so does a new one.
  let mode: Mode = rule?.discount_percent && !rule.amount_off ? 'discount_percent' : 'amount_off';

  const showPaid = (): void => {
    const [sum, off] = [fieldNumber(threshold), fieldNumber(inputs[mode])];
    // 20 percent off 100 leaves 80; an amount of 120 off 100 gives 0 instead of -20. NaN passes
    // through `Math.max` and is caught below.
    const left = Math.max(0, mode === 'amount_off' ? sum - off : sum * (1 - off / 100));
    const caption = Number.isFinite(sum) ? `买 ${money(sum)} 付` : '付';
    paid.previousElementSibling?.replaceChildren(caption);
    paid.value = money(Number.isFinite(left) ? left : null);
  };
  const choose = (chosen: Mode): void => {
    mode = chosen;
    for (const [key] of modes) {
      // The input that isn't chosen keeps its value, so switching back brings it up again.
      const input = inputs[key];
      // What isn't shown isn't asked for.
      input.disabled = key !== mode;
      const label = input.closest('label');
      if (label) label.hidden = input.disabled;
    }
    for (const button of choice.querySelectorAll('button')) button.ariaPressed = String(button.value === mode);
    showPaid();
  };
  for (const [key, label] of modes) {
    const button = document.createElement('button');
    button.type = 'button';
    button.name = 'amount_mode';
    button.value = key;
    button.textContent = label;
    button.addEventListener('click', () => choose(key));
    choice.append(button);
  }
  // The buttons must be there by now, since this marks the pressed one.
  choose(mode);
  // `input` events bubble, so one listener serves all three fields.
  line.addEventListener('input', showPaid);

  return {
    read() {
      const off = fieldNumber(inputs[mode]);
      // Written as a negation so that NaN is refused too.
      if (!(off > 0)) throw new Error(mode === 'amount_off' ? '减的金额须大于零' : '减免比例须大于零');
      const amount_threshold = fieldNumber(threshold);
      return mode === 'amount_off'
        ? { type: 'order_total', amount_threshold, amount_off: off }
        : { type: 'order_total', amount_threshold, discount_percent: off };
    },
  };
}
