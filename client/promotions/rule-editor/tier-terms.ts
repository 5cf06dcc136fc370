import type { PromotionRule, PromotionTier } from '../../../contract/promotions';
import { html, setHtml } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { round2 } from '../../ui/numbers/argentine-numbers';
import { createTierRows, type TierReader } from '../tiers/rows';
import type { TermsByProduct } from './by-product';

/** From so many pieces on a percentage is taken off, or so many cost a price together. */
export function tierTerms(type: 'quantity_discount' | 'quantity_price'): TermsByProduct<PromotionTier[], TierReader> {
  return {
    addFields: ({ element, keys, retailPrice }, rule) =>
      createTierRows(element, type, rule && tiersToEdit(rule), keys, true, retailPrice),
    contentOf: (barcode, tiers, all) => ({ type, barcode, tiers, product_tiers: { ...all } }),
    ...(type === 'quantity_discount' && { applyToAll: applyTiersToAll }),
  };
}

/** Prices are typed and kept for the whole tier, but other programs have kept some for one piece. */
function tiersToEdit({ type, price_mode, tiers = [] }: PromotionRule): PromotionTier[] {
  if (type !== 'quantity_price') return tiers;
  return tiers.map(({ quantity, unit_price = 0, total_price }) => {
    const total = price_mode === 'tier_total' ? unit_price : round2(unit_price * quantity);
    return { quantity, unit_price: total_price ?? total };
  });
}

/** One list of discounts for every product of the activity. Nothing is saved by it. */
function applyTiersToAll(editor: HTMLElement, readers: readonly TierReader[]): void {
  const dialog = document.createElement('dialog');
  dialog.className = 'dialog-frame promo-apply-to-all';
  dialog.ariaLabel = '统一设置';
  setHtml(
    dialog,
    html`<h2>统一设置</h2>
      <p>全部 ${readers.length} 款商品都用这些折扣，原来填的会换掉。</p>
      <p class="promo-rule-error" role="alert"></p>
      <footer>
        <button class="key" type="button">取消</button>
        <button class="key main" type="button">应用到全部商品</button>
      </footer>`,
  );
  const error = dialog.querySelector('.promo-rule-error');
  const [cancel, apply] = dialog.querySelectorAll('button');
  if (!error || !cancel || !apply) return;
  const [tiers, keys] = [document.createElement('div'), document.createElement('div')];
  error.before(tiers, keys);
  const read = createTierRows(tiers, 'quantity_discount', undefined, keys, false);

  cancel.addEventListener('click', () => dialog.close());
  apply.addEventListener('click', () => {
    try {
      const common = read();
      for (const { replace } of readers) replace(common);
      dialog.close();
    } catch (failure) {
      error.textContent = errorMessage(failure);
    }
  });
  dialog.addEventListener('close', () => dialog.remove());
  editor.append(dialog);
  dialog.showModal();
}
