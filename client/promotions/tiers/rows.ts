import { mostTiers, type PromotionTier, type TierType } from '../../../contract/promotions';
import { createIconButton } from '../kit/fields';
import { discountRow } from './discount-row';
import { mixedPriceRow } from './mixed-price-row';
import { quantityPriceRow } from './quantity-price-row';
import type { TierRow } from './row';

function tierRow(type: TierType, tier: PromotionTier | undefined, withDiscountAmounts: boolean): TierRow {
  if (type === 'quantity_discount') return discountRow(tier, withDiscountAmounts);
  return type === 'quantity_price' ? quantityPriceRow(tier) : mixedPriceRow(tier);
}

/** Answers the tiers as typed, or throws what the user should mend. */
export interface TierReader {
  (): PromotionTier[];
  /** Puts these rows in place of the present ones; the container then has an `input` event. */
  replace(tiers: readonly PromotionTier[]): void;
}

/**
 * From how many pieces on what is taken off (`quantity_discount`), or what so many cost together: of one product
 * (`quantity_price`), or of several (`mixed_quantity_price`), whose base price is that of the cheapest.
 *
 * The rows work out themselves what depends on the regular price, at every `input` event in the container: averages and
 * warnings, and the price after the discount, which keeps in step with the percentage. Nobody else need refresh them.
 */
export function createTierRows(
  container: HTMLElement,
  type: TierType,
  tiers: readonly PromotionTier[] | undefined,
  addButtonHost: Element,
  withDiscountAmounts = true,
  basePrice: () => unknown = () => null,
): TierReader {
  const list = document.createElement('div');
  list.className = 'preview-tiers';
  const add = createIconButton('添加一档', 'bare', 'plus');
  let rows: TierRow[] = [];

  const refresh = (event?: Event): void => {
    add.disabled = rows.length >= mostTiers[type];
    for (const row of rows) {
      row.removeButton.disabled = rows.length === 1;
      row.refresh(
        basePrice(),
        rows.filter((other) => other !== row).map((other) => other.price()),
        event,
      );
    }
  };
  const addRow = (tier?: PromotionTier): TierRow => {
    const row = tierRow(type, tier, withDiscountAmounts);
    row.removeButton.addEventListener('click', () => {
      rows = rows.filter((other) => other !== row);
      row.element.remove();
      refresh();
      add.focus({ preventScroll: true });
    });
    rows.push(row);
    list.append(row.element);
    return row;
  };

  add.addEventListener('click', () => {
    const row = addRow();
    refresh();
    row.quantity.focus();
  });
  for (const type of ['input', 'change']) container.addEventListener(type, refresh);
  for (const tier of tiers?.length ? tiers : [undefined]) addRow(tier);
  container.append(list);
  addButtonHost.append(add);
  refresh();

  const read = (): PromotionTier[] => {
    refresh();
    let previous = 0;
    return rows.map((row) => {
      const tier = row.read();
      if (!(tier.quantity > previous)) throw new Error('每一档的件数须多于上一档');
      previous = tier.quantity;
      return tier;
    });
  };
  const replace = (next: readonly PromotionTier[]): void => {
    list.replaceChildren();
    rows = [];
    for (const tier of next) addRow(tier);
    container.dispatchEvent(new Event('input', { bubbles: true }));
  };
  return Object.assign(read, { replace });
}
