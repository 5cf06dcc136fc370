/*
 * Adds a fold in which the user can try what a number of pieces would cost under the tiers as they
 * stand in the editor. `createTrial` builds it once and returns a function that reads the tiers,
 * fills the fields the user hasn't touched and writes the result. The fold stays blank until the
 * caller runs that function, and it has to be run again after each change.
 */
import type { PromotionTier } from '../../../contract/promotions';
import { html, rawHtml, setHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';
import { showAmount } from '../../ui/masked-input/masked-amount';
import { money } from '../../ui/numbers/amounts';
import { createLabelledField, fieldNumber } from '../kit/fields';
import { trialPrice } from './trial-price';

/** What a customer pays for some pieces, before the activity is saved. Answers how to reckon anew. */
export function createTrial(
  container: Element,
  readTiers: () => PromotionTier[],
  regularPrice: () => number | null,
): () => void {
  const fold = document.createElement('details');
  fold.className = 'mixed-trial';
  setHtml(
    fold,
    html`<summary><b>按件数试算</b><output aria-live="polite"></output><span class="fold-toggle" aria-hidden="true">${rawHtml(icon('down', 'small'))}</span></summary>
      <div class="promo-terms"></div>
      <p class="note"></p>`,
  );
  const [total, fields, parts] = [
    fold.querySelector('output'),
    fold.querySelector('.promo-terms'),
    fold.querySelector('p'),
  ];
  if (!total || !fields || !parts) throw new Error('The trial is incomplete.');
  const pieces = createLabelledField(fields, '购买总件数', '', 'number', 3, { min: '0', step: '1' });
  const price = createLabelledField(fields, '单件原价（$）', '', 'amount');
  // Fields the user has typed into, which are then left alone. Setting a value from code fires no
  // input event, so the suggested number of pieces doesn't count as typed.
  const typed = new Set<EventTarget | null>();
  for (const field of [pieces, price]) {
    // What is tried isn't saved, and keeps nobody from saving.
    field.setAttribute('form', '');
    field.addEventListener('input', ({ target }) => typed.add(target));
  }
  container.append(fold);

  return () => {
    // Follows the regular price of the products until the user enters another; 1000 serves while
    // none is known.
    if (!typed.has(price)) showAmount(price, regularPrice() ?? 1000);
    try {
      // Read before anything is suggested: if the tiers are incomplete or don't rise, this throws
      // and the number of pieces stays as it was.
      const tiers = readTiers();
      // Suggests just enough pieces for the first tier: with 6 for 5000 at a price of 1000, the
      // trial opens with 6 pieces for 5000.
      if (!typed.has(pieces)) pieces.value = String(tiers[0]?.quantity);
      const trial = trialPrice(fieldNumber(pieces), tiers, fieldNumber(price));
      total.value = `${fieldNumber(pieces)} 件 ${money(trial.total)}`;
      parts.textContent = trial.parts;
    } catch {
      // An unfinished entry is normal while typing. The old result is cleared so that it can't be
      // taken for the price of the new entry.
      total.value = '';
      parts.textContent = '填好件数和价格，就能看到顾客付多少。';
    }
  };
}
